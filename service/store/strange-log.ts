/**
 * The database's newest changes lie in a log beside its file, and the next start plays into the file what a crash has left
 * there. The log doesn't say which file that is: it would damage an older copy that somebody has put back. So the file
 * bears a number, and each log begins with that number before it changes it.
 */
import { closeSync, fstatSync, openSync, readSync } from "node:fs";

/** Where things stand in the two files. */
const FILE = { length: 64, format: 18, number: 60 };
const LOG = { length: 32, pageSize: 8, salt: 16 };
const FRAME = { length: 24, page: 0, salt: 8 };
const SALT_LENGTH = 8;

/** The format of a file that is open, or was when its service crashed. Closing removes the log first, and then changes it. */
const OPEN = 2;

/** Another salt means that the log has begun anew. */
export function saltOf(log: number): string {
  return saltIn(bytesAt(log, 0, LOG.length), LOG.salt);
}

/** To be asked before the database sees the log, and while no other service can have it. */
export function isStrange(log: string, file: string): boolean {
  const start = withFile(file, (id) => bytesAt(id, 0, FILE.length));
  if (start[FILE.format] !== OPEN) return true;
  const numbers = withFile(log, numbersIn);
  return numbers.size > 0 && !numbers.has(start.readInt32BE(FILE.number));
}

/** Those that the file bears one after the other while the log is played into it. */
function numbersIn(log: number): Set<number> {
  const salt = saltOf(log);
  const { size } = fstatSync(log);
  const numbers = new Set<number>();
  const step = FRAME.length + bytesAt(log, 0, LOG.length).readUInt32BE(LOG.pageSize);
  for (let place = LOG.length; place < size; place += step) {
    const frame = bytesAt(log, place, FRAME.length + FILE.length);
    // The rest is left over from before the log began anew.
    if (saltIn(frame, FRAME.salt) !== salt) break;
    if (frame.readUInt32BE(FRAME.page) === 1) numbers.add(frame.readInt32BE(FRAME.length + FILE.number));
  }
  return numbers;
}

function withFile<T>(path: string, read: (id: number) => T): T {
  const id = openSync(path, "r");
  try {
    return read(id);
  } finally {
    closeSync(id);
  }
}

/** Zeros where the file has ended. */
function bytesAt(file: number, place: number, length: number): Buffer {
  const bytes = Buffer.alloc(length);
  readSync(file, bytes, 0, length, place);
  return bytes;
}

const saltIn = (bytes: Buffer, place: number) => bytes.toString("hex", place, place + SALT_LENGTH);
