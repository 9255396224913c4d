/**
 * In a browser the page may run for days while the service deploys newer ones. It notices, says so, and reloads by
 * itself when that disturbs nobody. Inside the desktop app none of this runs: the whole package updates at once.
 */
import { RotateCw } from "lucide-react";
import { useSyncExternalStore } from "react";
import { useText } from "../../i18n/text";
import { isAppBusy } from "../busy";
import { isPageHeld } from "../navigation/page-hold";
import { Listeners } from "../state/listeners";
import "./update-notice.css";

declare global {
  interface Window {
    /** Published by the web deployment's page document. */
    vantroPage?: { buildId?: unknown };
  }
}

const CHECK_EVERY = 300_000;
const BETWEEN_CHECKS = 30_000;
const BETWEEN_STALE_RELOADS = 60_000;
const STALE_RELOAD_KEY = "vantro.staleReloadAt";
const SHELL_CACHE = "vantro-shell-v1";
/** Headers that described the answer as it travelled, not the text that is kept. */
const TRANSPORT_HEADERS = ["content-encoding", "content-length", "transfer-encoding"];

let newBuildReady = false;
const listeners = new Listeners();

function buildIdFromHtml(html: string): string | null {
  return usableBuildId(/"buildId"\s*:\s*"([^"]{1,100})"/.exec(html)?.[1]);
}

function usableBuildId(id: unknown): string | null {
  const isUsable = typeof id === "string" && id.length >= 1 && id.length <= 100 && id !== "development";
  return isUsable ? id : null;
}

export function startNewBuildWatch(): () => void {
  const ownBuild = usableBuildId(window.vantroPage?.buildId);
  if (window.vantroDesktop || !ownBuild) return () => {};
  const stopping = new AbortController();
  let lastCheck = Number.NEGATIVE_INFINITY;

  const check = async () => {
    if (!newBuildReady && Date.now() - lastCheck >= BETWEEN_CHECKS) {
      lastCheck = Date.now();
      // A failed check is made up for by the next one.
      if (await findNewBuild(ownBuild, stopping.signal).catch(() => false)) announceNewBuild();
    }
    reloadIfIdle();
  };
  const followVisibility = () => (document.hidden ? reloadIfIdle() : void check());
  const timer = setInterval(check, CHECK_EVERY);
  const { signal } = stopping;
  document.addEventListener("visibilitychange", followVisibility, { signal });
  window.addEventListener("online", followVisibility, { signal });
  window.addEventListener(
    "unhandledrejection",
    ({ reason }) => isChunkLoadError(reason) && reloadAfterChunkError(),
    { signal },
  );
  return () => {
    stopping.abort();
    clearInterval(timer);
  };
}

async function findNewBuild(ownBuild: string, signal: AbortSignal): Promise<boolean> {
  const answer = await fetch("/", { cache: "no-store", credentials: "same-origin", signal });
  if (!answer.ok) return false;
  const html = await answer.text();
  const build = buildIdFromHtml(html);
  if (!build || build === ownBuild) return false;
  // Without the cache only the next start takes longer.
  await cacheShell(html, answer.headers).catch(() => {});
  return !signal.aborted;
}

/** Kept for the service worker, which serves it to the next start. */
async function cacheShell(html: string, received: Headers): Promise<void> {
  const headers = new Headers(received);
  for (const name of TRANSPORT_HEADERS) headers.delete(name);
  const cache = await globalThis.caches?.open(SHELL_CACHE);
  await cache?.put("/", new Response(html, { headers }));
}

function announceNewBuild(): void {
  newBuildReady = true;
  listeners.tell();
}

function reloadIfIdle(): void {
  if (newBuildReady && document.hidden && !isAppBusy() && !isPageHeld()) reloadPage();
}

function isChunkLoadError(reason: unknown): boolean {
  if (!(reason instanceof Error)) return false;
  return (
    reason.name === "ChunkLoadError" ||
    /loading (css )?chunk .* failed|dynamically imported module/i.test(reason.message)
  );
}

/** A piece of code that the server no longer has: the page is stale. Once a minute is enough to find out. */
function reloadAfterChunkError(): void {
  try {
    if (Date.now() - Number(sessionStorage.getItem(STALE_RELOAD_KEY)) < BETWEEN_STALE_RELOADS) return;
    sessionStorage.setItem(STALE_RELOAD_KEY, String(Date.now()));
  } catch {
    return; // Without a memory of it the page could reload for ever.
  }
  reloadPage();
}

function reloadPage(): void {
  window.location.reload();
}

function useNewBuildReady(): boolean {
  return useSyncExternalStore(listeners.subscribe, () => newBuildReady);
}

export function NewBuildBanner() {
  const text = useText();
  if (!useNewBuildReady()) return null;
  return (
    <div className="update-notice" role="status">
      {text("update_ready")}
      <button type="button" className="button small" onClick={reloadPage}>
        <RotateCw size={14} aria-hidden />
        {text("update_reload")}
      </button>
    </div>
  );
}
