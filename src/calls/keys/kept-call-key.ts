/**
 * The keys of groups' calls, on the devices in them. Only who has begun a call may hand its key out, so they outlive the
 * page: nobody could come back after a reload once they have left, and after their own nobody new could join any more.
 */
import * as v from "valibot";
import { utf8 } from "../../../contract/crypto/bytes";
import { record } from "../../../contract/reading/record";
import { type Engine, engineMemory } from "../../application/engine/engine";
import { SerialChains } from "../../application/engine/serial-chains";
import { SealedValues } from "../../application/storage/sealed-values";
import { fetchCall } from "../call-api";
import { type CallManager, callManager } from "../call-manager";
import { RecentCalls } from "../recent-calls";
import type { CallKey } from "./call-keys";

const KeptCallKey = record({
  callId: v.string(),
  conversationId: v.string(),
  fromUserId: v.string(),
  key: v.string(),
});

const sealed = ({ store, device }: Engine) => new SealedValues(store, device.userId);

/** One call may begin at the moment in which another ends. */
const changes = engineMemory(() => new SerialChains());

async function keptCallKeys(engine: Engine): Promise<RecentCalls<CallKey>> {
  const kept = await sealed(engine).read("callKey");
  // Earlier versions kept a single one.
  const keys = [kept].flat().filter((key) => v.is(KeptCallKey, key));
  return new RecentCalls(keys.map((key) => [key.callId, key]));
}

/** A change that answers false has changed nothing. */
function changeCallKeys(engine: Engine, change: (keys: RecentCalls<CallKey>) => unknown): Promise<void> {
  return changes(engine).run("callKey", async () => {
    const keys = await keptCallKeys(engine);
    if (change(keys) === false) return;
    if (keys.size === 0) await sealed(engine).erase("callKey");
    else await sealed(engine).write("callKey", utf8(JSON.stringify([...keys.values()])));
  });
}

export async function keepCallKey(engine: Engine, key: CallKey): Promise<void> {
  // Without it the call goes on all the same, as long as the page does.
  await changeCallKeys(engine, (keys) => keys.set(key.callId, key)).catch(() => {});
}

export async function restoreCallKeys(engine: Engine): Promise<void> {
  const calls = callManager(engine);
  for (const [callId, key] of await keptCallKeys(engine)) {
    const call = await fetchCall(engine, callId).catch(() => undefined);
    if (engine.live.aborted) return;
    // Whether the call still goes on, the service says the next time.
    if (call === undefined) continue;
    if (call && call.state !== "ENDED") calls.keys.accept(key);
    else await forgetCallKey(calls, callId);
  }
}

/** In the page at once, and on the disk. */
export async function forgetCallKey({ keys, engine }: CallManager, callId: string): Promise<void> {
  keys.drop(callId);
  // What can't be written now goes with the next start.
  await changeCallKeys(engine, (kept) => kept.delete(callId)).catch(() => {});
}
