/** A file on its way into a message. */
import type { AttachmentRef, AttachmentThumbnailRef } from "../../../contract/messages/attachment-ref";
import type { Engine } from "../../application/engine/engine";
import { safeAttachmentName } from "../file-names";
import { OPAQUE_TYPE } from "../file-types";
import { SINGLE_SHOT_MAX_BYTES } from "../limits";
import type { PhotoQuality } from "../pictures/prepare-photo";
import { AttachmentError } from "./transfer-rules";

export const MAX_FILES_PER_MESSAGE = 10;
const MOST_FILE_BYTES = 1_000_000_000;

export interface FileFacts {
  name: string;
  type: string;
  size: number;
  /** Only of a voice message. */
  voiceDurationMs?: number;
  /** How it is made smaller before it goes out. Without it, the file is sent as it is. */
  quality?: PhotoQuality | undefined;
}

export interface OutgoingFile extends FileFacts {
  /** 0 when nobody knows. */
  lastModified: number;
  source: Blob;
}

/** What the message says of the file once the service has it. */
export function refOf(
  { name, type, size, voiceDurationMs }: FileFacts,
  id: string,
  sealed: Pick<AttachmentRef, "key" | "nonce" | "sha256" | "chunk">,
): AttachmentRef {
  const { key, nonce, sha256, chunk } = sealed;
  const voice = voiceDurationMs === undefined ? {} : { voice: true, durationMs: Math.round(voiceDurationMs) };
  const mime = type || OPAQUE_TYPE;
  return {
    id,
    name: safeAttachmentName(name),
    mime,
    size,
    key,
    nonce,
    sha256,
    ...voice,
    ...(chunk && { chunk }),
  };
}

const PREVIEW_TYPES = ["image/jpeg", "image/png", "image/webp"] as const;

/** What the message says of a preview, which is sent like a file. */
export function thumbnailRefOf(sent: AttachmentRef): AttachmentThumbnailRef {
  const { id, name, size, key, nonce, sha256 } = sent;
  const mime = PREVIEW_TYPES.find((type) => type === sent.mime);
  if (!mime) throw new AttachmentError("The generated preview format is unsupported.");
  return { id, name, mime, size, key, nonce, sha256 };
}

/** How large a file this service takes. */
export function maxAttachmentBytes({ state }: Pick<Engine, "state">): number {
  const { server } = state.get();
  if (!server) return SINGLE_SHOT_MAX_BYTES;
  return Math.min(MOST_FILE_BYTES, server.fileMaxBytes ?? server.attachmentMaxBytes - 16);
}

/** Refuses what can't become one message. */
export function checkFiles(files: readonly FileFacts[], limit: number, limitText: string): void {
  if (files.length === 0) throw new AttachmentError("Choose at least one file.");
  if (files.length > MAX_FILES_PER_MESSAGE) {
    throw new AttachmentError(`Send at most ${MAX_FILES_PER_MESSAGE} files in one message.`);
  }
  const tooLarge = files.find(({ size }) => size > limit);
  if (tooLarge) throw new AttachmentError(`"${tooLarge.name}" is larger than ${limitText}.`);
  const empty = files.find(({ size }) => size === 0);
  if (empty) throw new AttachmentError(`"${empty.name}" is empty.`);
}

/** A file that was changed or removed since it was chosen can't be read any more. */
export async function isReadable(source: Blob): Promise<boolean> {
  return source
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => true,
      () => false,
    );
}
