/** Puts the cipher of large files into a page, where a test or a measurement can drive it. */
import { encryptChunks } from "../cipher/chunked-cipher";
import { importAttachmentKey } from "../cipher/chunked-format";
import { decryptChunkedViaWorker, encryptChunkedViaWorker, getCipherWorker } from "../cipher/cipher-client";
import { discardCiphertext } from "../transfers/ciphertext-store";

const cipherPage = {
  encryptChunks,
  importAttachmentKey,
  encryptChunkedViaWorker,
  decryptChunkedViaWorker,
  getCipherWorker,
  discardCiphertext,
};

declare global {
  interface Window {
    cipherPage: typeof cipherPage;
  }
}

window.cipherPage = cipherPage;
