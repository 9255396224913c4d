/** What the page knows of the host: one snapshot, pushed after every change. */
import { cpus, totalmem } from "node:os";
import { app, Notification } from "electron";
import type { DesktopPreferences, DesktopState } from "../shared/bridge";
import { PUSHES } from "../shared/channels";
import { busy, type Host, push } from "./host";
import { performanceProfile } from "./preferences";
import { isKeyInFile } from "./session-seal";

/**
 * Builds the snapshot anew on each call. The languages are read only once the app is ready, since
 * Electron has none to give before that. `keyInFile` is left out when it doesn't apply, not set to
 * false, because spreading `false` adds no member.
 */
export function state(host: Host): DesktopState {
  const preferences = host.preferences.value;
  return {
    isolatedTest: host.isolatedTest,
    permissions: { ...host.permissions.value },
    browserHandoff: host.browserHandoff,
    protocolRegistered: host.protocolRegistered,
    systemLanguages: app.isReady() ? app.getPreferredSystemLanguages() : [],
    preferences,
    profile: performanceProfile(totalmem(), cpus().length, preferences),
    build: host.build,
    update: host.updates?.state ?? { status: "disabled" },
    busy: busy(host),
    cacheBytes: host.cacheBytes,
    withoutEffect: withoutEffect(host),
    ...(isKeyInFile() && { keyInFile: true }),
  };
}

/**
 * On a packaged Linux build with a tray and notifications this gives `["startAtLogin"]`: the
 * preference can be stored there, but does nothing.
 */
function withoutEffect(host: Host): (keyof DesktopPreferences)[] {
  const works = {
    closeToTray: host.tray !== null,
    startAtLogin: canStartAtLogin(),
    notifications: Notification.isSupported(),
  };
  return (Object.keys(works) as (keyof typeof works)[]).filter((name) => !works[name]);
}

/** A run from the sources would leave Electron itself there, without the app. */
function canStartAtLogin(): boolean {
  return app.isPackaged && process.platform !== "linux";
}

export function emitState(host: Host): void {
  push(host, PUSHES.stateChanged, state(host));
}

/**
 * The order matters: a refused channel change throws before the patch is stored, and the updater
 * is configured only after it.
 */
export function handlePreferencesRequest(host: Host, patch: unknown): DesktopState {
  const before = host.preferences.value;
  // Asked before anything is stored: a running update belongs to the channel it came from.
  if (changesChannel(patch, before.channel)) host.updates?.assertCanConfigure();
  const after = host.preferences.patch(patch);
  // Compares stored values, not the patch, so a patch that repeats the current setting leaves the
  // system's login entry alone.
  if (after.startAtLogin !== before.startAtLogin && canStartAtLogin()) {
    app.setLoginItemSettings({ openAtLogin: after.startAtLogin, path: process.execPath });
  }
  if (after.channel !== before.channel) host.updates?.configure();
  emitState(host);
  return state(host);
}

/**
 * The patch is still unchecked here. Whatever differs from the current channel counts as a change,
 * even a value that is no channel.
 */
function changesChannel(patch: unknown, channel: string): boolean {
  return typeof patch === "object" && patch !== null && "channel" in patch && patch.channel !== channel;
}
