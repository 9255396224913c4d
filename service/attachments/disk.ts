/** The bytes of files on the disk: a folder for each file, and in it its parts by their numbers. */
import { createHash, randomUUID } from "node:crypto";
import { createReadStream, mkdirSync, rmSync } from "node:fs";
import { mkdir, open, rename, rm, writeFile } from "node:fs/promises";
import type { IncomingMessage } from "node:http";
import { join } from "node:path";
import { ApiFailure } from "../failure";
import type { Service } from "../service";
import { syncFolder, syncLargeFile } from "../store/syncing";
import type { FileRecord } from "./records";

const READ_BYTES = 2 ** 20;

/** A request's body that isn't part of a file yet. */
export interface Arrived {
  size: number;
  /** Base64. */
  sha256: string;
  /** Gives it its place among the parts of a file. */
  keepAs(fileId: string, n: number): Promise<void>;
}

export function filesFolder({ folder }: Service): string {
  return join(folder, "files");
}

export class FileDisk {
  private readonly folder: string;
  /** Where bodies wait until they are there as a whole. */
  private readonly arriving: string;

  constructor(service: Service) {
    this.folder = filesFolder(service);
    this.arriving = join(this.folder, "arriving");
    // Left by a service that was killed.
    rmSync(this.arriving, { recursive: true, force: true });
    mkdirSync(this.arriving, { recursive: true, mode: 0o700 });
  }

  /** Hands the body over when it is there as a whole. What the work doesn't keep is removed. */
  async receive<Value>(
    request: IncomingMessage,
    limit: number,
    work: (arrived: Arrived) => Promise<Value>,
  ): Promise<Value> {
    const path = join(this.arriving, randomUUID());
    const hash = createHash("sha256");
    let size = 0;
    async function* measured(chunks: AsyncIterable<Buffer>) {
      for await (const chunk of chunks) {
        size += chunk.length;
        if (size > limit) throw new ApiFailure(413, "too_large", "That file is too large.", { limit });
        hash.update(chunk);
        yield chunk;
      }
    }
    try {
      // Destroying the request would take the connection with it, and a refusal would never arrive.
      const chunks: AsyncIterable<Buffer> = request.iterator({ destroyOnReturn: false });
      // Made before anything can fail: a file that was still being made then would outlive its removal.
      const file = await open(path, "wx", 0o600);
      try {
        await writeFile(file, measured(chunks));
        await syncLargeFile(file);
      } finally {
        await file.close();
      }
      return await work({
        size,
        sha256: hash.digest("base64"),
        keepAs: async (fileId, n) => {
          await mkdir(join(this.folder, fileId), { recursive: true, mode: 0o700 });
          await rename(path, this.partOf(fileId, n));
          await syncFolder(join(this.folder, fileId));
          await syncFolder(this.folder);
        },
      });
    } finally {
      await rm(path, { force: true });
    }
  }

  /** The bytes from `start` up to `end`, without the one there. */
  async *read(file: FileRecord, start = 0, end = file.size): AsyncGenerator<Buffer> {
    for (let at = start; at < end; ) {
      const n = Math.floor(at / file.partSize) + 1;
      const partStart = (n - 1) * file.partSize;
      const upTo = Math.min(end, partStart + file.partSize);
      const range = { start: at - partStart, end: upTo - partStart - 1, highWaterMark: READ_BYTES };
      yield* createReadStream(this.partOf(file.id, n), range);
      at = upTo;
    }
  }

  async hashOf(file: FileRecord): Promise<string> {
    const hash = createHash("sha256");
    for await (const bytes of this.read(file)) hash.update(bytes);
    return hash.digest("base64");
  }

  remove(fileId: string): Promise<void> {
    return rm(join(this.folder, fileId), { recursive: true, force: true });
  }

  private partOf(fileId: string, n: number): string {
    return join(this.folder, fileId, String(n));
  }
}
