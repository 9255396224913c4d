/** Leaves the running account for another one that is saved on this browser. */
import * as v from "valibot";
import { record } from "../../../contract/reading/record";
import { isAppBusy } from "../busy";
import type { OutboxRecord } from "../engine/messages/outbox-record";
import { clearRecentSearches } from "../lists/recent-searches";
import { ReadableError } from "../readable-error";
import { restartPage } from "../splash";
import type { AppStateStore } from "../state/app-state-store";
import { beginAddingAccount } from "../storage/account-directory";
import type { LocalStore } from "../storage/local-store";
import { AccountSession } from "./account-session";
import type { DeviceKeySession } from "./device-key-session";
import { activateSavedAccount } from "./saved-accounts";

/** What the switch needs of the running account's engine. */
export interface LeavableEngine {
  readonly state: Pick<AppStateStore, "get">;
  readonly store: Pick<LocalStore, "name" | "outbox" | "deleteValue">;
  readonly session: AccountSession | DeviceKeySession;
  /** Of the state, as the account's next start will show it. */
  readonly snapshots: { flush(): Promise<void> };
  stop(): void;
}

/**
 * Without a database it makes room for one more account. On success the page is replaced, by `path`, and the promise
 * never ends.
 */
export async function switchSavedAccount(
  engine: LeavableEngine,
  database: string | null,
  path = "/",
): Promise<void> {
  if (database === engine.store.name) return;
  if (engine.state.get().call.phase !== "idle")
    throw new ReadableError("Leave your call before switching accounts.");
  // Without a call it is transfers that hold the page busy.
  if (isAppBusy() || (await engine.store.outbox()).some(blocksAccountSwitch)) {
    throw new ReadableError(
      "Wait for your pending messages, changes and uploads to finish before switching accounts.",
    );
  }
  const session = engine.session instanceof AccountSession ? engine.session : null;
  try {
    // No refresh may be writing tokens when the page goes.
    await session?.suspend();
    await engine.snapshots.flush();
    if (database === null) await beginAddingAccount();
    else await activateSavedAccount(database);
  } catch (error) {
    session?.resume();
    throw error;
  }
  // The other account is the active one by now: whatever can't be erased mustn't keep the page here.
  await clearRecentSearches(engine.store).catch(() => {});
  engine.stop();
  await restartPage(path);
}

const ReadMark = v.pipe(v.string(), v.parseJson(), record({ type: v.literal("read") }));

/** What waits to be sent is lost with the page. Only a read mark isn't worth waiting for. */
export function blocksAccountSwitch({ cls, payloadJson }: OutboxRecord): boolean {
  return cls === "message" || !v.is(ReadMark, payloadJson);
}
