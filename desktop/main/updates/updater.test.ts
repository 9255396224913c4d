/*
 * Takes `createUpdates` through a whole update, from the first check to the handover to the
 * installer, with fakes for the host, the command runner and the library loader. `start` builds
 * one such set and records each published state; `startWithDownload` carries it on to a proven
 * download. Most tests use a scripted updater whose events come at once, so the order of states
 * can be compared exactly. The last group lets the real library do the work, with a signed
 * document from `publisher` as the answer to `net.fetch`. Timers are faked in each test, so hours
 * of waiting cost nothing and a pending check can't reach the next test.
 */
import { writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { net } from "electron";
import { NsisUpdater } from "electron-updater";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { DesktopPreferences, UpdateState } from "../../shared/bridge";
import { DEFAULT_PREFERENCES } from "../../shared/policy";
import { temporaryFolder } from "../../testing/files";
import { INSTALLER, Publisher, releaseDocument, UPDATE_ORIGIN } from "../../testing/signed-releases";
import type { DesktopNetworkConfig } from "../host";
import type { CommandSystem } from "./signature";
import { createUpdates, type Updates } from "./updater";

const UPDATES_OFF = "Development build: automatic updates are disabled.";
const UNVERIFIED = "The update signature could not be verified against the approved publisher.";
const NOT_INSTALLED = "The update could not be safely installed. Try again from Desktop settings.";
const FEED_IN_USE = "Finish the update check, download or verification before changing channels.";
const READY: UpdateState = {
  status: "downloaded",
  version: "1.2.3",
  message: "Ready to install when your calls and transfers finish.",
};
/**
 * The report that `run` gives by default. A test that wants a failed proof queues another answer
 * before the proof begins.
 */
const SIGNED = JSON.stringify({ status: "Valid", type: "Authenticode", publisher: "Vantro GmbH" });
const HOURS = 60 * 60 * 1000;

/**
 * Shared by the whole file: `start` pins its key and `feed` signs with it, so both sides agree.
 */
const publisher = new Publisher();
let folder: string;

beforeEach(() => {
  // Only these two are faked. `Date` stays real, so the validity period of a signed document is
  // compared with the actual time.
  vi.useFakeTimers({ toFake: ["setTimeout", "setInterval"] });
  // Updaters read `folder` while they are constructed, so they must be made inside a test, after
  // this assignment.
  folder = temporaryFolder();
});
afterEach(() => {
  vi.useRealTimers();
});

/** The library's own updater, in an app of version 1.2.0; it never starts an installer. */
class TestUpdater extends NsisUpdater {
  override quitAndInstall = vi.fn();

  constructor() {
    // Passing an adapter of our own keeps the library from reaching for Electron's `app`. Its
    // version is the one that found releases are compared with: 1.2.3 is newer than 1.2.0, 1.1.0
    // is not.
    super(null, {
      version: "1.2.0",
      name: "Vantro",
      isPackaged: true,
      appUpdateConfigPath: join(folder, "app-update.yml"),
      userDataPath: folder,
      baseCachePath: folder,
      whenReady: async () => {},
      relaunch: () => {},
      quit: () => {},
      onQuit: () => {},
    });
    // Null silences the library, which logs to the console by default.
    this.logger = null;
  }
}

/** An updater that always finds version 1.2.3 and has it at once. */
class ScriptedUpdater extends TestUpdater {
  private readonly found = { version: "1.2.3", files: [], path: "", sha512: "", releaseDate: "" };

  /**
   * Both events are emitted before the promise settles, so whoever awaits the check finds the
   * result already reported.
   */
  override checkForUpdates = vi.fn(async () => {
    this.emit("checking-for-update");
    this.emit("update-available", this.found);
    return null;
  });
  /**
   * The promise gives an empty list of paths, so the path of the installer can only be learned
   * from the `update-downloaded` event.
   */
  override downloadUpdate = vi.fn(async () => {
    this.emit("download-progress", { percent: 42, total: 9, delta: 1, transferred: 4, bytesPerSecond: 1 });
    this.emit("update-downloaded", { ...this.found, downloadedFile: "C:\\Vantro.exe" });
    return [];
  });
}

const DIRECT = { publisherName: "Vantro GmbH", releaseApproved: true, privateUpdatesEnabled: false };
/**
 * The reverse of `DIRECT` in all three fields. `start` spreads `setting.network` over `DIRECT`, so
 * a test that names only one field keeps the other two from there.
 */
const PRIVATE = { publisherName: null, releaseApproved: false, privateUpdatesEnabled: true };

interface Setting {
  distribution?: string;
  network?: Partial<DesktopNetworkConfig>;
  platform?: NodeJS.Platform;
  preferences?: Partial<DesktopPreferences>;
}

/**
 * Tests steer a running instance by changing `host` and by queueing answers on `run`; what they
 * leave out of `setting` is an approved direct build on Windows.
 */
async function start<Updater extends NsisUpdater>(updater: Updater, setting: Setting = {}) {
  const host = {
    busy: false,
    preferences: { ...DEFAULT_PREFERENCES, ...setting.preferences },
    /** The windows close at once. */
    quit: vi.fn((lastStep: () => void) => lastStep()),
    open: vi.fn(),
  };
  const states: UpdateState[] = [];
  const run = vi.fn<CommandSystem["run"]>(async () => ({ stdout: SIGNED }));
  // A mock, so that a test can show that a disabled build never asks for the library.
  const loadUpdater = vi.fn(async () => updater);
  let made: Updates | undefined;
  const updates = await createUpdates(
    {
      build: {
        version: "1.2.0",
        commit: "",
        timestamp: "",
        channel: "stable",
        distribution: setting.distribution ?? "direct",
        updateLab: false,
      },
      network: {
        origin: "",
        apiOrigin: "",
        websocketUrl: "",
        connectOrigins: [],
        updateOrigin: UPDATE_ORIGIN,
        updateKeys: [publisher.key],
        ...DIRECT,
        ...setting.network,
      },
      userData: folder,
      // Passed as functions, because tests replace `host.preferences` and flip `host.busy` after
      // the start and expect the change to count at once.
      preferences: () => host.preferences,
      busy: () => host.busy,
      // `made` is still undefined while `createUpdates` runs, so a state published that early is
      // dropped instead of failing on the missing object.
      publish: () => made && states.push(made.state),
      quit: host.quit,
      open: host.open,
    },
    { platform: setting.platform ?? "win32", run },
    loadUpdater,
  );
  made = updates;
  return { updates, updater, host, states, run, loadUpdater };
}

async function startWithDownload(setting: Setting = {}) {
  const started = await start(new ScriptedUpdater(), setting);
  await started.updates.action("check");
  // The check's promise doesn't wait for the download and its proof, hence the polling. With fake
  // timers, `vi.waitFor` moves the faked clock on at each attempt.
  await vi.waitFor(() => expect(started.updates.state).toEqual(READY));
  return started;
}

/** Lets a mock's next call wait until `finish` gives its answer. */
function hold<Answer>(mock: { mockReturnValueOnce(answer: Promise<Answer>): unknown }) {
  // The promise's executor runs at once, so this empty function has been replaced before `hold`
  // returns. Later calls of the mock go back to its usual answer.
  let finish: (answer: Answer) => void = () => {};
  mock.mockReturnValueOnce(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  return (answer: Answer) => finish(answer);
}

describe("a build without updates", () => {
  // The first four rows differ from a working build in one field each. The last changes the
  // distribution and the approval, while `privateUpdatesEnabled` stays false from `DIRECT`.
  test.each<[string, Setting]>([
    ["made for development", { distribution: "development" }],
    ["on another system", { platform: "linux" }],
    ["without a publisher", { network: { publisherName: "" } }],
    ["that isn't approved", { network: { releaseApproved: false } }],
    [
      "whose private updates are off",
      { distribution: "private-direct", network: { releaseApproved: false } },
    ],
  ])("%s never loads the library", async (_case, setting) => {
    const { updates, loadUpdater } = await start(new ScriptedUpdater(), setting);
    expect(loadUpdater).not.toHaveBeenCalled();
    // Neither the first delayed check nor the repeating one may be scheduled.
    expect(vi.getTimerCount()).toBe(0);
    expect(updates.state).toEqual({ status: "disabled", message: UPDATES_OFF });
    await expect(updates.action("check")).rejects.toThrow(UPDATES_OFF);
    updates.configure();
    expect(updates.state.status).toBe("disabled");
    expect(updates.installOnSafeExit()).toBe(false);
  });

  test("that is private but pins no keys doesn't start", async () => {
    await expect(start(new ScriptedUpdater(), { distribution: "private-direct" })).rejects.toThrow(
      "Private updates require pinned release keys",
    );
  });
});

describe("finding an update", () => {
  test("downloads and proves it by itself, but leaves the installing to the host", async () => {
    const { states, updater, run } = await startWithDownload();
    // The whole sequence in order. The 0 comes before any progress event, 42 is the percentage of
    // the scripted one, and `READY` follows only after the proof.
    expect(states).toEqual([
      { status: "checking" },
      { status: "available", version: "1.2.3" },
      { status: "downloading", percent: 0 },
      { status: "downloading", percent: 42 },
      READY,
    ]);
    expect(run.mock.calls[0]?.[2].env).toMatchObject({ VANTRO_VERIFY_FILE: "C:\\Vantro.exe" });
    // By default the library downloads what it finds and installs it when the app quits. Left on,
    // these would bypass manual mode and the second proof before an install.
    expect(updater).toMatchObject({
      autoDownload: false,
      autoInstallOnAppQuit: false,
      allowDowngrade: false,
      disableWebInstaller: true,
      disableDifferentialDownload: true,
    });
    // The library's own hook, which answers null for a good file and a text for a bad one. `run`
    // still reports a valid signature by Vantro GmbH, so the name asked for is the only thing that
    // doesn't fit.
    expect(await updater.verifyUpdateCodeSignature(["Someone else"], "C:\\Vantro.exe")).toBe(UNVERIFIED);
  });

  test("starts 15 seconds after the app and again every 6 hours", async () => {
    const { updater, updates } = await start(new ScriptedUpdater());
    // Every check fails, which also shows that an error doesn't stop the schedule.
    updater.checkForUpdates.mockRejectedValue(new Error("offline"));
    await vi.advanceTimersByTimeAsync(14_999);
    expect(updater.checkForUpdates).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(updates.state).toEqual({ status: "error", message: "Update check failed. Try again later." });
    // 6 hours and 15 seconds have now passed since the start, which makes exactly two checks.
    await vi.advanceTimersByTimeAsync(6 * HOURS);
    expect(updater.checkForUpdates).toHaveBeenCalledTimes(2);
  });

  test("waits for the user in manual mode", async () => {
    const { updater, updates } = await start(new ScriptedUpdater(), {
      preferences: { updateMode: "manual" },
    });
    // Long enough to pass both the 15-second and the 6-hour mark.
    await vi.advanceTimersByTimeAsync(7 * HOURS);
    expect(updater.checkForUpdates).not.toHaveBeenCalled();
    await updates.action("check");
    expect(updates.state).toEqual({ status: "available", version: "1.2.3" });
    await updates.action("download");
    await vi.waitFor(() => expect(updates.state).toEqual(READY));
    // With a proven download waiting, another check resolves without asking the library, so the
    // count below stays at one.
    await updates.action("check");
    expect(updater.checkForUpdates).toHaveBeenCalledOnce();
  });

  test("ends in an error when the download fails or isn't genuine", async () => {
    const { updater, updates, run } = await start(new ScriptedUpdater());
    updater.downloadUpdate.mockRejectedValueOnce(new Error("offline"));
    await updates.action("check");
    const failed = { status: "error", message: "Download failed. Check for updates to retry." };
    await vi.waitFor(() => expect(updates.state).toEqual(failed));

    // Only the first download was made to fail. The second one arrives, and now the proof gets an
    // answer other than `SIGNED`.
    run.mockResolvedValueOnce({ stdout: "" });
    await updates.action("download");
    await vi.waitFor(() => expect(updates.state).toEqual({ status: "error", message: UNVERIFIED }));
    await expect(updates.action("install")).rejects.toThrow("No verified update is ready");
  });
});

describe("changing the channel", () => {
  test("waits for a check, a download, a proof and an install", async () => {
    const { updater, updates, run } = await start(new ScriptedUpdater());
    // `configure` throws directly instead of returning a rejected promise, so the call has to be
    // wrapped in a function.
    const refused = () => expect(() => updates.configure()).toThrow(FEED_IN_USE);
    // The held answer replaces the scripted body, so the library emits no event during this check
    // and the refusal can't depend on one.
    const finishCheck = hold<null>(updater.checkForUpdates);
    const checked = updates.action("check");
    refused();
    finishCheck(null);
    await checked;
    updates.assertCanConfigure();

    // This check runs through the script as far as the proof, which stays open. The check itself
    // has already resolved by then, yet the channel must remain locked.
    const finishProof = hold<{ stdout: string }>(run);
    await updates.action("check");
    refused();
    finishProof({ stdout: SIGNED });
    await vi.waitFor(() => expect(updates.state).toEqual(READY));

    const finishSecondProof = hold<{ stdout: string }>(run);
    const installed = updates.action("install");
    refused();
    // A failed proof has to release the lock too, or the channel could not be changed until a
    // restart.
    finishSecondProof({ stdout: "" });
    await expect(installed).rejects.toThrow(UNVERIFIED);
    updates.assertCanConfigure();
  });

  test("forgets the download and never lets the library go back to an older version", async () => {
    const { updater, updates, host } = await startWithDownload();
    // Set after the start, so the spy sees only the calls that `configure` makes.
    const setFeed = vi.spyOn(updater, "setFeedURL");
    host.preferences = { ...host.preferences, channel: "beta" };
    updates.configure();
    expect(updates.state).toEqual({ status: "idle" });
    // Setting `channel` on the library's updater switches `allowDowngrade` on by itself, so it
    // must be set back to false after each change of channel.
    expect(updater).toMatchObject({ channel: "beta", allowPrerelease: true, allowDowngrade: false });
    const url = "https://updates.vantro.example/desktop-updates/windows/beta/";
    expect(setFeed).toHaveBeenCalledWith({ provider: "generic", url, channel: "beta" });
    await expect(updates.action("install")).rejects.toThrow("No verified update is ready");

    host.preferences = { ...host.preferences, channel: "stable" };
    updates.configure();
    // The library's name for the stable channel is `latest`.
    expect(updater).toMatchObject({ channel: "latest", allowPrerelease: false, allowDowngrade: false });
  });
});

describe("installing", () => {
  test("proves the file again and happens once", async () => {
    const { updater, updates, run } = await startWithDownload();
    // Not awaited, so the second request arrives while the first is still proving the file.
    const first = updates.action("install");
    await expect(updates.action("install")).rejects.toThrow("No verified update is ready");
    await first;
    // Once after the download and once before the install, since the file could have changed on
    // disk in between.
    expect(run).toHaveBeenCalledTimes(2);
    // The arguments are silent and run afterwards: here the installer shows itself, then starts
    // the app again.
    expect(updater.quitAndInstall.mock.calls).toEqual([[false, true]]);
  });

  test("can be tried again when a page has kept its window open", async () => {
    const { updater, updates, host } = await startWithDownload();
    // Takes the last step but never calls it, as when a window refuses to close. The download must
    // then stay ready.
    host.quit.mockImplementationOnce(() => {});
    await updates.action("install");
    expect(updater.quitAndInstall).not.toHaveBeenCalled();
    expect(updates.state).toEqual(READY);
    await updates.action("install");
    expect(updater.quitAndInstall).toHaveBeenCalledOnce();
  });

  test("waits for calls and transfers, also for one that starts during the proof", async () => {
    const { updater, updates, host, run } = await startWithDownload();
    host.busy = true;
    await expect(updates.action("install")).rejects.toThrow(
      "Finish your call, screen sharing and file transfers before restarting.",
    );
    host.busy = false;
    const finishProof = hold<{ stdout: string }>(run);
    const installed = updates.action("install");
    // Set after `action` has passed its first look at `busy`, so only a second look after the
    // proof can notice the call.
    host.busy = true;
    finishProof({ stdout: SIGNED });
    await expect(installed).rejects.toThrow("A call or transfer started. Finish it before restarting.");
    expect(updates.state).toEqual(READY);
    expect(updater.quitAndInstall).not.toHaveBeenCalled();
    host.busy = false;
    await updates.action("install");
    expect(updater.quitAndInstall).toHaveBeenCalledOnce();
  });

  test("takes the place of an ordinary quit in automatic mode only, and never of a busy one", async () => {
    const { updater, updates, host } = await startWithDownload({ preferences: { updateMode: "ask" } });
    expect(updates.installOnSafeExit()).toBe(false);
    host.preferences = { ...host.preferences, updateMode: "automatic" };
    host.busy = true;
    expect(updates.installOnSafeExit()).toBe(false);
    host.busy = false;
    // True tells the host that the install takes over this exit. The proof is still to come, so
    // `quitAndInstall` follows later.
    expect(updates.installOnSafeExit()).toBe(true);
    await vi.waitFor(() => expect(updater.quitAndInstall).toHaveBeenCalledOnce());
  });

  test("goes on when the user quits a second time", async () => {
    const { updater, updates, run } = await startWithDownload();
    const finishProof = hold<{ stdout: string }>(run);
    // The second quit must also get true while the proof is open; false would let the app exit in
    // the middle of it. Only one install may result.
    expect([updates.installOnSafeExit(), updates.installOnSafeExit()]).toEqual([true, true]);
    // Lets waiting promise callbacks run without moving the clock.
    await vi.advanceTimersByTimeAsync(0);
    expect(updates.state).toEqual(READY);
    finishProof({ stdout: SIGNED });
    await vi.waitFor(() => expect(updater.quitAndInstall).toHaveBeenCalledOnce());
  });

  test("brings back an app that was left, and lets it quit, when the installer isn't genuine any more", async () => {
    const { updates, run, host } = await startWithDownload();
    run.mockResolvedValueOnce({ stdout: "" });
    expect(updates.installOnSafeExit()).toBe(true);
    const failed = { status: "error", message: NOT_INSTALLED };
    await vi.waitFor(() => expect(updates.state).toEqual(failed));
    expect(host.open).toHaveBeenCalledOnce();
    // After a failure the next quit is an ordinary one; otherwise the app would try the same
    // install at every exit and never close.
    expect(updates.installOnSafeExit()).toBe(false);
  });

  test("brings the app back when the installer can't be started, and holds up nothing afterwards", async () => {
    const { updater, updates, host } = await startWithDownload();
    // The failure arrives as an event and not as an exception, so `action` resolves and the state
    // alone carries the problem.
    updater.quitAndInstall.mockImplementation(() => updater.emit("error", new Error("no installer")));
    await updates.action("install");
    expect(updates.state).toEqual({ status: "error", message: NOT_INSTALLED });
    expect(host.open).toHaveBeenCalledOnce();
    expect(updates.installOnSafeExit()).toBe(false);
    updates.assertCanConfigure();
  });

  test("is the only other thing that the page may ask for", async () => {
    const { updates } = await start(new ScriptedUpdater());
    // This is the name of a real method of `updates`, so an action looked up by name would find
    // it. It must be refused all the same.
    await expect(updates.action("installOnSafeExit")).rejects.toThrow("Invalid update action");
  });
});

describe("private releases through the real library", () => {
  const setting = { distribution: "private-direct", network: PRIVATE };

  /** The library downloads with Electron's own network; here the file comes from the test. */
  async function startWithFile(bytes: Buffer) {
    // The library reads the name of its cache folder from this file, at the path that
    // `TestUpdater` gave it.
    writeFileSync(join(folder, "app-update.yml"), "updaterCacheDirName: updates\n");
    const download = vi.fn(async (_url: URL, file: string) => writeFileSync(file, bytes));
    // Only the transfer is replaced. The rest of the library's download runs as usual, and the
    // fake checks no digest itself.
    const updater = Object.assign(new TestUpdater(), { httpExecutor: { download } });
    return { ...(await start(updater, setting)), download };
  }
  // One answer is enough for a check, a download and an install, because the accepted document is
  // kept and verified again without another fetch.
  const feed = (changes = {}) =>
    vi
      .mocked(net.fetch)
      .mockResolvedValueOnce(new Response(publisher.publish(releaseDocument({ sequence: 1, ...changes }))));

  test("fetch what the signed document names and install it silently over the running app", async () => {
    const { updates, updater, download } = await startWithFile(INSTALLER);
    feed();
    await updates.action("check");
    await vi.waitFor(() => expect(updates.state).toEqual(READY));
    expect(download.mock.calls[0]?.[0].href).toBe(releaseDocument().file.url);
    await updates.action("install");
    // Silent this time, unlike a direct build, and the app is started again afterwards.
    expect(updater.quitAndInstall.mock.calls).toEqual([[true, true]]);
    expect(updater.installDirectory).toBe(dirname(process.execPath));
  });

  test("refuse a file with a changed byte", async () => {
    const changed = Buffer.from(INSTALLER);
    // Flips the lowest bit of byte 20. The length stays the same, so the size check passes and the
    // digests have to catch the change.
    changed.writeUInt8(changed.readUInt8(20) ^ 1, 20);
    const { updates } = await startWithFile(changed);
    feed();
    await updates.action("check");
    const refused = { status: "error", message: "Update bytes do not match the signed release" };
    await vi.waitFor(() => expect(updates.state).toEqual(refused));
  });

  test("never go back to an older version", async () => {
    const { updates } = await startWithFile(INSTALLER);
    const { file } = releaseDocument();
    // The version must also stand in the URL's path. With `/1.2.3/` left there, the document would
    // be refused as invalid before its age mattered.
    feed({ version: "1.1.0", file: { ...file, url: file.url.replace("/1.2.3/", "/1.1.0/") } });
    await updates.action("check");
    const latest = { status: "idle", message: "You have the latest version for this channel." };
    // A correctly signed but older release counts as nothing new, not as an error: 1.1.0 is below
    // the running 1.2.0.
    expect(updates.state).toEqual(latest);
  });
});
