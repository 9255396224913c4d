/** Sharing the own screen in a call, and watching those of others. */
import type { Engine } from "../application/engine/engine";
import { getPreferences } from "../application/preferences/prefs";
import { DeviceError, ScreenShareUnavailable } from "./call-errors";
import { type CallManager, callManager } from "./call-manager";
import type { CallSession, ShareOptions } from "./call-session";
import { refreshCall, showShare } from "./live-session";
import { clampShareQuality, type ShareQuality } from "./share-quality";

const MOST_SHARES = 3;
const NOTHING_SHARED = { shareQuality: null, shareStats: null };

/** Without options the screen is shared as the last time. */
export async function toggleScreenShare(engine: Engine, options?: ShareOptions): Promise<void> {
  const calls = callManager(engine);
  const { session, call } = calls;
  if (!session) return;
  const isStarting = !call.screenSharing;
  if (isStarting && call.shares.filter(({ isLocal }) => !isLocal).length >= MOST_SHARES) {
    const notice = `Up to ${MOST_SHARES} screens can be shared at once. Ask someone to stop sharing first.`;
    calls.patch({ notice });
    return;
  }
  const { shareQuality, shareAudio } = getPreferences();
  const wanted = options ?? { quality: shareQuality, audio: shareAudio };
  const quality = clampShareQuality(wanted.quality, call.shareQualities);
  try {
    if (isStarting) await session.startShare({ ...wanted, quality });
    else await session.stopShare();
    if (session !== calls.session) return;
    calls.patch({ error: null, ...(isStarting ? { shareQuality: quality } : NOTHING_SHARED) });
  } catch (error) {
    showFailure(calls, session, error);
  }
  refreshCall(calls);
}

function showFailure(calls: CallManager, session: CallSession, error: unknown): void {
  const isOverlooked = error instanceof DeviceError && error.issue === "denied"; // the user closed the picker
  if (isOverlooked || session !== calls.session) return;
  const message = error instanceof ScreenShareUnavailable ? error.message : "Your screen couldn't be shared.";
  calls.patch({ error: message });
}

export async function setShareQuality(engine: Engine, wanted: ShareQuality): Promise<void> {
  const calls = callManager(engine);
  const { session, call } = calls;
  const quality = clampShareQuality(wanted, call.shareQualities);
  if (!session || !call.screenSharing || quality === call.shareQuality) return;
  try {
    await session.setShareQuality(quality);
    if (session === calls.session) calls.patch({ shareQuality: quality });
  } catch {
    if (session === calls.session) calls.patch({ notice: "The share's quality couldn't be changed." });
  }
}

/** Null closes the share on show, and none opens by itself then. */
export function watchShare(engine: Engine, key: string | null): void {
  const calls = callManager(engine);
  const isKnown = calls.call.shares.some((share) => share.key === key && !share.isLocal);
  if (key !== null && !isKnown) return;
  calls.patch({ watchDismissed: key === null });
  showShare(calls, key);
}
