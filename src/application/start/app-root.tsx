/** Decides what the page shows: a status, the signed-out screens, or the app of the account that is open. */
import { lazy, Suspense, useEffect, useEffectEvent, useRef, useState } from "react";
import type { DeviceRecord } from "../account/device-record";
import { activateSavedAccount, saveNewDevice } from "../account/saved-accounts";
import type { ClientEngine } from "../engine/client-engine";
import type { SessionGrant } from "../records/account";
import { SignInFlow } from "../sign-in/sign-in-flow";
import { dismissSplash, restartPage, setReturningFlag } from "../splash";
import {
  type AccountDirectory,
  cancelAddingAccount,
  openAccountDirectory,
  readAccountDirectory,
} from "../storage/account-directory";
import type { LocalStore } from "../storage/local-store";
import { AccountBar } from "./account-bar";
import { checkBrowserCapabilities } from "./capabilities";
import { CrashBoundary, failureText } from "./crash-boundary";
import { acquireDeviceTabLock } from "./device-lock";
import { NewBuildBanner, startNewBuildWatch } from "./new-build";
import {
  OpenElsewhereScreen,
  OpeningScreen,
  SignedOutScreen,
  UnsupportedBrowserScreen,
} from "./status-screens";

/** The live side of an account and its screens come in one go, once there is an account to open. */
const loadOpenAccount = () => import("./open-account");
const OpenAccount = lazy(loadOpenAccount);

/** `over` is aborted when the start that led to the phase has been overtaken. */
type AppRootPhase =
  | { name: "loading" }
  | { name: "unsupported"; missing: string[] }
  | { name: "elsewhere" }
  | { name: "signedOut"; store: LocalStore; over: AbortSignal }
  | { name: "ready"; engine: ClientEngine; over: AbortSignal }
  | { name: "revoked"; reason: string | null }
  | { name: "error"; message: string };

export function AppRoot() {
  const [phase, setPhase] = useState<AppRootPhase>({ name: "loading" });
  const [directory, setDirectory] = useState<AccountDirectory | null>(null);
  /** The present start of the app. Another start, or another page that takes the device over, ends it. */
  const current = useRef<AbortController>(null);

  const show = (over: AbortSignal, next: AppRootPhase) => {
    if (!over.aborted) setPhase(next);
  };
  const startApp = async (steal: boolean) => {
    current.current?.abort();
    current.current = new AbortController();
    const over = current.current.signal;
    const onLost = () => {
      current.current?.abort();
      setPhase({ name: "elsewhere" });
    };

    show(over, { name: "loading" });
    try {
      const missing = await checkBrowserCapabilities();
      if (missing.length > 0) return show(over, { name: "unsupported", missing });
      if (!(await acquireDeviceTabLock(steal, onLost))) return show(over, { name: "elsewhere" });
      const { store, directory: saved } = await openAccountDirectory();
      setDirectory(saved);
      const device = await store.device();
      if (!device) {
        setReturningFlag(false);
        return show(over, { name: "signedOut", store, over });
      }
      const engine = await createEngine(device, store, over);
      await engine.open();
      over.throwIfAborted();
      show(over, { name: "ready", engine, over });
      await engine.start();
    } catch (error) {
      show(over, { name: "error", message: failureText(error) });
    }
  };

  const startOnce = useEffectEvent(() => void startApp(false));
  useEffect(() => {
    startOnce();
    const stopWatch = startNewBuildWatch();
    return () => {
      stopWatch();
      current.current?.abort();
    };
  }, []);
  useEffect(() => {
    if (phase.name !== "loading") dismissSplash();
  }, [phase.name]);

  const openSavedAccount = async (database: string) => {
    try {
      await activateSavedAccount(database);
    } catch (error) {
      // The account may just have been found missing, and then the list is another one.
      setDirectory(await readAccountDirectory());
      throw error;
    }
    restartPage();
  };

  return (
    <>
      <CrashBoundary>{screenOf(phase)}</CrashBoundary>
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
        return <OpenElsewhereScreen onUseHere={() => void startApp(true)} />;
      case "signedOut": {
        const { store, over } = shown;
        const save = async (device: DeviceRecord, grant: SessionGrant) => {
          setDirectory(await saveNewDevice(store, device, grant));
        };
        const open = async (device: DeviceRecord, grant: SessionGrant) => {
          await save(device, grant);
          const engine = await createEngine(device, store, over);
          // Before anything shows: a session that can't be stored still finds the person at the sign-in.
          await engine.start(grant);
          show(over, { name: "ready", engine, over });
        };
        return (
          <>
            {directory?.pending && <AddAccountBar />}
            <SignInFlow
              savedAccounts={directory?.accounts ?? []}
              onUseSavedAccount={openSavedAccount}
              onSave={save}
              onReady={open}
            />
          </>
        );
      }
      case "ready":
        return (
          <Suspense fallback={<OpeningScreen />}>
            <OpenAccount
              engine={shown.engine}
              accounts={directory?.accounts ?? []}
              onUseSavedAccount={openSavedAccount}
              onRevoked={(reason) => show(shown.over, { name: "revoked", reason })}
              onFailed={(error) => show(shown.over, { name: "error", message: failureText(error) })}
            />
          </Suspense>
        );
      case "revoked":
        return <SignedOutScreen reason={shown.reason} onLinkAgain={() => void startApp(false)} />;
      case "error":
        return <SignedOutScreen message={shown.message} onLinkAgain={() => void startApp(false)} />;
    }
  }
}

/** The engine runs until the start that it belongs to is over. */
async function createEngine(
  device: DeviceRecord,
  store: LocalStore,
  over: AbortSignal,
): Promise<ClientEngine> {
  const { createClientEngine } = await loadOpenAccount();
  over.throwIfAborted();
  const engine = createClientEngine(device, store);
  over.addEventListener("abort", () => engine.stop());
  return engine;
}

function AddAccountBar() {
  const cancel = async () => {
    await cancelAddingAccount();
    restartPage();
  };
  return (
    <AccountBar
      text="Add another account · your other accounts stay signed in"
      choices={[{ label: "Cancel adding account", choose: cancel }]}
    />
  );
}
