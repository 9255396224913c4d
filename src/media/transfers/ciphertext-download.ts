/** The sealed bytes of a file as they arrive. A connection that breaks costs the time until the next one, not the bytes. */
import type { Bytes } from "../../../contract/crypto/bytes";
import { ApiError } from "../../application/api/api";
import { path } from "../../application/api/path";
import { type Engine, engineMemory } from "../../application/engine/engine";
import { hasServerFeature } from "../../application/state/server-features";
import {
  AttachmentError,
  backOff,
  isRetryableTransferError,
  isUnreachable,
  TRANSFER_ATTEMPTS,
} from "./transfer-rules";

export async function* receiveCiphertext(
  engine: Engine,
  id: string,
  length: number,
  signal?: AbortSignal,
): AsyncGenerator<Bytes> {
  let received = 0;
  for (let attempt = 1; ; attempt++) {
    try {
      for await (const bytes of await bytesFrom(received, engine, id, length, signal)) {
        received += bytes.length;
        if (received > length) {
          throw new AttachmentError("The downloaded file is larger than its verified reference.");
        }
        yield bytes;
      }
      if (received === length) return;
      throw new ApiError(0, "network", "The download stopped early.");
    } catch (error) {
      signal?.throwIfAborted();
      if (received === length) return; // it broke after the last byte
      const failure = readableFailure(error);
      if (!isRetryableTransferError(failure) || attempt === TRANSFER_ATTEMPTS) throw failure;
    }
    await backOff(attempt, signal);
    signal?.throwIfAborted();
  }
}

function readableFailure(error: unknown): unknown {
  if (error instanceof ApiError && error.status === 404) {
    return new AttachmentError(
      "This file has expired on the server (files are kept 7 days unless saved with history).",
    );
  }
  if (error instanceof ApiError || error instanceof AttachmentError) return error;
  return new ApiError(0, "network", "The download was interrupted. Try again.");
}

async function bytesFrom(
  start: number,
  engine: Engine,
  id: string,
  length: number,
  signal?: AbortSignal,
): Promise<AsyncIterable<Bytes>> {
  const { status, body, headers } = await requestCiphertext(engine, id, start, signal);
  if (!body) throw new ApiError(status, "decode", "The server's answer had no body");
  if (start === 0) return body;
  // A service that doesn't know ranges begins anew.
  if (status !== 206) return without(start, body);
  if (headers.get("content-range") === `bytes ${start}-${length - 1}/${length}`) return body;
  await body.cancel();
  throw new AttachmentError("The server returned an invalid download range. Try again.");
}

async function* without(known: number, body: AsyncIterable<Bytes>) {
  let rest = known;
  for await (const bytes of body) {
    if (bytes.length > rest) yield bytes.subarray(rest);
    rest -= Math.min(rest, bytes.length);
  }
}

const ADDRESSES = {
  api: (id: string) => path`/v1/attachments/${id}`,
  /** Through the service itself, where it would send the page on to a storage that can't be reached. */
  proxy: (id: string) => `${path`/v1/attachments/${id}`}?proxy=1`,
  media: (id: string) => path`/media/attachments/${id}`,
};
type Way = keyof typeof ADDRESSES;

/** The way that has helped last; it is tried first from then on. */
const ways = engineMemory((): { found: Way } => ({ found: "api" }));

async function requestCiphertext(
  engine: Engine,
  id: string,
  start: number,
  signal?: AbortSignal,
): Promise<Response> {
  const hasProxy = hasServerFeature(engine.state.get(), "attachment-proxy");
  const known: Way[] = hasProxy ? ["api", "proxy", "media"] : ["api", "media"];
  const memory = ways(engine);
  const headers = start > 0 ? { range: `bytes=${start}-` } : undefined;
  let failure: unknown;
  for (const way of [memory.found, ...known.filter((other) => other !== memory.found)]) {
    try {
      const response = await engine.api.response(ADDRESSES[way](id), { headers, signal });
      const hidesRange = response.status === 206 && !response.headers.has("content-range");
      if (!isPage(response) && !(hidesRange && hasProxy && way === "api")) {
        memory.found = way;
        return response;
      }
      await response.body?.cancel();
    } catch (error) {
      // Only the API knows whether a file is gone; at the other address there may be nothing at all.
      const isAbsent = way === "media" && error instanceof ApiError && error.status === 404;
      if (!isUnreachable(error) && !isAbsent) throw error;
      failure ??= error;
    }
  }
  throw failure ?? new ApiError(0, "network", "The download was interrupted. Try again.");
}

/** Some servers answer every address that they don't know with their start page. */
function isPage({ headers }: Response): boolean {
  return headers.get("content-type")?.includes("text/html") ?? false;
}
