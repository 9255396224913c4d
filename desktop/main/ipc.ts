/**
 * Answers the page's requests. Every channel has one window whose page may use it, and each request is checked for
 * its sender before its handler runs.
 */
import { type IpcMainInvokeEvent, ipcMain, type Session } from "electron";
import { ORIGIN } from "../../contract/deployment";
import { REQUESTS, type RequestChannel } from "../shared/channels";
import { isLocalPage } from "../shared/policy";
import {
  cancelDiscord,
  cancelSocial,
  discordAuthorize,
  finishSocial,
  resumeSocial,
  socialAuthorize,
} from "./browser/browser-sign-in";
import { external } from "./browser/links";
import { captureSources, chooseCapture } from "./capture";
import { busy, type Host } from "./host";
import { handleNotifyRequest } from "./notices";
import { handleSealRequest, handleUnsealRequest, secureStorage } from "./session-seal";
import { emitState, handlePreferencesRequest, state } from "./state";

type Role = "main" | "picker";

export function installIpc(host: Host, partition: Session): void {
  handle(host, REQUESTS.state, async () => {
    // The page starts with this answer, also when the cache is damaged and can't be measured.
    host.cacheBytes = await partition.getCacheSize().catch(() => host.cacheBytes);
    return state(host);
  });
  handle(host, REQUESTS.preferences, (patch) => handlePreferencesRequest(host, patch));
  handle(host, REQUESTS.busy, (report) => setBusy(host, report));
  handle(host, REQUESTS.clearCache, () => clearCache(host, partition));
  handle(host, REQUESTS.resetPermissions, () => {
    try {
      host.permissions.reset();
    } finally {
      emitState(host); // the answers are forgotten even when that can't be saved
    }
    return state(host);
  });
  handle(host, REQUESTS.external, (url) => external(host, url));
  handle(host, REQUESTS.update, (action) => host.updates?.action(action));
  handleSealed(host, REQUESTS.seal, handleSealRequest);
  handleSealed(host, REQUESTS.unseal, handleUnsealRequest);
  handle(host, REQUESTS.notify, (notice) => handleNotifyRequest(host, notice));
  handleSealed(host, REQUESTS.social, (flow) => socialAuthorize(host, flow));
  handleSealed(host, REQUESTS.resumeSocial, () => resumeSocial(host));
  handleSealed(host, REQUESTS.finishSocial, (id) => finishSocial(host, id));
  handleSealed(host, REQUESTS.cancelSocial, (id) => cancelSocial(host, id));
  handle(host, REQUESTS.discord, (url) => discordAuthorize(host, url));
  handle(host, REQUESTS.cancelDiscord, () => cancelDiscord(host));
  handle(host, REQUESTS.captureSources, () => captureSources(host), "picker");
  handle(host, REQUESTS.captureChoose, (id) => chooseCapture(host, id), "picker");
}

/** The handler gets the request's first argument, unchecked. */
export function handle(
  host: Host,
  channel: RequestChannel,
  handler: (argument: unknown) => unknown,
  role: Role = "main",
): void {
  ipcMain.handle(channel, (event, argument: unknown) => {
    trusted(host, event, role);
    return handler(argument);
  });
}

/** Waits for the secure storage, and answers nobody who has gone meanwhile. */
function handleSealed(host: Host, channel: RequestChannel, handler: (argument: unknown) => unknown): void {
  ipcMain.handle(channel, async (event, argument: unknown) => {
    trusted(host, event, "main");
    await secureStorage();
    trusted(host, event, "main");
    return handler(argument);
  });
}

export function trusted(host: Host, event: IpcMainInvokeEvent, role: Role): void {
  const page = (role === "main" ? host.main : host.picker)?.webContents;
  const frame = event.senderFrame;
  if (!page || !frame || event.sender !== page || frame !== page.mainFrame) {
    throw new Error("Untrusted IPC sender");
  }
  const expected = role === "main" ? isLocalPage(frame.url) : frame.url === `${ORIGIN}/capture-picker`;
  if (!expected) throw new Error("Untrusted IPC document");
}

function setBusy(host: Host, report: unknown): void {
  if (typeof report !== "boolean") throw new Error("Invalid operation state");
  host.rendererBusy = report;
  host.rendererReported = true;
  // The call has ended for which a screen is being chosen.
  if (!report) host.captureChoice?.end(null);
  emitState(host);
}

async function clearCache(host: Host, partition: Session): Promise<void> {
  if (busy(host)) throw new Error("Finish calls and transfers before clearing temporary media.");
  await partition.clearCache();
  host.cacheBytes = await partition.getCacheSize();
  emitState(host);
}
