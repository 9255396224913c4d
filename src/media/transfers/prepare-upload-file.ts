import { safeAttachmentName } from "../file-names";
import { SNIFFED_BYTES, sniffAttachmentMime } from "../file-types";

/** Gives a chosen file the type that its bytes show and a clean name; often that is the file as it is. */
export async function prepareUploadFile(file: File): Promise<File> {
  const type = await sniffFile(file, file.type);
  const name = safeAttachmentName(file.name);
  if (type === file.type && name === file.name) return file;
  return new File([file], name, { type, lastModified: file.lastModified });
}

export async function sniffFile(file: Blob, declared: string): Promise<string> {
  const start = await file.slice(0, SNIFFED_BYTES).arrayBuffer();
  return sniffAttachmentMime(new Uint8Array(start), declared.toLowerCase());
}
