/**
 * The key of a group's call, on the devices in it. Only who has begun the call may hand it out, so it outlives the page:
 * nobody could come back after a reload once they have left, and after their own nobody new could join any more.
 */
import * as v from "valibot";
import { utf8 } from "../../../contract/crypto/bytes";
import { record } from "../../../contract/reading/record";
import type { Engine } from "../../application/engine/engine";
import { SealedValues } from "../../application/storage/sealed-values";
import { fetchCall } from "../call-api";
import { type CallManager, callManager } from "../call-manager";
import type { CallKey } from "./call-keys";

const KeptCallKey = record({
  callId: v.string(),
  conversationId: v.string(),
  fromUserId: v.string(),
  key: v.string(),
});

const sealed = ({ store, device }: Engine) => new SealedValues(store, device.userId);

export async function keepCallKey(engine: Engine, key: CallKey): Promise<void> {
  // Without it the call goes on all the same, as long as the page does.
  await sealed(engine)
    .write("callKey", utf8(JSON.stringify(key)))
    .catch(() => {});
}

async function keptCallKey(engine: Engine): Promise<CallKey | null> {
  const kept = await sealed(engine).read("callKey");
  return v.is(KeptCallKey, kept) ? kept : null;
}

export async function restoreCallKey(engine: Engine): Promise<void> {
  const kept = await keptCallKey(engine);
  const call = kept && (await fetchCall(engine, kept.callId).catch(() => undefined));
  // Whether the call still goes on, the service says the next time.
  if (!kept || call === undefined || engine.live.aborted) return;
  if (call && call.state !== "ENDED") callManager(engine).keys.accept(kept);
  else await sealed(engine).erase("callKey");
}

/** In the page at once, and on the disk. */
export async function forgetCallKey({ keys, engine }: CallManager, callId: string): Promise<void> {
  keys.drop(callId);
  if ((await keptCallKey(engine))?.callId === callId) await sealed(engine).erase("callKey");
}
