/** Puts the cipher of large files into a page, where a test or a measurement can drive it. */
import { encryptChunks } from "../chunked-cipher";
import { importAttachmentKey } from "../chunked-format";
import { decryptChunkedViaWorker, encryptChunkedViaWorker, getCipherWorker } from "../cipher-client";
import { discardCiphertext } from "../ciphertext-store";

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
