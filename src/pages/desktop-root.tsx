/** The page's entry in the desktop app: prepares the page, keeps in touch with the host and shows the app. */
import { lazy, Suspense, useEffect, useEffectEvent, useState } from "react";
import type { DesktopState, VantroDesktop } from "../../desktop/shared/bridge";
import { initRuntimeConfig } from "../application/api/config";
import { AppRoot } from "../application/app-root";
import { reportBusy } from "../application/busy";
import { capturePendingLinks } from "../application/pending-links";
import { applyAppearance, getPreferences } from "../application/prefs";
import { announceRoute, installLinkInterception, navigatePath } from "../application/routes";
import { trackVisualViewport } from "../application/ui/viewport";
import { ensureCurveSupport } from "../crypto/curve-fallback";
import { resolveUiLanguage, setSystemLanguages } from "../i18n/language";
import { loadLanguage, useText } from "../i18n/text";
import "./desktop-root.css";

const DesktopSettingsDialog = lazy(() => import("./desktop-settings"));

export function DesktopRoot() {
  const text = useText();
  const [hostState, setHostState] = useState<DesktopState | null>(null);
  const [ready, setReady] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  const [settingsOpen, setSettingsOpen] = useState(false);

  const takeHostState = useEffectEvent((state: DesktopState) => {
    setSystemLanguages(state.systemLanguages);
    applyAppearance(getPreferences());
    document.documentElement.dataset.performance = state.profile.mode;
    setHostState(state);
  });
  const openSettings = useEffectEvent(() => setSettingsOpen(true));
  const refuseBrowser = useEffectEvent(() =>
    setFailure(text("desktop_open_vantro_through_the_installed_desktop_application")),
  );
  const fail = useEffectEvent((error: unknown) => {
    const message = error instanceof Error ? error.message : "";
    setFailure(message || text("desktop_vantro_could_not_start"));
    // Nothing runs here that a quit could interrupt.
    reportBusy();
  });
  const becomeReady = useEffectEvent(() => {
    setReady(true);
    reportBusy();
  });

  useEffect(() => {
    const desktop = window.vantroDesktop;
    if (!desktop) {
      refuseBrowser();
      return;
    }
    applyAppearance(getPreferences());
    const stopTracking = trackVisualViewport(window);
    capturePendingLinks();
    const stopLinks = installLinkInterception();
    const stops = [
      stopTracking,
      stopLinks,
      desktop.onState((state) => takeHostState(state)),
      desktop.onSettings(() => openSettings()),
      desktop.onNavigate(followHost),
      onSettingsShortcut(() => openSettings()),
    ];
    prepare(desktop, (state) => takeHostState(state)).then(
      () => becomeReady(),
      (error: unknown) => fail(error),
    );
    return () => {
      for (const stop of stops) stop();
    };
  }, []);

  return (
    <>
      {hostState?.isolatedTest && (
        <div className="desktop-qa-banner" role="status">
          Vantro — {text("desktop_local_test")}
        </div>
      )}
      {failure !== null ? <LaunchFailure message={failure} /> : ready ? <AppRoot /> : <Launching />}
      <button
        type="button"
        className="desktop-settings-launch"
        title={text("desktop_desktop_settings_ctrl")}
        aria-label={text("desktop_desktop_settings")}
        onClick={() => setSettingsOpen(true)}
      >
        ⚙
      </button>
      {hostState?.update.status === "downloaded" && !settingsOpen && (
        <button type="button" className="button desktop-update-toast" onClick={() => setSettingsOpen(true)}>
          {text("desktop_vantro_update_ready")}
        </button>
      )}
      {settingsOpen && hostState && (
        <Suspense>
          <DesktopSettingsDialog
            state={hostState}
            onState={setHostState}
            onClose={() => setSettingsOpen(false)}
          />
        </Suspense>
      )}
    </>
  );
}

async function prepare(desktop: VantroDesktop, onState: (state: DesktopState) => void): Promise<void> {
  const firstState = desktop.state().then(async (state) => {
    onState(state);
    // Without its table the language shows in English, which is no reason to stay closed.
    await loadLanguage(resolveUiLanguage(getPreferences().language)).catch(() => {});
  });
  await Promise.all([initRuntimeConfig(), ensureCurveSupport(), firstState]);
}

/** The host asks for a page, or tells that the computer woke up, which brings the network back. */
function followHost(target: string): void {
  if (target === "__resume") window.dispatchEvent(new Event("online"));
  if (!target.startsWith("/")) return;
  navigatePath(target);
  capturePendingLinks();
  announceRoute();
  window.dispatchEvent(new Event("vantro:desktop-pending-link"));
}

function onSettingsShortcut(open: () => void): () => void {
  const listener = (event: KeyboardEvent) => {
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

function LaunchFailure({ message }: { message: string }) {
  const text = useText();
  return (
    <main className="desktop-launch">
      <h1>{text("desktop_vantro_could_not_start_2")}</h1>
      <p>{message}</p>
      <button type="button" className="button large" onClick={() => window.location.reload()}>
        {text("desktop_try_again")}
      </button>
    </main>
  );
}
