/**
 * What the pages may use. The host's handlers decide; Chromium is told their answers and asks nobody itself. What the
 * check handler allows is granted to the page's origin, and all else is refused to everyone, in every frame. Only for
 * microphone, camera and screen is there also the question of the request handlers: no other call waits for an answer.
 */
import type { WebContents as ElectronWebContents } from "electron";
import { ORIGIN } from "../../contract/deployment";
import { browser } from "./browser";
import { BrowserWindow } from "./browser-window";
import type { Protocol } from "./cdp";
import { askForScreen } from "./desktop-capturer";
import { answerWishes, type MediaType } from "./device-wishes";
import type { Page } from "./page";
import type { PermissionHandlers } from "./session";
import type { WebContents } from "./web-contents";

type CheckHandler = NonNullable<PermissionHandlers["check"]>;

interface Permission {
  /** As Electron calls it. */
  name: string;
  mediaType?: MediaType;
  chromium: Protocol.Browser.PermissionDescriptor;
}

const SAME_NAME = [
  "accelerometer",
  "background-fetch",
  "background-sync",
  "captured-surface-control",
  "clipboard-read",
  "display-capture",
  "geolocation",
  "idle-detection",
  "local-fonts",
  "local-network",
  "local-network-access",
  "loopback-network",
  "midi",
  "nfc",
  "notifications",
  "payment-handler",
  "periodic-background-sync",
  "persistent-storage",
  "screen-wake-lock",
  "speaker-selection",
  "storage-access",
  "top-level-storage-access",
  "window-management",
];

const DEVICES: Record<MediaType, Permission> = {
  audio: { name: "media", mediaType: "audio", chromium: { name: "microphone" } },
  video: { name: "media", mediaType: "video", chromium: { name: "camera" } },
};

const PERMISSIONS: Permission[] = [
  ...SAME_NAME.map((name) => ({ name, chromium: { name } })),
  ...Object.values(DEVICES),
  { name: "clipboard-sanitized-write", chromium: { name: "clipboard-write" } },
  { name: "keyboardLock", chromium: { name: "keyboard-lock" } },
  { name: "midiSysex", chromium: { name: "midi", sysex: true } },
  { name: "pointerLock", chromium: { name: "pointer-lock" } },
];

const FULL_SCREEN = { name: "fullscreen" };
const TO_HOST = "reportFullScreen";

let refusedToAll: Promise<unknown> | null = null;
/** What the app's origin may use now. */
const granted = new Set<Permission>();

/** Before the page's first document. */
export async function watchPermissions(
  page: Page,
  contents: WebContents,
  handlers: PermissionHandlers,
): Promise<void> {
  refusedToAll ??= Promise.all(PERMISSIONS.map((permission) => decide(permission, "denied")));
  // The answers change with the document that is shown, and with what the pages have the host do.
  page.session.on("Page.frameNavigated", () => refresh(handlers));
  page.session.on("Runtime.bindingCalled", () => setImmediate(refresh, handlers));
  await Promise.all([
    refusedToAll,
    answerWishes(page, {
      devices: (types) => giveDevices(contents, types, handlers),
      screen: (wish) => askForScreen(page, contents, wish, handlers.displayMedia),
    }),
    page.expose(TO_HOST, (from) => {
      if (!isAllowed(contents, FULL_SCREEN, handlers, from === "document")) void leaveFullScreen(page);
    }),
    page.addScript(`(${reportFullScreen})(${TO_HOST})`),
  ]);
}

/** Chromium's permissions belong to the origin, so what one of its windows may use the others have, too. */
function refresh(handlers: PermissionHandlers): void {
  const pages = BrowserWindow.getAllWindows().map((window) => window.webContents);
  for (const permission of PERMISSIONS) {
    const allowed = pages.some((contents) => isAllowed(contents, permission, handlers, true));
    if (allowed) void grant(permission);
    // Taking a device back would end the calls that use it; the next wish for it is put to the host in any case.
    else if (!permission.mediaType && granted.delete(permission)) void decide(permission, "denied", ORIGIN);
  }
}

async function grant(permission: Permission): Promise<void> {
  if (granted.has(permission)) return;
  granted.add(permission);
  await decide(permission, "granted", ORIGIN);
}

async function decide(
  { chromium }: Permission,
  setting: Protocol.Browser.PermissionSetting,
  origin?: string,
): Promise<void> {
  // A Chromium that doesn't know a permission has nothing to give away.
  await browser()
    .session.send("Browser.setPermission", { permission: chromium, setting, origin })
    .catch(() => {});
}

function isAllowed(
  contents: WebContents,
  { name, mediaType }: Pick<Permission, "name" | "mediaType">,
  { check }: PermissionHandlers,
  isMainFrame: boolean,
): boolean {
  const details = { isMainFrame, mediaType, requestingUrl: contents.getURL(), securityOrigin: `${ORIGIN}/` };
  return check?.(asElectron(contents), name as Parameters<CheckHandler>[1], `${ORIGIN}/`, details) ?? false;
}

async function giveDevices(
  contents: WebContents,
  mediaTypes: MediaType[],
  { request }: PermissionHandlers,
): Promise<boolean> {
  const details = {
    isMainFrame: true,
    mediaTypes,
    requestingUrl: contents.getURL(),
    securityOrigin: `${ORIGIN}/`,
  };
  const allowed = await new Promise<boolean>((answer) => {
    if (request) request(asElectron(contents), "media", answer, details);
    else answer(false);
  });
  if (allowed) await Promise.all(mediaTypes.map((type) => grant(DEVICES[type])));
  return allowed;
}

function asElectron(contents: WebContents): ElectronWebContents {
  return contents as unknown as ElectronWebContents;
}

/** Chromium has no permission for full screen, so a page that may not have it leaves it at once. */
async function leaveFullScreen(page: Page): Promise<void> {
  await page.call(() => document.exitFullscreen(), []).catch(() => {}); // it has left by itself
}

/** Runs in the bridge's world. */
function reportFullScreen(toHost: (from: string) => void): void {
  document.addEventListener("fullscreenchange", () => {
    const element = document.fullscreenElement;
    if (window === top && element) toHost(element instanceof HTMLIFrameElement ? "frame" : "document");
  });
}
