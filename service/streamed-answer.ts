import type { IncomingMessage, ServerResponse } from "node:http";
import { pipeline } from "node:stream/promises";
import { Answer } from "./http";

/** Reads bytes off the disk only as fast as its client takes them, so that they never lie in memory as a whole. */
export class StreamedAnswer extends Answer {
  constructor(
    status: number,
    headers: Readonly<Record<string, string>>,
    private readonly size: number,
    /** Gives so many of the bytes. */
    private readonly read: (size: number) => AsyncIterable<Buffer>,
  ) {
    super(status, headers, Buffer.alloc(0));
  }

  override send(request: IncomingMessage, response: ServerResponse, cut = false): void {
    request.resume();
    response.writeHead(this.status, { ...this.headers, "content-length": this.size });
    const sent = cut ? Math.floor(this.size / 2) : this.size;
    // A reader who leaves, or a file that goes while it is read, ends the connection: the length tells that it wasn't all.
    pipeline(this.read(sent), response, { end: !cut }).then(
      () => cut && response.destroy(),
      () => response.destroy(),
    );
  }
}
