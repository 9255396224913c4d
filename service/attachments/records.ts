/** The sealed files that people have sent. Their bytes lie in the data folder, in parts of one size. */
import type { Service } from "../service";

export interface FileRecord {
  /** Also the id of its upload. */
  id: string;
  conversationId: string;
  /** Who sends it. */
  userId: string;
  /** Of the ciphertext, like the hash, which is Base64. */
  size: number;
  sha256: string;
  partSize: number;
  isComplete: boolean;
  createdAt: number;
  /** When the service looks whether anything still needs it. */
  checkAt: number;
}

export interface PartRecord {
  /** The upload's and the number. */
  id: string;
  uploadId: string;
  /** From 1. */
  n: number;
  size: number;
  sha256: string;
}

export function fileTables({ store }: Service) {
  const files = store.largeTable<FileRecord>("files");
  const parts = store.largeTable<PartRecord>("fileParts");
  return {
    files,
    filesByCheck: files.index("checkAt"),
    filesIn: files.index("conversationId", "size"),
    filesOf: files.index("userId"),
    /** Of uploads that aren't complete. */
    parts,
    partsOf: parts.index("uploadId", "n"),
  };
}

export function partCount({ size, partSize }: Pick<FileRecord, "size" | "partSize">): number {
  return Math.max(1, Math.ceil(size / partSize));
}

/** All parts but the last are full. */
export function sizeOfPart({ size, partSize }: Pick<FileRecord, "size" | "partSize">, n: number): number {
  return Math.min(partSize, size - (n - 1) * partSize);
}

export function describeFile({ id, size, checkAt }: FileRecord) {
  return { id, size, expiresAt: checkAt };
}
