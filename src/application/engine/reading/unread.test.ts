/** What counts as unread, and what is worth a notice, with the real service. */
import { expect, test, vi } from "vitest";
import { ConversationAnswer } from "../../../../contract/conversations/conversation-records";
import { liveAccount } from "../../../testing/two-people";
import { servePage } from "../../account/testing/served-page";
import { showNotification } from "../../notifications/show-notification";
import { updatePreferences } from "../../preferences/prefs";
import { arrange } from "../../preferences/workspace-prefs-sync";
import { refreshAll } from "../connection/refresh";
import { ensureConversation, openDirectConversation } from "../conversations";
import type { Engine } from "../engine";
import { sendText } from "../messages/compose";
import { outboxSettled } from "../messages/outbox";
import { deleteForEveryone, editMessage } from "../messages/own-changes";
import { isFollowed, setFollowed, threadActivity } from "../messages/threads";
import { openConversation } from "../messages/windows";
import { setUnreadLocally } from "./conversation-summaries";
import {
  markRead,
  markReadSoon,
  markThreadSeen,
  setFocused,
  setReadingLatest,
  setReadingThread,
} from "./reading";
import { readingPlace } from "./reading-place";
import { syncSummaries } from "./summary-sync";
import { openCalls } from "./thread-calls";

vi.mock("../../notifications/show-notification");

const page = servePage();

const soon = <Value>(check: () => Value) => vi.waitFor(check, { timeout: 100_000, interval: 10 });

/** Ada writes to Ben, who has something else on screen. */
async function writing(ada: string, ben: string) {
  const [one, other] = [await liveAccount(page.service, ada), await liveAccount(page.service, ben)];
  const id = await openDirectConversation(one.engine, other.userId);
  await openConversation(one.engine, id);
  const say = async (text: string, threadRoot?: string) => {
    const messageId = await sendText(one.engine, id, text, { threadRoot });
    await outboxSettled(one.engine);
    return messageId;
  };
  const summary = (engine: Engine = other.engine) => engine.state.get().local[id];
  const restarted = async () => {
    await other.engine.snapshots.flush();
    const engine = await other.restart();
    await refreshAll(engine);
    await syncSummaries(engine);
    return engine;
  };
  return { one, other, id, say, summary, restarted };
}

type Account = Awaited<ReturnType<typeof liveAccount>>;

async function groupOf({ engine }: Account, { userId }: Account) {
  const body = { name: "Lunch", memberIds: [userId], requestId: crypto.randomUUID() };
  const { conversation } = await engine.api.json("POST", "/v1/conversations/group", ConversationAnswer, {
    body,
  });
  const { id } = conversation;
  await ensureConversation(engine, id);
  const say = async (text: string, threadRoot?: string) => {
    const messageId = await sendText(engine, id, text, { threadRoot });
    await outboxSettled(engine);
    return messageId;
  };
  return { id, say };
}

test("a conversation that goes on in a thread keeps its last message, also over a restart and on a new device", async () => {
  const { other, say, summary, restarted } = await writing("Ada", "Ben");
  const root = await say("Lunch?");
  await say("At noon", root);
  const expected = { unread: 2, lastPreview: "Lunch?" };
  await soon(() => expect(summary()).toMatchObject(expected));
  expect(summary(await restarted())).toMatchObject(expected);
  const { engine } = await other.secondDevice();
  await syncSummaries(engine);
  expect(summary(engine)).toMatchObject(expected);
});

test("a thread that was seen isn't new again after a restart, and stays followed", async () => {
  const { one, other, id, say, restarted } = await writing("Max", "Nia");
  const root = await say("Lunch?");
  await say("At noon", root);
  await soon(async () => expect(await other.engine.store.threadReplies()).toHaveLength(1));
  setFollowed(other.engine, root, true);
  expect(await markThreadSeen(other.engine, root)).toBe(true);
  const back = await restarted();
  await openConversation(back, id);
  await sendText(one.engine, id, "Or at one", { threadRoot: root });
  await soon(async () => expect(await threadActivity(back)).toMatchObject([{ replies: 2, unseen: 1 }]));
  expect(isFollowed(back, root)).toBe(true);
});

test("a deleted message doesn't count any more", async () => {
  const { one, other, id, say, summary } = await writing("Kim", "Leo");
  await say("Lunch?");
  const slip = await one.engine.store.message(await say("Oops"));
  await soon(() => expect(summary()?.unread).toBe(2));
  if (slip) await deleteForEveryone(one.engine, slip);
  await soon(() => expect(summary()?.unread).toBe(1));
  await openConversation(other.engine, id);
  await syncSummaries(other.engine);
  expect(summary()?.unread).toBe(1);
});

test("a deleted message doesn't count any more where only the service has counted it", async () => {
  const { one, other, say, summary } = await writing("Ulla", "Vito");
  const slip = await one.engine.store.message(await say("Oops"));
  await say("Lunch?");
  await soon(() => expect(summary()?.unread).toBe(2));
  const { engine } = await other.secondDevice();
  await syncSummaries(engine);
  expect(summary(engine)?.unread).toBe(2);
  if (slip) await deleteForEveryone(one.engine, slip);
  await soon(() => expect(summary(engine)?.unread).toBe(1));
});

test("an edited message calls whom it names by now, also where only the service knows it, and nobody who has read it", async () => {
  const [ada, ben] = [await liveAccount(page.service, "Amy"), await liveAccount(page.service, "Bob")];
  const { id, say } = await groupOf(ada, ben);
  const messageId = await say("Lunch?");
  await say("At noon");
  const phone = await ben.secondDevice();
  await syncSummaries(phone.engine);
  const devices = [ben.engine, phone.engine];
  const counts = () => {
    const summaries = devices.map(({ state }) => state.get().local[id]);
    return summaries.map((known) => `${known?.unread} unread, ${known?.mentions} for me`);
  };
  const both = (count: string) => [count, count];
  const edit = async (text: string) => {
    const message = await ada.engine.store.message(messageId);
    if (message) await editMessage(ada.engine, message, text);
    await outboxSettled(ada.engine);
  };
  const called = `Lunch, @${ben.engine.device.username}?`;
  for (const [text, mentions] of [
    ["Lunch?!", 0],
    [called, 1],
    [`${called}!`, 1],
    ["Lunch?", 0],
    [called, 1],
  ] as const) {
    await edit(text);
    await soon(async () => {
      expect((await ben.engine.store.message(messageId))?.text).toBe(text);
      expect(counts()).toEqual(both(`2 unread, ${mentions} for me`));
    });
  }
  await markRead(ben.engine, id);
  await soon(() => expect(counts()).toEqual(both("0 unread, 0 for me")));
  await edit("Lunch?");
  await edit(called);
  await soon(async () => expect((await ben.engine.store.message(messageId))?.text).toBe(called));
  expect(counts()).toEqual(both("0 unread, 0 for me"));
});

test("a muted conversation counts whoever names the user, and not who calls everybody", async () => {
  const [one, other] = [await liveAccount(page.service, "Uma"), await liveAccount(page.service, "Vic")];
  const { id, say } = await groupOf(one, other);
  const mentions = () => other.engine.state.get().local[id]?.mentions;
  await say("@everyone lunch?");
  await soon(() => expect(mentions()).toBe(1));
  const mute = (level: "none" | "all") =>
    arrange(other.engine, id, { op: "notify", conversationId: id, level, categoryId: null });
  await mute("none");
  await soon(() => expect(mentions()).toBe(0));
  await say("@everyone at noon?");
  await say(`@${other.engine.device.username} and you?`);
  await soon(() => expect(mentions()).toBe(1));
  await mute("all");
  await soon(() => expect(mentions()).toBe(3));
});

test("what the user has marked as unread stays so until they read it", async () => {
  const { other, id, say, summary, restarted } = await writing("Cleo", "Dan");
  await say("Hello");
  await soon(() => expect(summary()?.unread).toBe(1));
  await markRead(other.engine, id);
  await outboxSettled(other.engine);
  await setUnreadLocally(other.engine, id, true);
  // Also when they quit at once, before anything else is saved.
  const first = await other.restart();
  await syncSummaries(first);
  expect(summary(first)?.unread).toBe(1);
  const back = await restarted();
  expect(summary(back)?.unread).toBe(1);
  await say("Still there?");
  await soon(() => expect(summary(back)).toMatchObject({ unread: 1, lastPreview: "Still there?" }));
  await markRead(back, id);
  const last = await other.restart();
  await syncSummaries(last);
  expect(summary(last)?.unread).toBe(0);
});

test("what was read stays so after a quit, also while the service hasn't heard of it", async () => {
  const { other, id, say, summary } = await writing("Kay", "Lou");
  await say("Hello");
  await soon(() => expect(summary()?.unread).toBe(1));
  page.service.trouble({ kind: "refuse", path: "/v2/messages", times: 1, status: 503, code: "busy" });
  await markRead(other.engine, id);
  const back = await other.restart();
  await syncSummaries(back);
  expect(summary(back)?.unread).toBe(0);
});

test("a message that comes just before the user leaves isn't lost on them", async () => {
  const { other, id, say, summary } = await writing("Eve", "Fay");
  await openConversation(other.engine, id);
  setReadingLatest(other.engine, id, true);
  await say("Wait!");
  await soon(() => expect(other.engine.state.get().messages[id]?.items).toHaveLength(1));
  await openConversation(other.engine, null);
  await soon(() => expect(summary()?.unread).toBe(1));
});

test("a message that comes while the counts are on their way counts once, also when the user just leaves", async () => {
  const { other, id, say, summary } = await writing("Mae", "Noa");
  await openConversation(other.engine, id);
  setReadingLatest(other.engine, id, true);
  page.service.trouble({ kind: "delay", path: "/v2/messages/summary", ms: 300 });
  const synced = syncSummaries(other.engine);
  await say("Wait!");
  await soon(() => expect(other.engine.state.get().messages[id]?.items).toHaveLength(1));
  await openConversation(other.engine, null);
  await synced;
  // Only after a moment does the message count as missed, and by the next one it has been counted.
  await new Promise<void>((resolve) => markReadSoon(other.engine, id, resolve));
  await say("Too late");
  await soon(() => expect(summary()?.lastPreview).toBe("Too late"));
  expect(summary()?.unread).toBe(2);
});

test("what was read stays so while the service has heard only of the answer", async () => {
  const { other, id, say, summary } = await writing("Oda", "Pia");
  await say("Lunch?");
  await soon(() => expect(summary()?.unread).toBe(1));
  page.service.trouble({ kind: "refuse", path: "/v2/messages", status: 503, code: "busy" });
  await markRead(other.engine, id);
  await outboxSettled(other.engine);
  await sendText(other.engine, id, "Yes");
  await outboxSettled(other.engine);
  await syncSummaries(other.engine);
  expect(summary()?.unread).toBe(0);
});

test("what came after the user has read on another device counts, however slowly this one catches up", async () => {
  const { other, id, say, summary } = await writing("Quin", "Rae");
  const phone = await other.secondDevice();
  other.engine.stop();
  await say("one");
  await soon(() => expect(summary(phone.engine)?.unread).toBe(1));
  await markRead(phone.engine, id);
  await outboxSettled(phone.engine);
  for (const text of ["two", "three", "four"]) await say(text);
  // The first message waits for it, and the counts come before.
  page.service.trouble({ kind: "delay", path: `/v1/conversations/${id}`, ms: 1000 });
  const back = await other.restart();
  await soon(async () => expect(await back.store.latestMessages(id, 9)).toHaveLength(4));
  await soon(() => expect(summary(back)?.unread).toBe(3));
});

test("a conversation is read also when the device knows only the user's own last message", async () => {
  const { other, id, say, summary, restarted } = await writing("Gil", "Hal");
  await say("Are you coming?");
  await soon(() => expect(summary()?.unread).toBe(1));
  await sendText(other.engine, id, "Yes");
  await outboxSettled(other.engine);
  const back = await restarted();
  await markRead(back, id);
  await outboxSettled(back);
  expect(summary(await restarted())?.unread).toBe(0);
});

test("what was read on another device meanwhile is no news", async () => {
  vi.spyOn(document, "hasFocus").mockReturnValue(false);
  updatePreferences({ notifications: true });
  const { other, id, say, summary } = await writing("Ida", "Jon");
  const phone = await other.secondDevice();
  other.engine.stop();
  await say("read");
  await soon(() => expect(summary(phone.engine)?.unread).toBe(1));
  await markRead(phone.engine, id);
  await outboxSettled(phone.engine);
  vi.mocked(showNotification).mockClear();
  const back = await other.restart();
  await soon(() => expect(summary(back)).toMatchObject({ unread: 0, lastPreview: "read" }));
  await say("new");
  await soon(() => expect(showNotification).toHaveBeenCalled());
  const told = vi.mocked(showNotification).mock.calls.map(([{ body }]) => body);
  expect(told).not.toContain("read");
});

test("whoever is named in a thread is called until they have seen it, also with its conversation in front", async () => {
  vi.spyOn(document, "hasFocus").mockReturnValue(false);
  updatePreferences({ notifications: true });
  const [one, other] = [await liveAccount(page.service, "Rob"), await liveAccount(page.service, "Sue")];
  const { id, say } = await groupOf(one, other);
  const root = await say("Who drives?");
  const called = `@${other.engine.device.username}, can you?`;
  await ensureConversation(other.engine, id);
  await openConversation(other.engine, id);
  setReadingLatest(other.engine, id, true);
  const mentions = (engine = other.engine) => engine.state.get().local[id]?.mentions;
  vi.mocked(showNotification).mockClear();
  await say(called, root);
  await soon(() => expect(showNotification).toHaveBeenCalledOnce());
  expect(vi.mocked(showNotification).mock.calls[0]?.[0].href).toBe(`/dms/c/${id}/thread/${root}`);
  // The timeline beside it is read meanwhile.
  await say("Lunch?");
  await soon(() => expect(other.engine.state.get().local[id]).toMatchObject({ unread: 0, mentions: 1 }));

  await other.engine.snapshots.flush();
  const back = await other.restart();
  await syncSummaries(back);
  expect(mentions(back)).toBe(1);
  expect(openCalls(back)).toMatchObject([{ conversationId: id, rootId: root }]);
  // In the open thread they see each reply as it comes.
  readingPlace(back).threadRoot = root;
  await markThreadSeen(back, root);
  const again = await say(called, root);
  await soon(async () => expect(await back.store.message(again)).not.toBeNull());
  await markThreadSeen(back, root);
  await syncSummaries(back);
  expect([mentions(back), openCalls(back)]).toEqual([0, []]);
});

test.each<[string, string, (engine: Engine, isSeen: boolean) => void]>([
  ["has something else in front", "Ron", setFocused],
  ["reads further up", "Rae", setReadingThread],
])("whoever %s is called in the open thread, until they look there again", async (_, name, look) => {
  const [one, other] = [
    await liveAccount(page.service, `${name}1`),
    await liveAccount(page.service, `${name}2`),
  ];
  const { id, say } = await groupOf(one, other);
  const root = await say("Who drives?");
  const { engine } = other;
  const mentions = () => engine.state.get().local[id]?.mentions;
  Object.assign(readingPlace(engine), { conversationId: id, threadRoot: root });
  look(engine, false);
  await say(`@${engine.device.username}, can you?`, root);
  await soon(() => expect(mentions()).toBe(1));
  await say("Lunch?");
  await soon(() => expect(engine.state.get().local[id]?.unread).toBe(3));
  expect(mentions()).toBe(1);
  readingPlace(engine).isInSight = () => true;
  look(engine, true);
  await soon(() => expect(engine.state.get().local[id]).toMatchObject({ unread: 2, mentions: 0 }));
});

test("of two calls in a thread, each is over once it was in sight, whichever comes first", async () => {
  const [one, other] = [await liveAccount(page.service, "Milo"), await liveAccount(page.service, "Nora")];
  const phone = await other.secondDevice();
  const { id, say } = await groupOf(one, other);
  const { engine } = other;
  const called = `@${engine.device.username}, can you?`;
  const root = await say("Who drives?");
  const calls = [await say(called, root), await say(called, root)];
  const mentions = () => [engine, phone.engine].map(({ state }) => state.get().local[id]?.mentions);
  await soon(() => expect(mentions()).toEqual([2, 2]));
  const place = Object.assign(readingPlace(engine), { conversationId: id, threadRoot: root });
  for (const [seen, left] of [
    [calls[1], [1, 2]],
    [calls[0], [0, 0]],
  ] as const) {
    place.isInSight = (messageId) => messageId === seen;
    setReadingThread(engine, true);
    await soon(() => expect(mentions()).toEqual(left));
  }
  expect(openCalls(engine)).toEqual([]);
});

test("whoever has left the window at the end finds a line where they were, for what stands in the timeline", async () => {
  const { other, id, say } = await writing("Elias", "Fiona");
  const { engine } = other;
  const root = await say("seen");
  await openConversation(engine, id);
  setReadingLatest(engine, id, true);
  const line = () => engine.state.get().messages[id]?.unreadAfter ?? null;
  const unread = () => engine.state.get().local[id]?.unread;
  await soon(() => expect(unread()).toBe(0));
  engine.state.update((state) => ({
    ...state,
    messages: {
      ...state.messages,
      [id]: { items: [], hasMore: false, ...state.messages[id], unreadAfter: null },
    },
  }));
  setFocused(engine, false);
  await say("in a thread", root);
  await soon(() => expect(unread()).toBe(1));
  expect(line()).toBeNull();
  await say("one");
  await say("two");
  await soon(() => expect(unread()).toBe(3));
  const seen = await engine.store.message(root);
  expect(line()).toBe(seen?.serverTs);
  setFocused(engine, true);
  await soon(() => expect(unread()).toBe(0));
  expect(line()).toBe(seen?.serverTs);

  setReadingLatest(engine, id, false);
  setFocused(engine, false);
  await say("three");
  await soon(() => expect(unread()).toBe(1));
  expect(line()).toBe(seen?.serverTs);
});

interface CalledInThread {
  reader: Engine;
  root: string;
  id: string;
  takeBack: () => Promise<void>;
}

test.each<[string, string, (place: CalledInThread) => Promise<unknown>]>([
  ["its thread was seen", "Tom", ({ reader, root }) => markThreadSeen(reader, root)],
  ["its conversation was marked as read", "Uma", ({ reader, id }) => markRead(reader, id)],
  ["it was deleted", "Val", ({ takeBack }) => takeBack()],
])(
  "a call in a thread is over on every device, and stays so after a crash, once %s",
  async (_, name, end) => {
    const [one, other] = [
      await liveAccount(page.service, `${name}1`),
      await liveAccount(page.service, `${name}2`),
    ];
    const phone = await other.secondDevice();
    const { id, say } = await groupOf(one, other);
    const root = await say("Who drives?");
    const called = await say(`@${other.engine.device.username}, can you?`, root);
    await say(`Or you, @${other.engine.device.username}?`);
    const mentions = () => [other, phone].map(({ engine }) => engine.state.get().local[id]?.mentions);
    await soon(() => expect(mentions()).toEqual([2, 2]));
    const takeBack = async () => {
      const message = await one.engine.store.message(called);
      if (message) await deleteForEveryone(one.engine, message);
    };
    await end({ reader: other.engine, root, id, takeBack });
    // What was said beside the thread calls on, unless all was read.
    const left = name === "Uma" ? 0 : 1;
    await soon(() => expect(mentions()).toEqual([left, left]));
    await outboxSettled(other.engine);
    for (const device of [other, phone]) await syncSummaries(await device.restart());
    expect(mentions()).toEqual([left, left]);
    const calls = [other, phone].flatMap(({ engine }) => openCalls(engine));
    expect(calls.filter(({ rootId }) => rootId === root)).toEqual([]);
  },
);

test("whoever reads on at the end is called from further up, on each device, until the message was in sight", async () => {
  const [one, other] = [await liveAccount(page.service, "Abe"), await liveAccount(page.service, "Bea")];
  const [phone, laptop] = [await other.secondDevice(), await other.secondDevice()];
  const { id, say } = await groupOf(one, other);
  const { engine } = other;
  const counts = (...engines: Engine[]) => engines.map(({ state }) => state.get().local[id]);
  const left = (mentions: number) => expect.objectContaining({ unread: 0, mentions });
  await ensureConversation(laptop.engine, id);
  laptop.engine.stop();
  const called = await say(`@${engine.device.username}, can you drive?`);
  await say("Lunch?");
  await soon(() => expect(counts(engine)).toMatchObject([{ unread: 2, mentions: 1 }]));
  await openConversation(engine, id);
  setReadingLatest(engine, id, true);
  await soon(() => expect(counts(engine, phone.engine)).toEqual([left(1), left(1)]));
  const back = await laptop.restart();
  await soon(() => expect(counts(back)).toEqual([left(1)]));

  setReadingLatest(engine, id, false, (messageId) => messageId === called);
  await soon(() => expect(counts(engine, phone.engine, back)).toEqual([left(0), left(0), left(0)]));

  // It rolls by among the many that come after a sleep.
  setReadingLatest(engine, id, true);
  await say(`@${engine.device.username}, can you hear me?`);
  await soon(() => expect(counts(engine, phone.engine, back)).toEqual([left(1), left(1), left(1)]));
});

test("a thread that was seen leaves its conversation unread, also while the service hasn't heard of it", async () => {
  const { other, say, summary } = await writing("Yves", "Zoe");
  const root = await say("Lunch?");
  await say("At noon", root);
  await soon(() => expect(summary()?.unread).toBe(2));
  page.service.trouble({ kind: "refuse", path: "/v2/messages", times: 1, status: 503, code: "busy" });
  await markThreadSeen(other.engine, root);
  const back = await other.restart();
  await syncSummaries(back);
  expect(summary(back)?.unread).toBe(1);
});

test("a call that is deleted after a restart is over, though the device doesn't have it any more", async () => {
  const [one, other] = [await liveAccount(page.service, "Wes"), await liveAccount(page.service, "Xia")];
  const { id, say } = await groupOf(one, other);
  const root = await say("Who drives?");
  const called = await one.engine.store.message(
    await say(`@${other.engine.device.username}, can you?`, root),
  );
  await say("Lunch?");
  await soon(() => expect(other.engine.state.get().local[id]?.unread).toBe(3));
  const back = await other.restart();
  await syncSummaries(back);
  expect([back.state.get().local[id]?.mentions, await back.store.message(called?.id ?? "")]).toEqual([
    1,
    null,
  ]);
  if (called) await deleteForEveryone(one.engine, called);
  await soon(() => expect(back.state.get().local[id]).toMatchObject({ unread: 2, mentions: 0 }));
});
