/**
 * The account's sealed history: what other devices and earlier starts have backed up comes back, and what happens here is
 * added. It waits until the user has what they opened the app for.
 */
import type { Bytes } from "../../../contract/crypto/bytes";
import { identityPublicKeyFromSeed } from "../../../contract/crypto/device-keys";
import { deriveHistoryKeys, deriveRemindersKey } from "../../../contract/crypto/seed-keys";
import { ApiError } from "../api/api";
import { SharedLoad } from "../engine/connection/shared-load";
import { type Engine, type EngineArea, engineMemory } from "../engine/engine";
import { loadMissing } from "../engine/messages/windows";
import { syncSummaries } from "../engine/reading/summary-sync";
import { errorMessageOr, ReadableError } from "../readable-error";
import type { HistoryState } from "../state/app-state";
import { HistoryBackupUploader } from "./history-backup";
import { followChanges, restoreHistory } from "./history-restore";
import { importLegacyMessages } from "./legacy-import";
import { isHistoryOff } from "./read-backup";

const memory = engineMemory((engine) => ({
  uploader: null as HistoryBackupUploader | null,
  beginning: new SharedLoad(() => beginHistory(engine)),
  following: new SharedLoad(() => followChanges(engine)),
}));

/** Each time that the service is there again, until all of the backup has come back. */
async function beginHistory(engine: Engine): Promise<void> {
  if (memory(engine).uploader && engine.state.get().history.status !== "error") return;
  await syncSummaries(engine);
  await loadMissing(engine);
  await runHistory(engine);
}

export async function runHistory(engine: Engine): Promise<void> {
  if (engine.live.aborted) return;
  const status = engine.device.history ? await restore(engine) : "done";
  if (status !== "unsupported") await startBackup(engine);
  // With a backup that isn't read, some of what only the account has would be left out for good.
  if (status !== "error") await handOverOld(engine);
}

async function restore(engine: Engine): Promise<"done" | "unsupported" | "error"> {
  setHistory(engine, { status: "running", error: null });
  try {
    await restoreHistory(engine, (progress) => setHistory(engine, progress));
    setHistory(engine, { status: "done" });
    return "done";
  } catch (error) {
    if (isHistoryOff(error)) {
      setHistory(engine, { status: "unsupported" });
      return "unsupported";
    }
    setHistory(engine, { status: "error", error: errorMessageOr(error, "Couldn't restore history") });
    return "error";
  }
}

/** The next start goes on with what can't be handed over now. */
async function handOverOld(engine: Engine): Promise<void> {
  try {
    if ((await importLegacyMessages(engine)) > 0) void syncSummaries(engine);
  } catch (error) {
    if (!(error instanceof ApiError)) console.error("Old messages couldn't be handed over", error);
  }
}

async function startBackup(engine: Engine): Promise<void> {
  const { history: keys } = engine.device;
  if (memory(engine).uploader || engine.live.aborted) return;
  if (!keys?.enc.usages.includes("encrypt")) {
    setBackup(engine, { mode: "needs-keys" });
    return;
  }
  const uploader = new HistoryBackupUploader(engine, keys);
  memory(engine).uploader = uploader;
  engine.live.addEventListener("abort", () => {
    uploader.stop();
    memory(engine).uploader = null;
  });
  await uploader.start();
}

/** Fails when the backup can't have everything up to now, but could have it later. */
async function flushBackup(engine: Engine): Promise<void> {
  try {
    await memory(engine).uploader?.flush();
  } catch (error) {
    const isRefused = error instanceof ApiError && !error.isUnreachable && error.status < 500;
    if (!isRefused) throw error;
  }
}

/** For a device that was set up without the history's keys. The seed stays the caller's, to overwrite. */
export async function unlockHistoryBackup(engine: Engine, seed: Bytes): Promise<void> {
  const { device } = engine;
  if ((await identityPublicKeyFromSeed(seed)) !== device.identityKey) {
    throw new ReadableError("That key belongs to a different Vantro account.");
  }
  const history = await deriveHistoryKeys(seed, device.userId);
  const reminders = device.reminders ?? (await deriveRemindersKey(seed, device.userId));
  await engine.saveDevice({ ...device, history, reminders });
  setBackup(engine, { mode: "on", error: null });
  await runHistory(engine);
}

function setHistory({ state }: Engine, change: Partial<HistoryState>): void {
  state.update((current) => ({ ...current, history: { ...current.history, ...change } }));
}

function setBackup(engine: Engine, change: Partial<HistoryState["backup"]>): void {
  setHistory(engine, { backup: { ...engine.state.get().history.backup, ...change } });
}

export const HISTORY: EngineArea = {
  // A long absence ends with many of these at once, and each asks for whatever still waits.
  frames: { queue: (engine) => void memory(engine).following.again() },
  refreshed: (engine) => void memory(engine).beginning.join(),
  handOver: flushBackup,
};
