/**
 * Gives the page its one object of the host. Nothing is checked here: the host checks every request.
 */
import { contextBridge, ipcRenderer } from "electron";
import type { VantroDesktop } from "../shared/bridge";
import { PUSHES, type PushChannel, REQUESTS, type RequestChannel } from "../shared/channels";

/**
 * Beyond this the oldest target is dropped, so the queue can't grow while no page listens.
 */
const EARLY_LIMIT = 10;

/**
 * Passes at most one argument on, and rejects with the host's message when the host refuses.
 */
async function request(channel: RequestChannel, argument?: unknown) {
  try {
    return await ipcRenderer.invoke(channel, argument);
  } catch (error) {
    // Electron puts the channel's name in front of the host's words, which the user gets to read.
    const prefix = `Error invoking remote method '${channel}': Error: `;
    // Only a plain `Error` matches: "…: Error: Invalid operation state" becomes "Invalid operation
    // state". A `TypeError` has another prefix and goes on unchanged.
    if (error instanceof Error && error.message.startsWith(prefix)) {
      throw new Error(error.message.slice(prefix.length));
    }
    throw error;
  }
}

/**
 * The page's callback gets the value without Electron's event. The returned function needs this
 * very `listener`, as `off` finds it by identity.
 */
function listen<Value>(channel: PushChannel, callback: (value: Value) => void) {
  const listener = (_event: unknown, value: Value) => callback(value);
  ipcRenderer.on(channel, listener);
  return () => {
    ipcRenderer.off(channel, listener);
  };
}

const navigationListeners = new Set<(target: string) => void>();
/** What the host asked for before the page listened, for example the link that started the app. */
const earlyTargets: string[] = [];

// Registered as soon as the preload runs, ahead of any `onNavigate`, so that early targets are
// caught.
listen<string>(PUSHES.navigate, (target) => {
  if (navigationListeners.size === 0) {
    earlyTargets.push(target);
    if (earlyTargets.length > EARLY_LIMIT) earlyTargets.shift();
  }
  for (const listener of navigationListeners) listener(target);
});

const bridge: VantroDesktop = {
  state: () => request(REQUESTS.state),
  preferences: (patch) => request(REQUESTS.preferences, patch),
  clearTemporaryCache: () => request(REQUESTS.clearCache),
  openExternal: (url) => request(REQUESTS.external, url),
  update: (action) => request(REQUESTS.update, action),
  setBusy: (busy) => request(REQUESTS.busy, busy),
  sealSession: (tokens) => request(REQUESTS.seal, tokens),
  openSession: (sealed) => request(REQUESTS.unseal, sealed),
  notify: (notice) => request(REQUESTS.notify, notice),
  socialAuthorize: (flow) => request(REQUESTS.social, flow),
  cancelSocial: (id) => request(REQUESTS.cancelSocial, id),
  resumeSocial: () => request(REQUESTS.resumeSocial),
  finishSocial: (id) => request(REQUESTS.finishSocial, id),
  onSocialReturn: (callback) => listen(PUSHES.socialReturn, () => callback()),
  discordAuthorize: (url) => request(REQUESTS.discord, url),
  cancelDiscord: () => request(REQUESTS.cancelDiscord),
  resetPermissions: () => request(REQUESTS.resetPermissions),
  captureSources: () => request(REQUESTS.captureSources),
  chooseCapture: (id) => request(REQUESTS.captureChoose, id),
  onState: (callback) => listen(PUSHES.stateChanged, callback),
  onNavigate: (callback) => {
    // A fresh function for each call keeps two subscriptions of the same callback apart in the
    // set; stopping one leaves the other.
    const listener = (target: string) => callback(target);
    navigationListeners.add(listener);
    // `splice(0)` empties the queue before the first callback runs, so each early target is
    // delivered once, oldest first, to the first subscriber.
    for (const target of earlyTargets.splice(0)) callback(target);
    return () => {
      navigationListeners.delete(listener);
    };
  },
  onSettings: (callback) => listen(PUSHES.settings, () => callback()),
};

// The page reaches only these functions, never `ipcRenderer` itself.
contextBridge.exposeInMainWorld("vantroDesktop", bridge);
