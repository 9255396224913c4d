/** Members that many account requests share. */
import * as v from "valibot";
import { isEmail, normalizeEmail } from "../../contract/accounts/account-rules";
import { visibleName } from "../names";

export const email = v.pipe(v.string(), v.transform(normalizeEmail), v.check(isEmail));

/** Longer texts aren't worth the time that hashing them takes. */
export const password = v.pipe(v.string(), v.maxLength(1024));

export const displayName = v.pipe(
  visibleName,
  v.check((name) => [...name].length <= 80),
);

export const deviceName = v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(200));

export const code = v.pipe(v.string(), v.maxLength(64));

/** The 32 bytes of an Ed25519 or X25519 public key in standard base64. */
export const publicKey = v.pipe(v.string(), v.regex(/^[A-Za-z0-9+/]{42}[AEIMQUYcgkosw048]=$/));

export const base64 = v.pipe(v.string(), v.maxLength(4096), v.regex(/^[A-Za-z0-9+/]+={0,2}$/));

/** A device's signature over a fresh nonce: it shows that the caller holds that device's key. */
export const deviceProof = v.object({ deviceId: v.string(), nonce: v.string(), signature: base64 });
