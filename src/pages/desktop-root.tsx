/** The page's entry in the desktop app: prepares the page, keeps in touch with the host and shows the app. */
import { useEffect, useEffectEvent, useState } from "react";
import { ensureCurveSupport } from "../../contract/crypto/curve-fallback";
import type { DesktopState, VantroDesktop } from "../../desktop/shared/bridge";
import { initRuntimeConfig } from "../application/api/config";
import { reportBusy } from "../application/busy";
import { type DesktopSettingsPart, onDesktopSettings } from "../application/navigation/desktop-settings";
import { afterAsking } from "../application/navigation/leaving";
import { capturePendingLinks } from "../application/navigation/pending-links";
import { announceRoute, installLinkInterception, navigatePath } from "../application/navigation/routes";
import { openNotice } from "../application/notifications/clicked-notice";
import { setPerformanceMode } from "../application/preferences/performance";
import { applyAppearance, getPreferences } from "../application/preferences/prefs";
import { listenForInstallPrompt } from "../application/start/install-prompt";
import { lazyDialog } from "../application/ui/dialogs/lazy-dialog";
import { lazyPiece } from "../application/ui/lazy-piece";
import { trackVisualViewport } from "../application/ui/viewport";
import { resolveUiLanguage, setSystemLanguages } from "../i18n/language";
import { loadLanguage, useText } from "../i18n/text";
import "./desktop-root.css";

/**
 * The module has a named export, so it is wrapped into an object with `default`. Launching is
 * drawn here and also by DesktopRoot until `ready`, so the view stays the same if the code arrives
 * later than the host's answers. The empty message makes LaunchFailure fall back to its general
 * text.
 */
const AppRoot = lazyPiece(
  async () => ({ default: (await import("../application/start/app-root")).AppRoot }),
  { loading: <Launching />, failed: () => <LaunchFailure message="" /> },
);
/** On its way from the first moment, while the launch view is already drawn. */
void AppRoot.preload();
const DesktopSettingsDialog = lazyDialog(() => import("./desktop-settings"));

export function DesktopRoot() {
  const text = useText();
  /** Where the settings are open. */
  const [settingsPart, setSettingsPart] = useState<DesktopSettingsPart | null>(null);
  // Refers to setHostState, which is declared further down. That works because this runs from
  // clicks and events, after the render has ended. If the host refuses, the last known state stays
  // on show.
  const openSettings = (part: DesktopSettingsPart = "top") => {
    setSettingsPart(part);
    // The cache is measured only when somebody asks, and has grown since the start.
    window.vantroDesktop?.state().then(setHostState, () => {});
  };
  const { hostState, setHostState, ready, failure } = useHost(openSettings);
  // Null means no problem, while "" is a failure that came without words. The view below must
  // therefore compare with null: a plain truth test would take "" for a good start and leave
  // Launching up forever.
  const problem = window.vantroDesktop
    ? failure
    : text("desktop_open_vantro_through_the_installed_desktop_application");

  // The dialog needs both a part and a host state. Settings asked for before the host's first
  // answer therefore open by themselves once that answer arrives.
  return (
    <>
      {hostState?.isolatedTest && (
        <div className="desktop-qa-banner" role="status">
          Vantro — {text("desktop_local_test")}
        </div>
      )}
      {problem !== null && <LaunchFailure message={problem} />}
      {problem === null && (ready ? <AppRoot /> : <Launching />)}
      <button
        type="button"
        className="desktop-settings-launch"
        title={text("desktop_desktop_settings_ctrl")}
        aria-label={text("desktop_desktop_settings")}
        onClick={() => openSettings()}
      >
        ⚙
      </button>
      {hostState?.update.status === "downloaded" && !settingsPart && (
        <button type="button" className="button desktop-update-toast" onClick={() => openSettings()}>
          {text("desktop_vantro_update_ready")}
        </button>
      )}
      {settingsPart && hostState && (
        <DesktopSettingsDialog
          part={settingsPart}
          state={hostState}
          onState={setHostState}
          onClose={() => setSettingsPart(null)}
        />
      )}
    </>
  );
}

/** Starts the page once, and stays in touch with the host for as long as the page lives. */
function useHost(onSettings: (part?: DesktopSettingsPart) => void) {
  const [hostState, setHostState] = useState<DesktopState | null>(null);
  // Turns true only when everything in prepare has succeeded, and nothing sets it back.
  const [ready, setReady] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  // The effect below runs with an empty dependency list. Through this event it still calls the
  // openSettings of the latest render, without setting its listeners up again.
  const openSettings = useEffectEvent(onSettings);

  // Without a host it stops early and `ready` stays false, which does no harm because DesktopRoot
  // then shows its own message instead of the launch view.
  useEffect(() => {
    listenForInstallPrompt();
    const desktop = window.vantroDesktop;
    if (!desktop) return;
    // Takes every state that prepare or the host's own reports bring. The system languages go in
    // first, since the language is resolved right after the first call, in prepare.
    const takeState = (state: DesktopState) => {
      setSystemLanguages(state.systemLanguages);
      applyAppearance(getPreferences());
      setPerformanceMode(state.profile.mode);
      setHostState(state);
    };
    // Applied before the host has answered, so the launch view has the user's look already;
    // takeState applies it again with each state.
    applyAppearance(getPreferences());
    const stopTracking = trackVisualViewport(window);
    capturePendingLinks();
    // The listeners are in place before prepare asks for the first state, so a change or request
    // that comes during the launch isn't missed. Each entry is the function that undoes its own
    // registration, and the cleanup calls them all.
    const stops = [
      stopTracking,
      installLinkInterception(),
      desktop.onState(takeState),
      desktop.onSettings(() => openSettings()),
      desktop.onNavigate(followHost),
      onSettingsShortcut(() => openSettings()),
      onDesktopSettings((part) => openSettings(part)),
    ];
    prepare(desktop, takeState)
      .then(
        () => setReady(true),
        (error: unknown) => setFailure(error instanceof Error ? error.message : ""),
      )
      // Also after a failure: nothing runs then that a quit could interrupt.
      .finally(reportBusy);
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  return { hostState, setHostState, ready, failure };
}

/**
 * Runs three things side by side and fails as soon as one of them fails. A refused
 * `desktop.state()` counts as a failure too; only the language table may be missing.
 */
async function prepare(desktop: VantroDesktop, onState: (state: DesktopState) => void): Promise<void> {
  const firstState = desktop.state().then(async (state) => {
    // Must come before the language is resolved: it hands over the system languages.
    onState(state);
    // Without its table the language shows in English, which is no reason to stay closed.
    await loadLanguage(resolveUiLanguage(getPreferences().language)).catch(() => {});
  });
  await Promise.all([initRuntimeConfig(), ensureCurveSupport(), firstState]);
}

/** The host asks for a page, or tells that the computer woke up, which brings the network back. */
function followHost(target: string): void {
  // "__resume" doesn't begin with a slash, so the next line ends the call after the event is sent.
  if (target === "__resume") window.dispatchEvent(new Event("online"));
  if (!target.startsWith("/")) return;
  // With "/chat?account=a1" the path is "/chat" and the database "a1", so openNotice gets both
  // apart. Without `account` the whole target, query included, goes to openTarget, once
  // afterAsking lets it through.
  const { pathname, searchParams } = new URL(target, window.location.origin);
  const database = searchParams.get("account");
  if (database === null) afterAsking(() => openTarget(target))();
  else openNotice({ href: pathname, database });
}

/**
 * The calls after navigatePath are not given the path, so the navigation has to come first. The
 * event at the end tells listeners that a link may be waiting.
 */
function openTarget(path: string): void {
  navigatePath(path);
  capturePendingLinks();
  announceRoute();
  window.dispatchEvent(new Event("vantro:desktop-pending-link"));
}

function onSettingsShortcut(open: () => void): () => void {
  const listener = (event: KeyboardEvent) => {
    // A plain comma passes through to whatever is being typed; only Ctrl or the meta key (Command
    // on a Mac) makes it the shortcut.
    if (event.key !== "," || !(event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    open();
  };
  window.addEventListener("keydown", listener);
  return () => window.removeEventListener("keydown", listener);
}

function Launching() {
  const text = useText();
  return (
    <div className="desktop-launch" role="status">
      <img src="/pipkin-96.webp" width={64} height={64} alt="" />
      <p>{text("desktop_opening_vantro")}</p>
    </div>
  );
}

/**
 * An empty message gives the general text. Trying again reloads the whole page, because the effect
 * in useHost starts the page only once per mount.
 */
function LaunchFailure({ message }: { message: string }) {
  const text = useText();
  return (
    <main className="desktop-launch">
      <h1>{text("desktop_vantro_could_not_start_2")}</h1>
      <p>{message || text("desktop_vantro_could_not_start")}</p>
      <button type="button" className="button large" onClick={() => window.location.reload()}>
        {text("desktop_try_again")}
      </button>
    </main>
  );
}
