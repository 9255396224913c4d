/** Requests that the host itself makes: to the network, and to files of the package. */
import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import http, { type IncomingMessage } from "node:http";
import https from "node:https";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import { fileURLToPath } from "node:url";

/** Shorter than servers keep a connection open: one that closes just now would take a request with it. */
const KEPT_OPEN = 4_000;
const REUSE = { keepAlive: true, timeout: KEPT_OPEN };
const NETWORK = {
  "http:": { send: http.request, agent: new http.Agent(REUSE) },
  "https:": { send: https.request, agent: new https.Agent(REUSE) },
};

const WITHOUT_BODY = new Set([204, 205, 304]);
const REDIRECTS = new Set([301, 302, 303, 307, 308]);

export const net = { fetch: fetchFromHost };

/** Bodies come as they were sent: packed ones are for the page that has asked for them. */
export async function fetchFromHost(input: string | Request, init?: RequestInit): Promise<Response> {
  const request = new Request(input, init);
  const { protocol } = new URL(request.url);
  if (protocol === "file:") return readLocalFile(request);
  if (protocol === "http:" || protocol === "https:") return askServer(request, NETWORK[protocol]);
  throw new TypeError(`Nothing answers ${protocol} addresses`);
}

/** Node's own `fetch` does the same, and takes ten megabytes more for it. */
async function askServer(
  request: Request,
  { send, agent }: (typeof NETWORK)[keyof typeof NETWORK],
): Promise<Response> {
  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    const { method, signal } = request;
    const headers = Object.fromEntries(request.headers);
    const outgoing = send(request.url, { method, headers, signal, agent }, resolve);
    outgoing.on("error", reject);
    if (!request.body) outgoing.end();
    // The server may answer and leave before it has heard everything.
    else pipeline(Readable.fromWeb(request.body as ReadableStream), outgoing).catch(reject);
  });
  const { statusCode: status = 0, statusMessage: statusText, headersDistinct } = answer;
  if (REDIRECTS.has(status)) {
    answer.destroy();
    throw new TypeError("The host follows no redirect");
  }
  const headers = new Headers();
  for (const [name, values = []] of Object.entries(headersDistinct)) {
    for (const value of values) headers.append(name, value);
  }
  const isEmpty = request.method === "HEAD" || WITHOUT_BODY.has(status);
  if (isEmpty) answer.resume();
  return new Response(isEmpty ? null : (Readable.toWeb(answer) as BodyInit), { status, statusText, headers });
}

async function readLocalFile({ url }: Request): Promise<Response> {
  const path = fileURLToPath(url);
  const { size } = await stat(path);
  return new Response(Readable.toWeb(createReadStream(path)) as BodyInit, {
    headers: { "content-length": String(size) },
  });
}
