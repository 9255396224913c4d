/**
 * Texts that lie encrypted in the account's database. Their key is in the same database and can't be taken out of the
 * browser; each text is bound to its name and its user.
 */
import * as v from "valibot";
import { aesGcmDecrypt, aesGcmEncrypt } from "../../../contract/crypto/aes-gcm";
import { type Bytes, readUtf8, utf8 } from "../../../contract/crypto/bytes";
import { SNAPSHOT_LABEL } from "../../../contract/crypto/labels";
import { record } from "../../../contract/reading/record";
import { storedBytes, storedKey } from "./database";
import type { LocalStore } from "./local-store";

/** To be raised with any change to the sealed records that their readers couldn't live with. */
const VERSION = 1;

const SealedValue = record({
  v: v.literal(VERSION),
  userId: v.string(),
  at: v.number(),
  iv: storedBytes,
  data: storedBytes,
});

export type SealedName =
  | "snapshot"
  | "waiting"
  | "unsentTexts"
  | "recoveryKey"
  | "callKey"
  | "recentSearches"
  | "places"
  | "emoji"
  | "toldRequests"
  | "trustedKeys";

/**
 * By database. All who write first at the same moment share one, for only one is kept. And a message that was just sent
 * needn't wait for the disk before it is sealed.
 */
const keys = new WeakMap<object, Promise<CryptoKey>>();

export class SealedValues {
  constructor(
    private readonly store: Pick<LocalStore, "getValue" | "setValue" | "deleteValue">,
    private readonly userId: string,
  ) {}

  /** Null when there is none for this user. One that can't be opened is erased. */
  async read(name: SealedName): Promise<unknown> {
    const stored = await this.store.getValue(name).catch(() => undefined);
    if (stored === undefined) return null;
    const opened = await this.open(name, stored).catch(() => null);
    if (opened === null) await this.erase(name);
    return opened;
  }

  async write(name: SealedName, text: Bytes): Promise<void> {
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const data = await aesGcmEncrypt(await this.key(), iv, text, this.aad(name));
    await this.store.setValue(name, { v: VERSION, userId: this.userId, at: Date.now(), iv, data });
  }

  /** The key stays for what comes next. */
  async erase(name: SealedName): Promise<void> {
    // What can't be deleted can't be opened either, or is replaced by the next one.
    await this.store.deleteValue(name).catch(() => {});
  }

  private async open(name: SealedName, stored: unknown): Promise<unknown> {
    const { userId, iv, data } = v.parse(SealedValue, stored);
    if (userId !== this.userId) return null;
    return JSON.parse(readUtf8(await aesGcmDecrypt(await this.key(), iv, data, this.aad(name))));
  }

  private key(): Promise<CryptoKey> {
    const known = keys.get(this.store);
    if (known) return known;
    const key = this.storedOrNewKey();
    keys.set(this.store, key);
    // Once the disk has room again, the next one tries anew.
    key.catch(() => keys.delete(this.store));
    return key;
  }

  private async storedOrNewKey(): Promise<CryptoKey> {
    const stored = await this.store.getValue("snapshotKey");
    if (v.is(storedKey, stored)) return stored;
    const key = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, [
      "encrypt",
      "decrypt",
    ]);
    await this.store.setValue("snapshotKey", key);
    return key;
  }

  private aad(name: SealedName): Bytes {
    const place = `${SNAPSHOT_LABEL}|${VERSION}|${this.userId}`;
    return utf8(name === "snapshot" ? place : `${place}|${name}`);
  }
}
