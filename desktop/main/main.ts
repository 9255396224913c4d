/** Starts the host: what must be known before the platform runs, then every module in the order that they need. */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { app, autoUpdater, dialog, powerMonitor, session } from "electron";
import { PUSHES } from "../shared/channels";
import { openLinks, receiveLinks, registerScheme } from "./browser/app-scheme";
import { probeBrowserHandoff } from "./browser/browser-handoff";
import { emptyBrowserSignIns } from "./browser/browser-sign-in";
import { SocialFlowStore } from "./browser/social-flow";
import { type Configuration, readConfiguration } from "./configuration";
import { watchDownloads } from "./downloads";
import { show } from "./foreground";
import { busy, type Host, PARTITION, push } from "./host";
import { installIpc } from "./ipc";
import { menu } from "./menu";
import { permissions } from "./permission-handlers";
import { PermissionStore } from "./permissions";
import { PreferenceStore } from "./preferences";
import { installProtocol } from "./protocol";
import { installQuitRules, quitWith } from "./quit";
import { openText, sealText, secureStorage } from "./session-seal";
import { emitState } from "./state";
import { createUpdates } from "./updates/updater";
import { makeWindow } from "./window";

const appFolder = app.getAppPath();
const configuration = readConfiguration(appFolder, app.isPackaged, process.env);
app.setName("Vantro"); // the user-data folder is named after it
if (configuration.testUserData) {
  mkdirSync(configuration.testUserData, { recursive: true }); // Electron takes only a folder that exists
  app.setPath("userData", configuration.testUserData);
}
const host = makeHost(configuration);
applyStartPreferences(host);

if (app.requestSingleInstanceLock()) run(host);
else app.quit(); // the first instance gets this one's arguments

function makeHost({ build, network, testUserData, testApi }: Configuration): Host {
  const userData = app.getPath("userData");
  return {
    build,
    network,
    isolatedTest: testUserData !== null,
    testApi,
    appFolder,
    userData,
    preload: join(import.meta.dirname, "preload.cjs"),
    preferences: new PreferenceStore(join(userData, "desktop-preferences.json")),
    permissions: new PermissionStore(join(userData, "device-permissions.json")),
    main: null,
    tray: null,
    picker: null,
    quitting: false,
    lastStep: null,
    rendererBusy: true,
    rendererReported: false,
    rendererGone: false,
    downloads: 0,
    capturePending: false,
    captureChoice: null,
    cacheBytes: 0,
    browserHandoff: false,
    protocolRegistered: false,
    pendingNavigation: [],
    socialFlows: null,
    browserSignIns: emptyBrowserSignIns(),
    updates: null,
  };
}

function applyStartPreferences({ preferences }: Host): void {
  const { hardwareAcceleration, cacheMB } = preferences.value;
  if (!hardwareAcceleration) app.disableHardwareAcceleration();
  app.commandLine.appendSwitch("disk-cache-size", String(cacheMB * 1024 * 1024));
}

function run(host: Host): void {
  const started = app
    .whenReady()
    .then(() => startAfterReady(host))
    .catch((error) => giveUp(host, error));
  receiveLinks(host, started);
  installQuitRules(host);
}

async function startAfterReady(host: Host): Promise<void> {
  app.setAppUserModelId("app.vantro.desktop");
  app.dock?.setIcon(join(appFolder, "desktop/resources/icon.png"));
  host.socialFlows = new SocialFlowStore(
    join(host.userData, "pending-browser-login.sealed"),
    sealText,
    openText,
  );

  const partition = session.fromPartition(PARTITION);
  await installProtocol(partition, join(appFolder, "dist/renderer"), host.network);
  installIpc(host, partition);
  permissions(host, partition);
  watchDownloads(host, partition);
  const open = () => {
    if (host.main) show(host);
    else if (!host.quitting) makeWindow(host, partition);
  };
  host.updates = await createUpdates({
    build: host.build,
    network: host.network,
    userData: host.userData,
    preferences: () => host.preferences.value,
    busy: () => busy(host),
    publish: () => emitState(host),
    quit: (last) => quitWith(host, last),
    open,
  });
  autoUpdater.on("before-quit-for-update", () => {
    host.quitting = true;
  });

  makeWindow(host, partition);
  menu(host);
  registerScheme(host);
  void probeBrowserHandoff(host, partition);
  powerMonitor.on("resume", () => push(host, PUSHES.navigate, "__resume"));
  app.on("activate", open);
  app.on("second-instance", open);
  // One of them may complete a sign-in that is kept there.
  await secureStorage();
  emitState(host);
  openLinks(host, process.argv);
}

function giveUp(host: Host, error: unknown): void {
  console.error("Vantro could not start:", error);
  dialog.showErrorBox(
    "Vantro could not start",
    "The local application bundle could not be opened. Reinstall Vantro or contact support.",
  );
  host.quitting = true;
  process.exitCode = 1;
  app.quit();
}
