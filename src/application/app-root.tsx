/** Decides what the page shows: a status, the signed-out screens, or the app of the account that is open. */
import { lazy, Suspense, useEffect, useEffectEvent, useRef, useState } from "react";
import { AccountActionsProvider } from "./account/account-actions";
import type { DeviceRecord } from "./account/device-record";
import { activateSavedAccount, saveNewDevice } from "./account/saved-accounts";
import { signOutDevice } from "./account/sign-out";
import { getApiBase } from "./api/config";
import { checkBrowserCapabilities } from "./capabilities";
import { acquireDeviceTabLock } from "./device-lock";
import { ClientEngine } from "./engine/client-engine";
import { NewBuildBanner, startNewBuildWatch } from "./new-build";
import { resetPreferences } from "./prefs";
import { ReauthScreen } from "./reauth-screen";
import { clearRecentSearches } from "./recent-searches";
import type { SessionGrant } from "./records/account";
import { SignInFlow } from "./sign-in/sign-in-flow";
import { clearReadingPositions, dismissSplash, setReturningFlag } from "./splash";
import { EngineProvider } from "./state/engine-context";
import {
  OpenElsewhereScreen,
  OpeningScreen,
  SignedOutScreen,
  UnsupportedBrowserScreen,
} from "./status-screens";
import {
  type AccountDirectory,
  cancelAddingAccount,
  forgetSavedAccount,
  openAccountDirectory,
  readAccountDirectory,
} from "./storage/account-directory";
import { LocalStore } from "./storage/local-store";
import "./app-root.css";

/**
 * Shared by lazy and by startApp, which calls it early so that the shell loads while the engine
 * opens. Both get the same module, as a repeated import isn't loaded twice.
 */
const loadShell = () => import("../shell/shell");
const Shell = lazy(loadShell);

/**
 * Each phase carries what its screen needs, so a store or an engine can't be reached in a phase
 * that has none. Signing in again is a flag of "ready" and not a phase of its own, because the
 * engine stays the same throughout.
 */
type AppRootPhase =
  | { name: "loading" }
  | { name: "unsupported"; missing: string[] }
  | { name: "elsewhere" }
  | { name: "signedOut"; store: LocalStore }
  | { name: "ready"; engine: ClientEngine; reauth: boolean }
  | { name: "revoked"; reason: string | null }
  | { name: "error"; message: string };

/**
 * Holds the phase and the account directory. startApp leads from "loading" to one of the other
 * phases, useEnginePhase then follows the engine while it is "ready", and changes of account end
 * in a reload instead of a new phase.
 */
export function AppRoot() {
  const [phase, setPhase] = useState<AppRootPhase>({ name: "loading" });
  const [directory, setDirectory] = useState<AccountDirectory | null>(null);
  // Lets onLost stop the engine that runs now. The lock keeps the callback of the start that took
  // it, since later calls return at once while the page holds it, and that callback would see an
  // old phase.
  const latestEngine = useRef<ClientEngine>(null);

  const createClientEngine = (device: DeviceRecord, store: LocalStore) => {
    const engine = new ClientEngine(device, store, getApiBase());
    latestEngine.current = engine;
    return engine;
  };

  // Runs at the first render and again from the buttons of the status screens. The order matters:
  // nothing of the account's storage is opened before this page holds the device lock.
  const startApp = async (steal: boolean) => {
    setPhase({ name: "loading" });
    try {
      const missing = await checkBrowserCapabilities();
      if (missing.length > 0) return setPhase({ name: "unsupported", missing });
      const onLost = () => {
        latestEngine.current?.stop();
        setPhase({ name: "elsewhere" });
      };
      if (!(await acquireDeviceTabLock(steal, onLost))) return setPhase({ name: "elsewhere" });
      const opened = await openAccountDirectory();
      setDirectory(opened.directory);
      // A store without a device belongs to nobody yet. It is handed to the sign-in, which saves
      // the new device into it.
      const device = await opened.store.device();
      if (!device) {
        setReturningFlag(false);
        return setPhase({ name: "signedOut", store: opened.store });
      }
      // Its failure shows when the shell is drawn.
      loadShell().catch(() => {});
      const engine = createClientEngine(device, opened.store);
      // Opening comes before "ready" and starting after it, so the app shows what is stored
      // without waiting for the start to finish. If the start fails, the catch below replaces the
      // app with the error screen.
      await engine.open();
      setPhase({ name: "ready", engine, reauth: false });
      await engine.start();
    } catch (error) {
      fail(error);
    }
  };
  const fail = (error: unknown) => {
    // Something thrown that is no Error, or an Error with an empty message, gets the general
    // sentence below.
    const message = error instanceof Error ? error.message : "";
    setPhase({ name: "error", message: message || "Vantro couldn't start." });
  };

  // As an effect event it isn't a dependency, so the effect below runs once and not after each
  // render.
  const startOnce = useEffectEvent(() => void startApp(false));
  useEffect(() => {
    startOnce();
    // What the watch returns is the effect's cleanup and ends it when the page's root goes away.
    return startNewBuildWatch();
  }, []);
  useEffect(() => {
    // Depends on the name alone, so a change of the reauth flag within "ready" doesn't run it
    // again.
    if (phase.name !== "loading") dismissSplash();
  }, [phase.name]);

  // Stops the engine before its store is erased, so that it doesn't go on working with a store
  // that is disappearing. The account leaves the list only after the erasing succeeded, and the
  // screen changes in either case.
  const showRevoked = async (engine: ClientEngine) => {
    engine.stop();
    clearReadingPositions();
    setReturningFlag(false);
    try {
      await LocalStore.erase(engine.store);
      await forgetSavedAccount(engine.store.name);
    } catch {
      // The account stays in the list, and the next start finds it refused again.
    }
    setPhase({ name: "revoked", reason: engine.state.get().phaseReason });
  };
  // Outside "ready" it gets null, which ends the subscription to the engine before.
  useEnginePhase(phase.name === "ready" ? phase.engine : null, {
    onReauth: (reauth) =>
      setPhase((shown) => (shown.name === "ready" && shown.reauth !== reauth ? { ...shown, reauth } : shown)),
    onRevoked: showRevoked,
  });

  // The sign-in's last step. Unlike startApp it starts the engine with the grant before "ready",
  // and a failure rejects to the caller while the phase is still "signedOut".
  const completeDeviceSetup = async (store: LocalStore, device: DeviceRecord, grant: SessionGrant) => {
    setDirectory(await saveNewDevice(store, device, grant));
    const engine = createClientEngine(device, store);
    // The session is stored before anything shows: a refusal still finds the person at the sign-in.
    await engine.start(grant);
    setPhase({ name: "ready", engine, reauth: false });
  };
  // Success ends in a reload, so the new account starts through startApp like any other. A failure
  // is thrown on after the list was read again.
  const openSavedAccount = async (database: string) => {
    try {
      await activateSavedAccount(database);
    } catch (error) {
      // The account may just have been found missing, and then the list is another one.
      setDirectory(await readAccountDirectory());
      throw error;
    }
    restart();
  };

  // Clears what the page keeps outside the account's store, then reloads. The account is taken off
  // the list before the reload, as the next start reads that list.
  const finishSignOut = async () => {
    clearReadingPositions();
    setReturningFlag(false);
    resetPreferences();
    clearRecentSearches();
    if (phase.name === "ready") await forgetSavedAccount(phase.engine.store.name);
    restart();
  };
  const signOutFromReauth = async (engine: ClientEngine) => {
    // When signing out fails, the store is erased all the same, so the person can still leave this
    // device. If the erasing fails too, the account stays listed and nothing reloads.
    await signOutDevice(engine, true).catch(() => LocalStore.erase(engine.store));
    await finishSignOut();
  };

  return (
    <>
      {directory?.pending && phase.name === "signedOut" && <AddAccountBar />}
      {phase.name === "ready" && phase.reauth && (
        <OtherAccountsBar directory={directory} current={phase.engine.store.name} />
      )}
      {screenOf(phase)}
      <NewBuildBanner />
    </>
  );

  function screenOf(shown: AppRootPhase) {
    switch (shown.name) {
      case "loading":
        return <OpeningScreen />;
      case "unsupported":
        return <UnsupportedBrowserScreen missing={shown.missing} />;
      case "elsewhere":
        // Takes the lock from the other page, whose onLost then stops its engine and shows this
        // same screen there.
        return <OpenElsewhereScreen onUseHere={() => void startApp(true)} />;
      case "signedOut":
        return (
          <SignInFlow
            savedAccounts={directory?.accounts ?? []}
            onUseSavedAccount={openSavedAccount}
            onSave={async (device, grant) => {
              // Saves the device and shows the new list, but leaves the phase alone, so the
              // sign-in stays on screen until onReady.
              setDirectory(await saveNewDevice(shown.store, device, grant));
            }}
            onReady={(device, grant) => completeDeviceSetup(shown.store, device, grant)}
          />
        );
      case "ready":
        return shown.reauth ? (
          <ReauthScreen engine={shown.engine} onSignOut={() => void signOutFromReauth(shown.engine)} />
        ) : (
          <EngineProvider engine={shown.engine}>
            <Suspense fallback={<OpeningScreen />}>
              <AccountActionsProvider onSignedOut={finishSignOut}>
                <Shell />
              </AccountActionsProvider>
            </Suspense>
          </EngineProvider>
        );
      case "revoked":
        return <SignedOutScreen reason={shown.reason} onLinkAgain={() => void startApp(false)} />;
      case "error":
        return <SignedOutScreen message={shown.message} onLinkAgain={() => void startApp(false)} />;
    }
  }
}

/** A reload: whatever belonged to the account before is gone with its page. */
function restart(): void {
  // Replacing leaves no entry in the history, so Back doesn't return to the page of the account
  // before.
  window.location.replace("/");
}

interface EnginePhaseHandlers {
  onReauth: (reauth: boolean) => void;
  onRevoked: (engine: ClientEngine) => Promise<void>;
}

/**
 * Reports the engine's phase once at the start and then at each change. "revoked" has its own
 * handler; any other phase only says whether signing in again is needed.
 */
function useEnginePhase(engine: ClientEngine | null, handlers: EnginePhaseHandlers): void {
  // Sees the handlers of the latest render, although the effect below depends on the engine alone
  // and subscribes once for it.
  const onPhase = useEffectEvent((current: ClientEngine) => {
    const { phase } = current.state.get();
    if (phase === "revoked") void handlers.onRevoked(current);
    else handlers.onReauth(phase === "reauth");
  });
  useEffect(() => {
    if (!engine) return;
    let seen = engine.state.get().phase;
    // The phase may have changed between the start of the engine and this moment.
    onPhase(engine);
    return engine.state.subscribe(() => {
      const { phase } = engine.state.get();
      // The subscription tells of any change of state, not just of the phase. Without this check
      // the handlers would run again for each of them, and a revoked account would be erased
      // repeatedly.
      if (phase === seen) return;
      seen = phase;
      onPhase(engine);
    });
  }, [engine]);
}

function AddAccountBar() {
  const cancel = async () => {
    // Awaited before the reload, which would otherwise cut it off halfway.
    await cancelAddingAccount();
    restart();
  };
  return (
    <div className="adding-account-bar">
      Add another account · your other accounts stay signed in
      <button type="button" className="button secondary small" onClick={cancel}>
        Cancel adding account
      </button>
    </div>
  );
}

function OtherAccountsBar({ directory, current }: { directory: AccountDirectory | null; current: string }) {
  // Accounts are told apart by the name of their database, which is also the name of the engine's
  // store. Without a directory there are no others, and the bar stays away.
  const others = directory?.accounts.filter(({ database }) => database !== current) ?? [];
  if (others.length === 0) return null;
  const open = async (database: string) => {
    await activateSavedAccount(database);
    restart();
  };
  return (
    <div className="adding-account-bar">
      This account needs you to sign in again.
      {others.map(({ database, displayName }) => (
        <button
          key={database}
          type="button"
          className="button secondary small"
          onClick={() => open(database)}
        >
          Use {displayName}
        </button>
      ))}
    </div>
  );
}
