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

async function readLocalFile({ url }: Request): Promise<Response> {
  const path = fileURLToPath(url);
  const { size } = await stat(path);
  return new Response(Readable.toWeb(createReadStream(path)) as BodyInit, {
    headers: {
      "content-type": CONTENT_TYPES[extname(path).toLowerCase()] ?? "application/octet-stream",
      "content-length": String(size),
    },
  });
}
