import { expect, onTestFinished, test, vi } from "vitest";
import { makeEngine } from "../../testing/engine";
import { makeMessage } from "../../testing/local-message";
import { byId, makeConversation } from "../../testing/records";
import { ApiError } from "../api/api";
import { openConversation } from "../engine/messages/windows";
import { applyReadMark } from "../engine/reading/conversation-summaries";
import { noteCall, openCalls } from "../engine/reading/thread-calls";
import {
  goToMessage,
  jumpToMessage,
  onJumpToMessage,
  showFirstCall,
  showFirstCallIn,
} from "./jump-to-message";
import { navigateTo } from "./routes";

const conversations = byId(
  makeConversation("c1", { type: "GROUP" }),
  makeConversation("ideas", { type: "CHANNEL", format: "forum" }),
);

test.each([
  [
    "a reply",
    makeMessage("reply", 2, { conversationId: "c1", threadRootId: "root" }),
    "/dms/c/c1/thread/root",
  ],
  ["a forum's post", makeMessage("post", 2, { conversationId: "ideas" }), "/dms/c/ideas/thread/post"],
])("%s is shown in its thread, once that has loaded", async (_name, message, path) => {
  const engine = await makeEngine({ state: { conversations } });
  await engine.store.putMessage(message);
  navigateTo({ section: "dms", conversationId: message.conversationId });
  const timeline = vi.fn((_messageId: string) => true).mockReturnValueOnce(false);
  onTestFinished(onJumpToMessage(timeline));

  expect(await jumpToMessage(engine, message.conversationId, message.id)).toBe(true);
  expect(window.location.pathname).toBe(path);
  expect(timeline.mock.calls).toEqual([[message.id], [message.id]]);
});

test("a thread that opens for one of its replies leads to no other one", async () => {
  const engine = await makeEngine({ state: { conversations } });
  const reply = (id: string, at: number) =>
    makeMessage(id, at, { conversationId: "c1", threadRootId: "root" });
  noteCall(engine, reply("call", 2));
  await engine.store.putMessage(reply("wanted", 3));
  const led: string[] = [];
  const stop = onJumpToMessage((messageId) => {
    led.push(messageId);
    // Not yet drawn.
    if (led.length === 1) void showFirstCallIn(engine, "c1", "root");
    return led.length > 2;
  });
  onTestFinished(stop);
  await jumpToMessage(engine, "c1", "wanted");
  expect(led).toEqual(["wanted", "wanted", "wanted"]);
  await showFirstCallIn(engine, "c1", "root");
  expect(led.at(-1)).toBe("call");
});

test("the first message of a thread that calls is shown once, and again for whoever asks, after what is new", async () => {
  const items = [
    makeMessage("root", 1, { conversationId: "c1" }),
    makeMessage("new", 3, { conversationId: "c1" }),
    // Nobody has to read the line of a call.
    makeMessage("missed", 4, { conversationId: "c1", kind: "call" }),
  ];
  const engine = await makeEngine({
    state: { conversations, messages: { c1: { items, hasMore: false, historyReady: true } } },
  });
  for (const message of items) await engine.store.putMessage(message);
  navigateTo({ section: "dms", conversationId: "c1" });
  noteCall(engine, makeMessage("call", 2, { conversationId: "c1", threadRootId: "root" }));
  const timeline = vi.fn((_messageId: string) => true);
  onTestFinished(onJumpToMessage(timeline));
  await showFirstCall(engine, "c1", true);
  expect(timeline).not.toHaveBeenCalled();
  await applyReadMark(engine, "c1", 3);
  await showFirstCall(engine, "c1");
  await showFirstCall(engine, "c1");
  expect(timeline.mock.calls).toEqual([["root"]]);
  await showFirstCall(engine, "c1", true);
  expect(timeline).toHaveBeenCalledTimes(2);
  expect(openCalls(engine)).toHaveLength(1);
});

test("earlier pages are turned for what only the device keeps, and not for what nobody has", async () => {
  const message = (id: string, at: number) => makeMessage(id, at, { conversationId: "c1", sealed: true });
  const [old, latest] = [message("old", 1), message("latest", 2)];
  const engine = await makeEngine({
    state: { conversations, messages: { c1: { items: [latest], hasMore: true, historyReady: true } } },
    answers: { "GET /v2/conversations/c1/messages": new ApiError(404, "message_not_found", "Gone") },
  });
  await engine.store.putMessages([old, latest]);
  onTestFinished(onJumpToMessage(() => true));
  const shown = () => engine.state.get().messages.c1?.items.map(({ id }) => id);
  await expect(jumpToMessage(engine, "c1", "nobody's")).rejects.toThrow("Gone");
  expect(shown()).toEqual(["latest"]);
  await jumpToMessage(engine, "c1", "old");
  expect(shown()).toEqual(["old", "latest"]);
});

const GONE = "That message is gone, so the conversation opened without it.";

test.each([
  [new ApiError(404, "not_found", "No"), GONE, 0],
  [new ApiError(503, "busy", "The server is busy."), "The server is busy.", 1],
])("a link opens the conversation, and says why without its message: %s", async (refusal, text, calls) => {
  const engine = await makeEngine({
    state: { conversations },
    answers: {
      "GET /v2/conversations/c1/messages": ({ route }: { route: string }) => {
        if (route.includes("around")) throw refusal;
        return { messages: [], changes: [], more: false };
      },
    },
  });
  noteCall(engine, makeMessage("m9", 2, { conversationId: "c1" }));
  const going = goToMessage(engine, "c1", "m9");
  await openConversation(engine, "c1");
  await going;
  expect(engine.state.get().messages.c1?.historyReady).toBe(true);
  expect(engine.state.get().notices).toMatchObject([{ kind: "info", text }]);
  // Nobody can see any more what is gone.
  expect(openCalls(engine)).toHaveLength(calls);
});
