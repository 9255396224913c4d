/** Requests that the host itself makes: to the network, and to files of the package. */

import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { extname } from "node:path";
import { Readable } from "node:stream";
import { fileURLToPath } from "node:url";

const CONTENT_TYPES: Record<string, string> = {
  ".css": "text/css",
  ".gif": "image/gif",
  ".html": "text/html",
  ".ico": "image/x-icon",
  ".jpeg": "image/jpeg",
  ".jpg": "image/jpeg",
  ".js": "text/javascript",
  ".json": "application/json",
  ".mjs": "text/javascript",
  ".mp3": "audio/mpeg",
  ".mp4": "video/mp4",
  ".ogg": "audio/ogg",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".txt": "text/plain",
  ".wasm": "application/wasm",
  ".wav": "audio/wav",
  ".webm": "video/webm",
  ".webmanifest": "application/manifest+json",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
};

export const net = { fetch: fetchFromHost };

export async function fetchFromHost(input: string | Request, init?: RequestInit): Promise<Response> {
  const request = new Request(input, init);
  if (request.url.startsWith("file:")) return readLocalFile(request);
  // A page's request offers what its browser can unpack; here Node does it, and it knows fewer ways.
  request.headers.set("accept-encoding", "gzip, deflate, br");
  return fetch(request);
}

async function readLocalFile({ url, headers }: Request): Promise<Response> {
  const path = fileURLToPath(url);
  const { size } = await stat(path);
  const range = readRange(headers.get("range"), size);
  const length = range.end - range.start + 1;
  const body = length > 0 ? Readable.toWeb(createReadStream(path, range)) : null;
  return new Response(body as BodyInit | null, {
    status: range.isPart ? 206 : 200,
    headers: {
      "content-type": CONTENT_TYPES[extname(path).toLowerCase()] ?? "application/octet-stream",
      "content-length": String(length),
      "accept-ranges": "bytes",
      ...(range.isPart && { "content-range": `bytes ${range.start}-${range.end}/${size}` }),
    },
  });
}

/** The bytes to read, both ends included. What isn't one range inside the file gets the whole file. */
function readRange(header: string | null, size: number): { start: number; end: number; isPart: boolean } {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? [];
  const whole = { start: 0, end: size - 1, isPart: false };
  if (!first && !last) return whole;
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start <= end ? { start, end, isPart: true } : whole;
}
