/**
 * What the account keeps at the service without showing it: JSON, sealed with a key that only the account's own devices
 * have. One byte tells the version, then come a nonce and the sealed text.
 */
import { AttachmentFormatError, aesGcmDecrypt, aesGcmEncrypt } from "../../../contract/crypto/aes-gcm";
import { type Bytes, joinBytes, readUtf8, utf8 } from "../../../contract/crypto/bytes";
import { parseOutsideJson } from "../../../contract/reading/outside-json";

const VERSION = 1;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

export interface Seal {
  key: CryptoKey;
  /** Binds an object to its kind, its user and its own id: elsewhere it can't be opened. */
  place: readonly [label: string, userId: string, id: string];
}

export async function sealObject({ key, place }: Seal, value: unknown): Promise<Bytes> {
  const nonce = crypto.getRandomValues(new Uint8Array(NONCE_BYTES));
  const sealed = await aesGcmEncrypt(key, nonce, utf8(JSON.stringify(value)), utf8(place.join("|")));
  return joinBytes(new Uint8Array([VERSION]), nonce, sealed);
}

/** Fails with the refusal for what can't be such an object at all. What is in it is the caller's to check. */
export async function openObject({ key, place }: Seal, bytes: Bytes, refusal: string): Promise<unknown> {
  const start = 1 + NONCE_BYTES;
  if (bytes.length <= start + TAG_BYTES || bytes[0] !== VERSION) throw new AttachmentFormatError(refusal);
  const text = await aesGcmDecrypt(key, bytes.slice(1, start), bytes.slice(start), utf8(place.join("|")));
  return parseOutsideJson(readUtf8(text));
}
