/**
 * Everybody in a voice room may hand out its key, and somebody may hand out a false one. Then the others can't be
 * understood, and another of the keys that were sent takes its place. Whoever was there first has the right one: nobody
 * follows those who came later.
 */
import type { CallManager } from "../call-manager";
import { deriveCallVerification } from "./call-verification";
import { askForKey } from "./key-exchange";

/** Time for what the others send to be opened, or not. */
const LOOK_AFTER_MS = 2000;

export function lookAfterKey(calls: CallManager): void {
  const { security, voiceRoom } = calls.call;
  if (security !== "problem" || !voiceRoom || calls.isWaiting("key")) return;
  // Not all at the same moment: two with each other's key would only swap them.
  calls.later("key", LOOK_AFTER_MS * (1 + Math.random()), async () => {
    await tryAnotherKey(calls);
    lookAfterKey(calls);
  });
}

async function tryAnotherKey(calls: CallManager): Promise<void> {
  const { call, keys, session, turn } = calls;
  const present = call.callId ? keys.get(call.callId) : null;
  if (!session || !present) return;
  const { opened, closed } = session.countOpened();
  // Some may have a false key themselves.
  if (closed <= opened) return;
  const other = keys.replace(present.callId);
  if (!other) return askForKey(calls, present.callId);
  await session.changeKey(other.key);
  const verification = await deriveCallVerification(other.key, other.callId);
  if (!turn.aborted) calls.patch({ verification });
}
