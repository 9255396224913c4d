/** What the page and the cipher's worker tell each other. */
import type { AnnouncedFile, SealedFile } from "./chunked-cipher";
import type { AttachmentKey } from "./chunked-format";

export interface EncryptRequest extends AttachmentKey {
  op: "encrypt";
  file: Blob;
  chunk: number;
}

export interface DecryptRequest extends AttachmentKey, AnnouncedFile {
  op: "decrypt";
  blob: Blob;
  /** The type of the plain file. */
  mime: string;
}

export type JobRequest = EncryptRequest | DecryptRequest;

export interface JobResults {
  encrypt: SealedFile;
  decrypt: Blob;
}

/** Each job has a number of its own. */
export type CipherRequest = { id: number } & (JobRequest | { op: "cancel" });

export type CipherReply = { id: number } & (
  | { progress: number }
  | { result: JobResults[JobRequest["op"]] }
  /** `envelope` tells that the file itself is at fault. */
  | { error: string; envelope: boolean }
);
