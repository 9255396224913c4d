/**
 * Keeps the app up to date on Windows: decides when to check, download and install, and installs only a file
 * that was proved to come from the publisher, never while a call or a transfer runs.
 */
import { dirname, join } from "node:path";
import type { NsisUpdater, UpdateDownloadedEvent } from "electron-updater";
import { HOUR_MS } from "../../../contract/time/durations";
import type { BuildInfo, DesktopPreferences, UpdateState } from "../../shared/bridge";
import type { DesktopNetworkConfig } from "../host";
import { type CommandSystem, THIS_SYSTEM, verifyWindowsSignature } from "./signature";
import { feedFolder, type ReleaseTrustOptions, SignedReleaseTrust } from "./signed-release";

interface UpdateOptions {
  build: BuildInfo;
  network: DesktopNetworkConfig;
  userData: string;
  preferences(): DesktopPreferences;
  busy(): boolean;
  /** Called after every change of `Updates.state`. */
  publish(): void;
  /** Quits the app and does this once every window has closed. Neither happens when a page asks to stay. */
  quit(lastStep: () => void): void;
  /** Brings the app back to a user who has left it. */
  open(): void;
}

type Channel = DesktopPreferences["channel"];

/** Answers null for a genuine installer, else the problem. */
type Proof = (file: string) => Promise<string | null>;

/** Where a build's updates come from. */
interface ReleaseSource {
  readonly updater: NsisUpdater;
  readonly installsSilently: boolean;
  /** Points the library at the channel's feed; the answer proves what is downloaded from it. */
  follow(channel: Channel): Proof;
}

const FIRST_CHECK_DELAY = 15_000;
const CHECK_INTERVAL = 6 * HOUR_MS;

const UPDATES_OFF = "Development build: automatic updates are disabled.";
const NOT_PROVED = "The update signature could not be verified.";
const NOT_INSTALLED = "The update could not be safely installed. Try again from Desktop settings.";

/** Loads the update library only for a build that may update itself. */
export async function createUpdates(
  options: UpdateOptions,
  system: CommandSystem = THIS_SYSTEM,
  loadUpdater = async (): Promise<NsisUpdater> => new (await import("electron-updater")).NsisUpdater(),
): Promise<Updates> {
  return new Updates(options, await approvedSource(options, system, loadUpdater));
}

async function approvedSource(
  { build, network, userData }: UpdateOptions,
  system: CommandSystem,
  loadUpdater: () => Promise<NsisUpdater>,
): Promise<ReleaseSource | null> {
  const isPrivate = build.distribution === "private-direct";
  if (system.platform !== "win32" || !(isPrivate || build.distribution === "direct")) return null;
  const { publisherName, updateOrigin } = network;
  if (isPrivate && network.privateUpdatesEnabled === true) {
    const trust = {
      keys: network.updateKeys,
      appId: network.updateAppId ?? "app.vantro.desktop",
      checkpointFile: join(userData, "update-trust.json"),
    };
    return signedReleases(await loadUpdater(), updateOrigin, trust);
  }
  if (network.releaseApproved !== true || !publisherName) return null;
  if (isPrivate) throw new Error("Private updates require pinned release keys");
  return publisherReleases(await loadUpdater(), updateOrigin, publisherName, system);
}

/** Releases that a pinned key signed. */
async function signedReleases(
  updater: NsisUpdater,
  updateOrigin: string,
  options: ReleaseTrustOptions,
): Promise<ReleaseSource> {
  const { SignedReleaseProvider } = await import("./signed-provider");
  // A silent installer asks for no folder and must replace the app that runs, wherever it was put.
  updater.installDirectory = dirname(process.execPath);
  return {
    updater,
    installsSilently: true,
    follow(channel) {
      const trust = new SignedReleaseTrust(options, updateOrigin, channel);
      updater.setFeedURL({ provider: "custom", updateProvider: SignedReleaseProvider, trust });
      return (file) => trust.verifyFile(file);
    },
  };
}

/** Releases whose installer carries the publisher's Windows signature. */
function publisherReleases(
  updater: NsisUpdater,
  updateOrigin: string,
  publisher: string,
  system: CommandSystem,
): ReleaseSource {
  updater.verifyUpdateCodeSignature = (publishers, file) => verifyWindowsSignature(publishers, file, system);
  return {
    updater,
    installsSilently: false,
    follow(channel) {
      const url = feedFolder(updateOrigin, channel);
      updater.setFeedURL({ provider: "generic", url, channel: libraryChannel(channel) });
      return (file) => verifyWindowsSignature([publisher], file, system);
    },
  };
}

function libraryChannel(channel: Channel): string {
  return channel === "stable" ? "latest" : channel;
}

export class Updates {
  #state: UpdateState = { status: "disabled", message: UPDATES_OFF };
  private checking = false;
  private downloading = false;
  private verifying = false;
  private installing = false;
  private prove: Proof = async () => NOT_PROVED;
  /** The downloaded installer, once proved. */
  private verifiedFile: string | null = null;

  /** Without a source this build doesn't update itself. */
  constructor(
    private readonly options: Omit<UpdateOptions, "build" | "network" | "userData">,
    private readonly source: ReleaseSource | null,
  ) {
    if (!source) return;
    this.prepare(source.updater);
    this.configure();
    const checkUnlessManual = () => {
      if (options.preferences().updateMode !== "manual") void this.check(source.updater);
    };
    setTimeout(checkUnlessManual, FIRST_CHECK_DELAY).unref();
    setInterval(checkUnlessManual, CHECK_INTERVAL).unref();
  }

  get state(): UpdateState {
    return this.#state;
  }

  /** What the page and the menu ask for. A failed check or download shows in the state only. */
  async action(name: unknown): Promise<void> {
    if (name !== "check" && name !== "download" && name !== "install") {
      throw new Error("Invalid update action");
    }
    if (!this.source) throw new Error(UPDATES_OFF);
    if (name === "check") await this.check(this.source.updater);
    else if (name === "download") await this.download(this.source.updater);
    else await this.install(this.source);
  }

  /** Answers whether an install has begun, which quits the app itself: the ordinary quit must not go on. */
  installOnSafeExit(): boolean {
    if (this.installing) return true;
    const { preferences, busy } = this.options;
    if (!this.source || this.#state.status !== "downloaded") return false;
    if (preferences().updateMode !== "automatic" || busy()) return false;
    this.install(this.source).catch(() => this.giveUpInstalling());
    return true;
  }

  /** Throws while the feed can't change. */
  assertCanConfigure(): void {
    const active = this.checking || this.downloading || this.verifying || this.installing;
    if (active || this.#state.status === "downloading") {
      throw new Error("Finish the update check, download or verification before changing channels.");
    }
  }

  /** Follows the preferred channel's feed; an update found on another channel is forgotten. */
  configure(): void {
    if (!this.source) return;
    this.assertCanConfigure();
    const { updater } = this.source;
    const { channel } = this.options.preferences();
    updater.allowPrerelease = channel !== "stable";
    updater.channel = libraryChannel(channel);
    updater.allowDowngrade = false; // the library turns it on with every change of its channel
    this.prove = this.source.follow(channel);
    this.verifiedFile = null;
    this.change({ status: "idle" });
  }

  private prepare(updater: NsisUpdater): void {
    updater.autoDownload = false;
    updater.autoInstallOnAppQuit = false;
    updater.disableWebInstaller = true;
    updater.disableDifferentialDownload = true;
    updater.on("checking-for-update", () => this.change({ status: "checking" }));
    updater.on("update-available", ({ version }) => {
      this.change({ status: "available", version });
      if (this.options.preferences().updateMode !== "manual") void this.download(updater);
    });
    updater.on("update-not-available", () =>
      this.change({ status: "idle", message: "You have the latest version for this channel." }),
    );
    updater.on("download-progress", ({ percent }) => this.change({ status: "downloading", percent }));
    updater.on("update-downloaded", (download) => void this.proveDownload(download));
    updater.on("error", () =>
      this.change({ status: "error", message: "Update failed. Check your connection and try again." }),
    );
  }

  private async check(updater: NsisUpdater): Promise<void> {
    const { status } = this.#state;
    if (this.checking || status === "downloading" || status === "downloaded") return;
    this.checking = true;
    try {
      await updater.checkForUpdates();
    } catch {
      this.change({ status: "error", message: "Update check failed. Try again later." });
    } finally {
      this.checking = false;
    }
  }

  private async download(updater: NsisUpdater): Promise<void> {
    const { status } = this.#state;
    if (status !== "available" && status !== "error") return;
    this.downloading = true;
    this.change({ status: "downloading", percent: 0 });
    try {
      await updater.downloadUpdate();
    } catch {
      this.change({ status: "error", message: "Download failed. Check for updates to retry." });
    } finally {
      this.downloading = false;
    }
  }

  private async proveDownload({ downloadedFile, version }: UpdateDownloadedEvent): Promise<void> {
    this.verifying = true;
    this.verifiedFile = null;
    try {
      const problem = await this.prove(downloadedFile);
      if (problem !== null) return this.change({ status: "error", message: problem });
      this.verifiedFile = downloadedFile;
      const message = "Ready to install when your calls and transfers finish.";
      this.change({ status: "downloaded", version, message });
    } catch {
      this.change({ status: "error", message: NOT_PROVED });
    } finally {
      this.verifying = false;
    }
  }

  private async install(source: ReleaseSource): Promise<void> {
    const { busy, quit } = this.options;
    if (busy()) throw new Error("Finish your call, screen sharing and file transfers before restarting.");
    if (this.#state.status !== "downloaded" || !this.verifiedFile || this.installing) {
      throw new Error("No verified update is ready");
    }
    this.installing = true;
    try {
      // The file has lain on the disk since it was first proved.
      const problem = await this.prove(this.verifiedFile);
      if (problem !== null) throw new Error(problem);
      if (busy()) throw new Error("A call or transfer started. Finish it before restarting.");
    } finally {
      this.installing = false;
    }
    // The installer ends an app that still runs, whatever its page has to say.
    quit(() => {
      if (!startInstaller(source)) this.giveUpInstalling();
    });
  }

  private giveUpInstalling(): void {
    this.change({ status: "error", message: NOT_INSTALLED });
    this.options.open();
  }

  private change(state: UpdateState): void {
    this.#state = state;
    this.options.publish();
  }
}

/** The library tells of an installer that it can't start by an event, and then doesn't quit. */
function startInstaller({ updater, installsSilently }: ReleaseSource): boolean {
  let failed = false;
  const fail = () => {
    failed = true;
  };
  updater.on("error", fail);
  updater.quitAndInstall(installsSilently, true);
  updater.off("error", fail);
  return !failed;
}
