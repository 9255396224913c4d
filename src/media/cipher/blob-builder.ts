/**
 * Puts a large file together from its pieces. Every few megabytes they are handed over to the browser, so that the page
 * never holds the whole file itself.
 */
import type { Bytes } from "../../../contract/crypto/bytes";

const BYTES_JOINED = 4_194_304;

export class BlobBuilder {
  private readonly joined: Blob[] = [];
  private pieces: Bytes[] = [];
  private waiting = 0;

  /** The piece mustn't change any more. */
  add(piece: Bytes): void {
    this.pieces.push(piece);
    this.waiting += piece.length;
    if (this.waiting < BYTES_JOINED) return;
    this.joined.push(new Blob(this.pieces));
    this.pieces = [];
    this.waiting = 0;
  }

  finish(type: string): Blob {
    return new Blob([...this.joined, ...this.pieces], { type });
  }
}
