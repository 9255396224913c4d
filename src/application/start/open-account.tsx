/** The app of the account that is open, the way back into it when its session has ended, and how it is left. */
import { useEffect, useEffectEvent, useState, useSyncExternalStore } from "react";
import { AREAS } from "../../shell/areas";
import { Shell } from "../../shell/shell";
import { AccountActionsProvider } from "../account/account-actions";
import type { DeviceRecord } from "../account/keys/device-record";
import { forgetRecoveryKey, keptRecoveryKey } from "../account/keys/kept-recovery-key";
import { useHeldNote } from "../account/leaving-note";
import { eraseAccount } from "../account/saved-accounts";
import { signOutDevice } from "../account/sign-out";
import { useUnsentNote } from "../account/unsent-note";
import { UnsentQuestion } from "../account/unsent-question";
import { getApiBase } from "../api/config";
import { ClientEngine } from "../engine/client-engine";
import { resetPreferences } from "../preferences/prefs";
import { clearReadingPositions, restartPage, setReturningFlag, takeLastWord } from "../splash";
import { EngineProvider } from "../state/engine-context";
import { forgetEndedAccount, forgetSavedAccount, type SavedAccount } from "../storage/account-directory";
import type { LocalStore } from "../storage/local-store";
import { lazyPiece } from "../ui/lazy-piece";
import { AddingAccountBar } from "./adding-account-bar";
import { ReauthScreen } from "./reauth-screen";
import { OpeningScreen } from "./status-screens";

export function createClientEngine(device: DeviceRecord, store: LocalStore): ClientEngine {
  return new ClientEngine(device, store, getApiBase(), AREAS);
}

interface OpenAccountProps {
  engine: ClientEngine;
  /** All that are saved on this browser. */
  accounts: readonly SavedAccount[];
  onUseSavedAccount: (database: string) => Promise<void>;
  /** The account is gone from this browser. */
  onRevoked: (reason: string | null) => void;
}

/** What this browser remembers of an account outside its database. */
function clearTraces(): void {
  clearReadingPositions();
  setReturningFlag(false);
}

const UnstoredRecoveryKey = lazyPiece(() => import("../sign-in/recovery/unstored-recovery-key"));

function useKeptRecoveryKey({ store, device: { userId } }: ClientEngine) {
  const [code, setCode] = useState<string | null>(null);
  useEffect(() => void keptRecoveryKey(store, userId).then(setCode), [store, userId]);
  const forget = () => {
    setCode(null);
    void forgetRecoveryKey(store, userId);
  };
  return { code, forget };
}

export default function OpenAccount({ engine, accounts, onUseSavedAccount, onRevoked }: OpenAccountProps) {
  const phase = useSyncExternalStore(engine.state.subscribe, () => engine.state.get().phase);
  const { store } = engine;
  const recoveryKey = useKeptRecoveryKey(engine);
  const unsentNote = useUnsentNote(engine, phase === "reauth");
  const heldNote = useHeldNote(phase === "reauth");
  useEffect(() => {
    const lastWord = takeLastWord();
    if (lastWord) engine.notice("info", lastWord);
  }, [engine]);

  const leave = useEffectEvent(async () => {
    clearTraces();
    // The page goes on, and whoever signs in next doesn't begin where this one was.
    window.history.replaceState(null, "", "/");
    try {
      await eraseAccount(store);
      await forgetEndedAccount(store.name);
    } catch {
      // The account stays in the list, and the next start finds it refused again.
    }
    onRevoked(engine.state.get().phaseReason);
  });
  useEffect(() => {
    if (phase === "revoked") void leave();
  }, [phase]);

  const finishSignOut = async () => {
    clearTraces();
    resetPreferences();
    await forgetSavedAccount(store.name);
    await restartPage();
  };
  const signOut = async () => {
    await signOutDevice(engine, true).catch(() => eraseAccount(store));
    await finishSignOut();
  };

  if (phase === "reauth") {
    const own = accounts.find(({ database }) => database === store.name);
    const others = accounts.filter((account) => account !== own);
    return (
      <>
        <AddingAccountBar
          text="This account needs you to sign in again."
          choices={others.map(({ database, displayName }) => ({
            label: `Use ${displayName}`,
            choose: () => onUseSavedAccount(database),
          }))}
        />
        <ReauthScreen
          engine={engine}
          displayName={own?.displayName}
          hasOthers={others.length > 0}
          unsentNote={unsentNote + heldNote}
          onSignOut={signOut}
        />
        <UnsentQuestion />
      </>
    );
  }
  // What a revoked account has shown so far is nobody's to see while it is being erased.
  if (phase !== "ready") return <OpeningScreen />;
  if (recoveryKey.code) return <UnstoredRecoveryKey code={recoveryKey.code} onStored={recoveryKey.forget} />;
  return (
    <EngineProvider engine={engine}>
      <AccountActionsProvider onSignedOut={finishSignOut}>
        <Shell />
      </AccountActionsProvider>
    </EngineProvider>
  );
}
