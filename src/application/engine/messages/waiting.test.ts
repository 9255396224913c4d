import { expect, onTestFinished, test, vi } from "vitest";
import { DAY_MS } from "../../../../contract/time/durations";
import { makeEngine } from "../../../testing/engine";
import { byId, makeConversation } from "../../../testing/records";
import { enqueueControl } from "./controls";
import { OUTBOX, outboxSettled } from "./outbox";
import { ingest } from "./receive";
import { WAITING } from "./waiting";

test("a change that was made while the clock was a month ahead keeps no later one out, also after a crash", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const now = Date.now();
  const state = { conversations: byId(makeConversation("c1")) };
  const before = await makeEngine({ state, areas: [WAITING] });
  vi.setSystemTime(now + 30 * DAY_MS);
  await enqueueControl(before, "c1", { type: "pin", target: "m", pinned: true });
  before.stop();

  vi.setSystemTime(now);
  const answers = { "POST /v2/messages": { messageId: "x", serverTs: now } };
  const engine = await makeEngine({ state, answers, areas: [WAITING, OUTBOX], disk: before.disk });
  const anna = { senderUserId: "anna", senderDeviceId: "phone", mentionAll: false, importedBy: null };
  const said = { ...anna, conversationId: "c1", sentAt: 1 };
  const message = { ...said, id: "m", cls: "message", payload: { type: "text", text: "The plan" } } as const;
  await ingest(engine, { ...message, serverTs: now - 1 });
  const isPinned = async () => (await engine.store.message("m"))?.pinned;
  expect(await isPinned()).toBe(true);
  await outboxSettled(engine);
  const unpin = {
    ...said,
    id: "n",
    cls: "control",
    payload: { type: "pin", target: "m", pinned: false },
  } as const;
  await ingest(engine, { ...unpin, serverTs: now + 1 });
  expect(await isPinned()).toBe(false);
});
