/** What is kept of a message whose files are on their way, so that an interrupted one can go on where it stopped. */
import { toBase64, utf8 } from "../../../contract/crypto/bytes";
import type { TextOptions } from "../../application/engine/messages/compose";
import { safeAttachmentName } from "../file-names";
import type { FileFacts, OutgoingFile } from "./outgoing-file";
import type { SealedKey } from "./transfer-keys";
import type { UploadCheckpoint } from "./upload";

export interface StoredTransfer extends MessagePlace {
  id: string;
  conversationId: string;
  caption: string;
  createdAt: number;
  /** Fixed from the start: however often it is tried, there is one message. */
  messageId: string;
  files: readonly StoredFile[];
}

export interface StoredFile extends FileFacts {
  lastModified: number;
  /** What the user has chosen, once that was made smaller. */
  chosen?: StoredFile;
  sealed?: SealedForm;
  checkpoint?: UploadCheckpoint;
  attachmentId?: string;
  /** Of a picture or a video, once they are known. */
  w?: number;
  h?: number;
  durationMs?: number;
  /** The small picture that shows first. */
  thumbnail?: StoredFile;
}

export interface SealedForm {
  /** Until the service has it. */
  ciphertext?: Blob;
  sealedKey: SealedKey;
  nonce: string;
  /** Of the ciphertext. */
  sha256: string;
  chunk?: number;
}

/** The bytes of a file aren't at hand: the user has to choose it again. */
export class FileNeededError extends Error {
  override readonly name = "FileNeededError";
}

/** What the message says beside its text and files. */
export type MessagePlace = Pick<TextOptions, "replyTo" | "threadRoot" | "rich" | "roleMentions">;

/** The same files with the same text in the same place are the same transfer. */
export async function transferId(
  conversationId: string,
  files: readonly OutgoingFile[],
  caption: string,
  { replyTo = "", threadRoot = "" }: MessagePlace,
): Promise<string> {
  const facts = files.map(({ name, size, lastModified, type, quality }) => [
    ...[name, size, lastModified, type],
    // Whoever wants the original after all sends something else.
    ...(quality ? [quality] : []),
  ]);
  const text = JSON.stringify([conversationId, caption, replyTo, threadRoot, facts]);
  const hash = new Uint8Array(await crypto.subtle.digest("SHA-256", utf8(text)));
  return toBase64(hash).replace(/[+/=]/g, "").slice(0, 32);
}

/** For files that are at hand as they were chosen. What is sealed goes on as it is. */
export function unprepared(record: StoredTransfer): StoredTransfer {
  return { ...record, files: record.files.map((file) => (file.sealed ? file : (file.chosen ?? file))) };
}

/** The file that the user has chosen again, perhaps before its name was cleaned. */
export function findSource(file: StoredFile, chosen: readonly File[]): File | undefined {
  return chosen.find(
    ({ name, size, lastModified }) =>
      safeAttachmentName(name) === safeAttachmentName(file.name) &&
      size === file.size &&
      lastModified === file.lastModified,
  );
}
