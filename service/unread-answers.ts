/** An answer lies in memory until its client has read it, and nobody can be made to read. */
import type { ServerResponse } from "node:http";

/** Of all together. Whoever reads has done so long before others can fill this. */
const MOST_UNREAD = 256 * 2 ** 20;

/** Those that have waited longest come first. */
const unread = new Set<ServerResponse>();

/** For each answer that has just been sent. When there is too much, the connections break that have had one for longest. */
export function limitUnread(response: ServerResponse, most = MOST_UNREAD): void {
  if (response.writableLength === 0) return;
  unread.add(response);
  response.once("close", () => unread.delete(response));
  let size = 0;
  for (const { writableLength } of unread) size += writableLength;
  for (const earlier of unread) {
    if (size <= most || earlier === response) return;
    size -= earlier.writableLength;
    unread.delete(earlier);
    earlier.destroy();
  }
}
