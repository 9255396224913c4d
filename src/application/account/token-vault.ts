/**
 * Keeps an account's session tokens in its local store, never in the clear. The desktop host seals them with the
 * system's secure storage; a plain browser encrypts them with a key that it doesn't let out.
 */
import * as v from "valibot";
import type { SessionGrant } from "../../../contract/accounts/account-records";
import { aesGcmDecrypt, aesGcmEncrypt } from "../../../contract/crypto/aes-gcm";
import { readUtf8, utf8 } from "../../../contract/crypto/bytes";
import { record } from "../../../contract/reading/record";
import type { SessionTokens } from "../../../desktop/shared/bridge";
import { validateTokens } from "../../../desktop/shared/policy";
import { storedBytes, storedKey } from "../storage/database";
import type { LocalStore } from "../storage/local-store";
import { hostAnswer } from "./host-answer";

/** Exactly what the host agrees to seal. */
export function tokensFromSession(grant: SessionGrant): SessionTokens {
  const { accessToken, accessTokenExpiresAt, refreshToken, refreshTokenExpiresAt, session } = grant;
  return {
    accessToken,
    accessTokenExpiresAt,
    refreshToken,
    refreshTokenExpiresAt,
    sessionId: session.id,
  };
}

/**
 * Each form has its own name in the store, so load doesn't take what the host sealed for something
 * the browser encrypted.
 */
const HOST_SEALED = "desktopSealedTokens";
const ENCRYPTED = "accountTokens";
const ENCRYPTION_KEY = "accountTokenKey";

const EncryptedTokens = record({ iv: storedBytes, data: storedBytes });

export class TokenVault {
  constructor(private readonly store: Pick<LocalStore, "getValue" | "setValue" | "deleteValue">) {}

  async save(tokens: SessionTokens): Promise<void> {
    const host = window.vantroDesktop;
    if (host) {
      // The sealed form is stored first. If sealing or storing fails, the browser's copy and its
      // key are still there.
      await this.store.setValue(HOST_SEALED, await hostAnswer(host.sealSession(tokens)));
      await this.store.deleteValue(ENCRYPTED);
      await this.store.deleteValue(ENCRYPTION_KEY);
      return;
    }
    // AES-GCM needs a new IV for each encryption under one key, and the key outlives a save.
    // Decryption needs the same IV, so it is stored beside the data.
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const data = await aesGcmEncrypt(await this.key(), iv, utf8(JSON.stringify(tokens)));
    await this.store.setValue(ENCRYPTED, { iv, data });
  }

  /** Tokens that can't be opened any more count as missing. */
  async load(): Promise<SessionTokens | null> {
    const host = window.vantroDesktop;
    // The store is read outside the try, so its own failure reaches the caller instead of passing
    // for missing tokens.
    const stored = await this.store.getValue(host ? HOST_SEALED : ENCRYPTED);
    if (stored === undefined) return null;
    try {
      // Without the await, a refusal by the host would reject load instead of ending in the catch
      // as null.
      if (host) return await host.openSession(v.parse(v.string(), stored));
      const { iv, data } = v.parse(EncryptedTokens, stored);
      return validateTokens(JSON.parse(readUtf8(await aesGcmDecrypt(await this.key(), iv, data))));
    } catch {
      return null;
    }
  }

  /**
   * The browser's key stays, and the next save there uses it again.
   */
  async clear(): Promise<void> {
    await this.store.deleteValue(HOST_SEALED);
    await this.store.deleteValue(ENCRYPTED);
  }

  private async key(): Promise<CryptoKey> {
    const stored = await this.store.getValue(ENCRYPTION_KEY);
    // Anything else under this name leads to a new key, and data encrypted with an earlier one
    // then loads as null.
    if (v.is(storedKey, stored)) return stored;
    const key = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, [
      "encrypt",
      "decrypt",
    ]);
    await this.store.setValue(ENCRYPTION_KEY, key);
    return key;
  }
}
