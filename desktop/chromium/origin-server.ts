/**
 * Answers the app's own `https` origin on this machine: Chromium takes its requests for that host here, and they
 * become standard `Request` and `Response` objects whose bodies stream both ways.
 *
 * Every program of the machine can reach the port, and every user can read its number in Chromium's command line. So
 * only programs of the app's own user get in.
 */
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { constants, createSecureServer, type Http2ServerRequest, type Http2ServerResponse } from "node:http2";
import { type AddressInfo, createServer, type Socket } from "node:net";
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
  const door = createServer((socket) => {
    if (comesFromThisUser(socket)) server.emit("connection", socket);
    else socket.destroy();
  });
  door.listen(0, "127.0.0.1");
  await once(door, "listening");
  const { port } = door.address() as AddressInfo;
  const addresses = [
    `MAP ${hostname}:443 127.0.0.1:${port}`,
    ...hidden.map((host) => `MAP ${host} ~NOTFOUND`),
  ];
  return [`--host-resolver-rules=${addresses}`, `--ignore-certificate-errors-spki-list=${fingerprint}`];
}

/** The kernel lists every connection from its caller's side, too, with the user that it belongs to. */
function comesFromThisUser({ remotePort = 0, localPort = 0 }: Socket): boolean {
  const hexadecimal = (port: number) => port.toString(16).toUpperCase().padStart(4, "0");
  const ends = `(\\w+):${hexadecimal(remotePort)} \\1:${hexadecimal(localPort)}`; // both at the address of this server
  const own = new RegExp(`: ${ends} 01 \\S+ \\S+ \\S+ +${process.getuid?.()} `);
  return own.test(readFileSync("/proc/net/tcp", "latin1"));
}

async function respond(
  origin: string,
  handler: Handler,
  incoming: Http2ServerRequest,
  outgoing: Http2ServerResponse,
): Promise<void> {
  // Joined as text: resolved against the origin, a path that begins with two slashes would name another host.
  const url = new URL(`${origin}${incoming.url}`);
  if (url.origin !== origin) throw new Error("The path leaves the app's origin");
  const response = await handler(readRequest(url, incoming, outgoing));
  outgoing.statusCode = response.status;
  for (const [name, value] of response.headers) {
    if (!CONNECTION_HEADERS.has(name)) outgoing.appendHeader(name, value);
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

function readRequest(url: URL, incoming: Http2ServerRequest, outgoing: Http2ServerResponse): Request {
  const headers = new Headers();
  for (const [name, value] of Object.entries(incoming.headers)) {
    if (name.startsWith(":") || value === undefined) continue;
    headers.set(name, Array.isArray(value) ? value.join(", ") : value);
  }
  const left = new AbortController();
  outgoing.once("close", () => {
    if (!outgoing.writableFinished) left.abort();
  });
  const request = new Request(url, {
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
