/** Answers with a file, or with the rest of it for a client whose connection broke. */
import { StreamedAnswer } from "../streamed-answer";
import type { FileDisk } from "./disk";
import type { FileRecord } from "./records";

export class FileAnswer extends StreamedAnswer {
  constructor(disk: FileDisk, file: FileRecord, range: { start: number; end: number } | null) {
    const { start, end } = range ?? { start: 0, end: file.size };
    const headers = {
      "content-type": "application/octet-stream",
      "cache-control": "no-store",
      "accept-ranges": "bytes",
      ...(range && { "content-range": `bytes ${start}-${end - 1}/${file.size}` }),
    };
    super(range ? 206 : 200, headers, end - start, (size) => disk.read(file, start, start + size));
  }
}

/** Null for a request of the whole file, and for one whose range can't be read or lies outside. */
export function readRange(header: string | undefined, size: number): { start: number; end: number } | null {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(header ?? "") ?? [];
  if (first === undefined) return null;
  const range = { start: Number(first), end: Math.min(size, last ? Number(last) + 1 : size) };
  return range.start < range.end ? range : null;
}
