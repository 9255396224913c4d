/**
 * Answers the app's own `https` origin on this machine: Chromium takes its requests for that host here, and they
 * become standard `Request` and `Response` objects whose bodies stream both ways.
 */

import { once } from "node:events";
import { constants, createSecureServer, type Http2ServerRequest, type Http2ServerResponse } from "node:http2";
import type { AddressInfo } from "node:net";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import { makeCertificate } from "./certificate";

export type Handler = (request: Request) => Response | Promise<Response>;

/**
 * Starts to listen and answers what Chromium must be started with to come here. It then doesn't find the `hidden` hosts:
 * Chromium has one list for all that it is told about addresses.
 */
export async function startOriginServer(
  origin: string,
  handler: Handler,
  hidden: readonly string[] = [],
): Promise<string[]> {
  const { hostname } = new URL(origin);
  const { key, certificate, fingerprint } = makeCertificate(hostname);
  // Nobody shows a certificate here. Without the empty list Node first reads all those that it trusts.
  const server = createSecureServer({ key, cert: certificate, ca: [] }, (incoming, outgoing) => {
    respond(origin, handler, incoming, outgoing).catch((error) => {
      const { stream } = outgoing;
      // The page may have left while its request was under way: then nobody waits for an answer.
      if (!stream || stream.destroyed) return;
      console.error(`No answer to ${incoming.method} ${incoming.url}:`, error);
      stream.close(constants.NGHTTP2_INTERNAL_ERROR);
    });
  });
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  const addresses = [
    `MAP ${hostname}:443 127.0.0.1:${port}`,
    ...hidden.map((host) => `MAP ${host} ~NOTFOUND`),
  ];
  return [`--host-resolver-rules=${addresses}`, `--ignore-certificate-errors-spki-list=${fingerprint}`];
}

async function respond(
  origin: string,
  handler: Handler,
  incoming: Http2ServerRequest,
  outgoing: Http2ServerResponse,
): Promise<void> {
  const response = await handler(readRequest(origin, incoming, outgoing));
  outgoing.statusCode = response.status;
  // The body of a `Response` is never packed, whatever the headers of the answer that it came from say.
  const unpacked = response.headers.has("content-encoding");
  for (const [name, value] of response.headers) {
    if (CONNECTION_HEADERS.has(name)) continue;
    if (unpacked && (name === "content-encoding" || name === "content-length")) continue;
    outgoing.appendHeader(name, value);
  }
  // Chromium passes an answer on when it has sent its whole request, or is told that nobody wants the rest.
  outgoing.stream.once("finish", () => {
    if (!incoming.complete) outgoing.stream.close(constants.NGHTTP2_NO_ERROR);
  });
  if (response.body) await pipeline(Readable.fromWeb(response.body as ReadableStream), outgoing);
  else outgoing.end();
}

/** These describe a connection and not the message; HTTP/2 forbids them. */
const CONNECTION_HEADERS = new Set([
  "connection",
  "host",
  "keep-alive",
  "proxy-connection",
  "transfer-encoding",
  "upgrade",
]);

function readRequest(origin: string, incoming: Http2ServerRequest, outgoing: Http2ServerResponse): Request {
  const headers = new Headers();
  for (const [name, value] of Object.entries(incoming.headers)) {
    if (name.startsWith(":") || value === undefined) continue;
    headers.set(name, Array.isArray(value) ? value.join(", ") : value);
  }
  const left = new AbortController();
  outgoing.once("close", () => {
    if (!outgoing.writableFinished) left.abort();
  });
  const request = new Request(new URL(incoming.url, origin), {
    method: incoming.method,
    headers,
    body: incoming.stream.endAfterHeaders ? null : (Readable.toWeb(incoming) as BodyInit),
    duplex: "half",
    signal: left.signal,
  } as RequestInit);
  // Node's requests don't know what their answer is wanted for, and take no word on it.
  const destination = headers.get("sec-fetch-dest") ?? "empty";
  return Object.defineProperty(request, "destination", { value: destination === "empty" ? "" : destination });
}
