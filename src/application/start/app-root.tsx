/** Decides what the page shows: a status, the signed-out screens, or the app of the account that is open. */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { ConversationScreen, SidePanel } from "../../shell/conversation-place";
import { type DeviceRecord, UnreadableDeviceError } from "../account/keys/device-record";
import { activateSavedAccount } from "../account/saved-accounts";
import type { ClientEngine } from "../engine/client-engine";
import { errorMessageOr } from "../readable-error";
import { clearEarlierTraces, dismissSplash, isReturning, restartPage, setReturningFlag } from "../splash";
import {
  type AccountDirectory,
  openAccountDirectory,
  readAccountDirectory,
} from "../storage/account-directory";
import type { LocalStore } from "../storage/local-store";
import { checkBrowserCapabilities } from "./capabilities";
import { CrashBoundary } from "./crash-boundary";
import { acquireDeviceTabLock } from "./device-lock";
import { NewBuildBanner, startNewBuildWatch } from "./new-build";
import type OpenAccount from "./open-account";
import { SignedOut } from "./signed-out";
import {
  OpenElsewhereScreen,
  OpeningScreen,
  SignedOutScreen,
  UnsupportedBrowserScreen,
} from "./status-screens";
import { UnreadableAccount } from "./unreadable-account";

/** The live side of an account and its screens come in one go, once there is an account to open. */
const loadOpenAccount = () => import("./open-account");
/** On their way while the device's records are read. A failure shows when they are due. */
if (isReturning()) {
  loadOpenAccount().catch(() => {});
  for (const piece of [ConversationScreen, SidePanel]) void piece.preload();
}

/** `over` is aborted when the start that led to the phase has been overtaken. */
type AppRootPhase =
  | { name: "loading" }
  | { name: "unsupported"; missing: string[] }
  | { name: "elsewhere" }
  | { name: "signedOut"; database: string; over: AbortSignal }
  | { name: "unreadable" }
  | { name: "ready"; engine: ClientEngine; OpenAccount: typeof OpenAccount; over: AbortSignal }
  | { name: "revoked"; reason: string | null }
  | { name: "error"; message: string };

/** Opens the account that this device has, or finds out why it can't. */
function useAppStart() {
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
        store.close();
        setReturningFlag(false);
        return show(over, { name: "signedOut", database: store.name, over });
      }
      const { engine, OpenAccount } = await createEngine(device, store, over);
      await engine.open();
      over.throwIfAborted();
      show(over, { name: "ready", engine, OpenAccount, over });
      await engine.start();
    } catch (error) {
      if (!(error instanceof UnreadableDeviceError)) {
        return show(over, { name: "error", message: errorMessageOr(error, "Vantro couldn't start.") });
      }
      setDirectory(await readAccountDirectory());
      show(over, { name: "unreadable" });
    }
  };

  const startOnce = useEffectEvent(() => void startApp(false));
  useEffect(() => {
    clearEarlierTraces();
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

  return { phase, show, startApp, directory, setDirectory };
}

export function AppRoot() {
  const { phase, show, startApp, directory, setDirectory } = useAppStart();

  const openSavedAccount = async (database: string) => {
    try {
      await activateSavedAccount(database);
    } catch (error) {
      // The account may just have been found missing, and then the list is another one.
      setDirectory(await readAccountDirectory());
      throw error;
    }
    // Not waited for: a sign-in that found its account here still has to end its own session.
    void restartPage();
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
      case "signedOut":
        return (
          <SignedOut
            database={shown.database}
            directory={directory}
            onDirectory={setDirectory}
            onUseSavedAccount={openSavedAccount}
            onOpen={async (device, grant, store, server) => {
              const { engine, OpenAccount } = await createEngine(device, store, shown.over);
              // Screens that are drawn before the service has told what it offers change under whoever writes in them.
              engine.state.update((state) => ({ ...state, server }));
              // Before anything shows: a session that can't be stored still finds the person at the sign-in.
              await engine.start(grant);
              show(shown.over, { name: "ready", engine, OpenAccount, over: shown.over });
            }}
          />
        );
      case "ready":
        return (
          <shown.OpenAccount
            engine={shown.engine}
            accounts={directory?.accounts ?? []}
            onUseSavedAccount={openSavedAccount}
            onRevoked={(reason) => show(shown.over, { name: "revoked", reason })}
          />
        );
      case "unreadable":
        return (
          <UnreadableAccount
            others={directory?.accounts.filter(({ database }) => database !== directory.active) ?? []}
            onUseSavedAccount={openSavedAccount}
            onTryAgain={() => void startApp(false)}
          />
        );
      case "revoked":
        return <SignedOutScreen reason={shown.reason} onLinkAgain={() => void startApp(false)} />;
      case "error":
        return <SignedOutScreen message={shown.message} onLinkAgain={() => void startApp(false)} />;
    }
  }
}

/** The engine, which runs until the start that it belongs to is over, and what draws it. */
async function createEngine(
  device: DeviceRecord,
  store: LocalStore,
  over: AbortSignal,
): Promise<{ engine: ClientEngine; OpenAccount: typeof OpenAccount }> {
  const { default: drawn, createClientEngine } = await loadOpenAccount();
  over.throwIfAborted();
  const engine = createClientEngine(device, store);
  over.addEventListener("abort", () => engine.stop());
  return { engine, OpenAccount: drawn };
}
