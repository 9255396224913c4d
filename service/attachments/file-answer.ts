/** Answers with a file, or with the rest of it for a client whose connection broke, without ever holding it whole. */
import type { IncomingMessage, ServerResponse } from "node:http";
import { pipeline } from "node:stream/promises";
import { Answer } from "../http";
import type { FileDisk } from "./disk";
import type { FileRecord } from "./records";

export class FileAnswer extends Answer {
  constructor(
    private readonly disk: FileDisk,
    private readonly file: FileRecord,
    private readonly range: { start: number; end: number } | null,
  ) {
    const { size } = file;
    const headers = {
      "content-type": "application/octet-stream",
      "cache-control": "no-store",
      "accept-ranges": "bytes",
      ...(range && { "content-range": `bytes ${range.start}-${range.end - 1}/${size}` }),
    };
    super(range ? 206 : 200, headers, Buffer.alloc(0));
  }

  override send(request: IncomingMessage, response: ServerResponse, cut = false): void {
    request.resume();
    const { start, end } = this.range ?? { start: 0, end: this.file.size };
    response.writeHead(this.status, { ...this.headers, "content-length": end - start });
    const sentTo = cut ? start + Math.floor((end - start) / 2) : end;
    // A reader who leaves, or a file that goes while it is read, ends the connection: the length tells that it wasn't all.
    pipeline(this.disk.read(this.file, start, sentTo), response, { end: !cut }).then(
      () => cut && response.destroy(),
      () => response.destroy(),
    );
  }
}

/** Null for a request of the whole file, and for one whose range can't be read or lies outside. */
export function readRange(header: string | undefined, size: number): { start: number; end: number } | null {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(header ?? "") ?? [];
  if (first === undefined) return null;
  const range = { start: Number(first), end: Math.min(size, last ? Number(last) + 1 : size) };
  return range.start < range.end ? range : null;
}
