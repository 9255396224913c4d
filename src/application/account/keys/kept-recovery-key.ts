/** A new account's recovery key, sealed on this computer until its owner has stored it: nobody can make it again. */
import { utf8 } from "../../../../contract/crypto/bytes";
import type { LocalStore } from "../../storage/local-store";
import { SealedValues } from "../../storage/sealed-values";

export async function keepRecoveryKey(store: LocalStore, userId: string, code: string): Promise<void> {
  await new SealedValues(store, userId).write("recoveryKey", utf8(JSON.stringify(code)));
}

export async function keptRecoveryKey(store: LocalStore, userId: string): Promise<string | null> {
  const code = await new SealedValues(store, userId).read("recoveryKey");
  return typeof code === "string" ? code : null;
}

export async function forgetRecoveryKey(store: LocalStore, userId: string): Promise<void> {
  await new SealedValues(store, userId).erase("recoveryKey");
}
