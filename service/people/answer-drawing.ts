/** Pictures that pages show by their address alone. They never change, so they may be kept. */
import { Answer } from "../http";

export function answerDrawing(svg: string): Answer {
  return lasting("image/svg+xml", Buffer.from(svg));
}

export function lasting(type: string, bytes: Buffer): Answer {
  const headers = {
    "content-type": type,
    "cache-control": "public, max-age=31536000, immutable",
    "x-content-type-options": "nosniff",
    // Opened by itself, a drawing is a document.
    "content-security-policy": "default-src 'none'; style-src 'unsafe-inline'; sandbox",
  };
  return new Answer(200, headers, bytes);
}
