import { expect, test, vi } from "vitest";
import type { ServerMessage } from "../../../../contract/messages/message-records";
import { makeEngine } from "../../../testing/engine";
import { makeMessage } from "../../../testing/local-message";
import { byId, makeConversation } from "../../../testing/records";
import { ApiError } from "../../api/api";
import { setReadingLatest } from "../reading/reading";
import { readingPlace, viewedConversation } from "../reading/reading-place";
import { ingest } from "./receive";
import { loadAround, loadLatest, loadOlder, openConversation, WINDOWS } from "./windows";

function said(conversationId: string, at: number): ServerMessage {
  return {
    id: `${conversationId}-${at}`,
    conversationId,
    senderUserId: "me",
    senderDeviceId: "phone",
    cls: "message",
    payload: { type: "text", text: `${at}` },
    sentAt: at,
    serverTs: at,
    mentionAll: false,
    importedBy: null,
  };
}

/** Newest first, as the service answers. */
const pageOf = (id: string, times: number[], more = false) => ({
  messages: times.map((at) => said(id, at)).reverse(),
  changes: [],
  more,
  nextCursor: more ? { serverTs: times[0], id: `${id}-${times[0]}` } : null,
});

async function setUp() {
  const engine = await makeEngine({
    state: { conversations: byId(makeConversation("a"), makeConversation("b")) },
    answers: {
      "GET /v2/messages/summary": { conversations: [] },
      "GET /v1/calls": { calls: [] },
      "GET /v2/conversations/a/messages": pageOf("a", [11, 12]),
      "GET /v2/conversations/b/messages": pageOf("b", [3]),
    },
  });
  const window = (id: string) => engine.state.get().messages[id];
  const shown = (id: string) => window(id)?.items.map(({ text }) => text);
  return { engine, window, shown };
}

test("what arrives for a conversation that was left doesn't count as read in the next one", async () => {
  const { engine, window, shown } = await setUp();
  const waiting: ((page: unknown) => void)[] = [];
  const later = () => new Promise((resolve) => waiting.push(resolve));
  engine.answers["GET /v2/conversations/a/messages"] = later;
  engine.answers["GET /v2/conversations/b/messages"] = later;
  const first = openConversation(engine, "a");
  await expect.poll(() => waiting.length).toBe(1);
  const second = openConversation(engine, "b");
  await expect.poll(() => waiting.length).toBe(2);
  waiting[0]?.(pageOf("a", [1, 2]));
  await first;
  expect(window("a")?.historyReady).toBe(false);
  expect(readingPlace(engine)).toMatchObject({ conversationId: "b", isReady: false });
  waiting[1]?.(pageOf("b", [3]));
  await second;
  expect([shown("b"), window("b")?.historyReady]).toEqual([["3"], true]);
});

test("a jump shows the past without reading the present; one that fails changes nothing", async () => {
  const { engine, window, shown } = await setUp();
  await openConversation(engine, "a");
  setReadingLatest(engine, "a", true);
  await expect(loadAround(engine, "a", "gone")).rejects.toThrow("That message is no longer available.");
  expect([shown("a"), window("a")?.detached, viewedConversation(engine)]).toEqual([["11", "12"], false, "a"]);

  engine.answers["GET /v2/conversations/a/messages"] = pageOf("a", [1, 2], true);
  await loadAround(engine, "a", "a-1");
  setReadingLatest(engine, "a", true);
  expect([shown("a"), window("a")?.detached, viewedConversation(engine)]).toEqual([["1", "2"], true, null]);
  engine.answers["GET /v2/conversations/a/messages"] = pageOf("a", [11, 12]);
  await loadLatest(engine, "a");
  setReadingLatest(engine, "a", true);
  expect([shown("a"), viewedConversation(engine)]).toEqual([["11", "12"], "a"]);
});

test("a jump that overtakes the opening isn't overtaken by it in turn", async () => {
  const { engine, shown } = await setUp();
  const waiting: ((page: unknown) => void)[] = [];
  engine.answers["GET /v2/conversations/a/messages"] = () => new Promise((resolve) => waiting.push(resolve));
  const opened = openConversation(engine, "a");
  await expect.poll(() => waiting.length).toBe(1);
  const jump = loadAround(engine, "a", "a-1");
  await expect.poll(() => waiting.length).toBe(2);
  waiting[0]?.(pageOf("a", [11, 12]));
  await opened;
  waiting[1]?.(pageOf("a", [1, 2], true));
  await jump;
  expect([shown("a"), waiting.length]).toEqual([["1", "2"], 2]);
});

test("older pages come one at a time, go on where the last one ended, and say when they can't", async () => {
  const { engine, window, shown } = await setUp();
  engine.answers["GET /v2/conversations/a/messages"] = pageOf("a", [8, 9], true);
  await openConversation(engine, "a");
  engine.answers["GET /v2/conversations/a/messages"] = new ApiError(503, "busy", "The server is busy.");
  await loadOlder(engine, "a");
  expect(engine.state.get().notices).toMatchObject([{ kind: "error", text: "The server is busy." }]);
  engine.answers["GET /v2/conversations/a/messages"] = pageOf("a", [6, 7]);
  engine.requests.length = 0;
  await Promise.all([loadOlder(engine, "a"), loadOlder(engine, "a")]);
  const pages = engine.requests.filter(({ route }) => route.includes("/messages?"));
  expect(pages.map(({ route }) => route.split("?")[1])).toEqual(["limit=60&before=8&beforeId=a-8"]);
  expect([shown("a"), window("a")?.hasMore]).toEqual([["6", "7", "8", "9"], false]);
});

test("whoever sees that a page has come may ask for the next one at once", async () => {
  const { engine, window, shown } = await setUp();
  engine.answers["GET /v2/conversations/a/messages"] = pageOf("a", [8, 9], true);
  await openConversation(engine, "a");
  engine.state.subscribe(() => {
    if (shown("a")?.[0] !== "6" || engine.requests.at(-1)?.route.includes("before=6")) return;
    engine.answers["GET /v2/conversations/a/messages"] = pageOf("a", [4, 5]);
    void loadOlder(engine, "a");
  });
  engine.answers["GET /v2/conversations/a/messages"] = pageOf("a", [6, 7], true);
  await loadOlder(engine, "a");
  await expect.poll(() => shown("a")).toEqual(["4", "5", "6", "7", "8", "9"]);
  expect(window("a")?.hasMore).toBe(false);
});

test("a busy hour leaves the newest messages, and the others come back from the device", async () => {
  const { engine, window, shown } = await setUp();
  engine.answers["GET /v2/conversations/a/messages"] = pageOf("a", [8, 9], true);
  await openConversation(engine, "a");
  setReadingLatest(engine, "a", true);
  for (let at = 10; at < 800; at++) await ingest(engine, { ...said("a", at), senderUserId: "anna" });
  expect(window("a")?.items.length).toBeLessThan(250);
  expect([shown("a")?.at(-1), window("a")?.hasMore]).toEqual(["799", true]);

  engine.requests.length = 0;
  for (let page = 0; page < 20 && shown("a")?.[0] !== "8"; page++) await loadOlder(engine, "a");
  expect(shown("a")).toEqual(Array.from({ length: 792 }, (_, at) => `${at + 8}`));
  expect(engine.requests).toEqual([]);
  await loadOlder(engine, "a");
  expect(engine.requests.map(({ route }) => route.split("?")[1])).toEqual(["limit=60&before=8&beforeId=a-8"]);

  await openConversation(engine, "b");
  void openConversation(engine, "a");
  expect(window("a")?.items.length).toBe(60);
});

test("a forum keeps all of its posts while new ones come", async () => {
  const { engine, shown } = await setUp();
  engine.state.update((state) => ({
    ...state,
    conversations: byId(makeConversation("a", { type: "CHANNEL", format: "forum" })),
  }));
  await openConversation(engine, "a");
  setReadingLatest(engine, "a", true);
  for (let at = 13; at < 300; at++) await ingest(engine, { ...said("a", at), senderUserId: "anna" });
  expect(shown("a")).toHaveLength(289);
});

test("older messages that come when the oldest were let go leave no gap", async () => {
  const { engine, window, shown } = await setUp();
  engine.answers["GET /v2/conversations/a/messages"] = pageOf("a", [8, 9], true);
  await openConversation(engine, "a");
  setReadingLatest(engine, "a", true);
  for (let at = 10; at < 240; at++) await ingest(engine, said("a", at));
  let answer = (_: object) => {};
  engine.answers["GET /v2/conversations/a/messages"] = () => new Promise((resolve) => (answer = resolve));
  const older = loadOlder(engine, "a");
  await expect.poll(() => engine.requests.at(-1)?.route).toContain("before=8");
  for (let at = 240; at < 250; at++) await ingest(engine, { ...said("a", at), senderUserId: "anna" });
  answer(pageOf("a", [6, 7]));
  await older;
  const first = Number(shown("a")?.[0]);
  expect([first > 9, window("a")?.hasMore]).toEqual([true, true]);
  expect(shown("a")).toEqual(Array.from({ length: 250 - first }, (_, at) => `${first + at}`));
});

test("whoever reads further up keeps their place while messages arrive", async () => {
  const { engine, shown } = await setUp();
  await openConversation(engine, "a");
  setReadingLatest(engine, "a", false);
  for (let at = 13; at < 400; at++) await ingest(engine, said("a", at));
  expect(shown("a")?.[0]).toBe("11");
});

test("without the service, a conversation shows what it showed last and what waits to be sent", async () => {
  const { engine, window, shown } = await setUp();
  await openConversation(engine, "a");
  await openConversation(engine, "b");
  const away = new ApiError(0, "network", "Can't reach the server.");
  engine.answers["GET /v2/conversations/a/messages"] = away;
  engine.answers["GET /v2/conversations/b/messages"] = away;
  await openConversation(engine, "a");
  expect([shown("a"), window("a")?.historyReady]).toEqual([["11", "12"], false]);

  const preview = { items: [makeMessage("old", 1, { conversationId: "b", text: "old" })], hasMore: true };
  engine.state.update((state) => ({
    ...state,
    messages: { ...state.messages, b: { ...preview, preview: true } },
  }));
  const unsent = { conversationId: "b", text: "just written", serverTs: null, outgoing: true };
  await engine.store.putMessage(makeMessage("new", 20, unsent));
  await openConversation(engine, "b");
  expect([shown("b"), window("b")?.preview]).toEqual([["old", "just written"], true]);
});

test("a conversation that a busy service couldn't open opens as soon as it answers", async () => {
  const { engine, window, shown } = await setUp();
  const answers = [new ApiError(503, "busy", "The server is busy."), pageOf("a", [11, 12])];
  engine.answers["GET /v2/conversations/a/messages"] = () => answers.shift();
  await openConversation(engine, "a");
  await expect.poll(() => window("a")?.historyReady).toBe(true);
  expect([shown("a"), window("a")?.unreadAfter]).toEqual([["11", "12"], null]);
});

test("the service's greeting leaves what is being opened alone, and loads what couldn't be opened without it", async () => {
  const { engine, window, shown } = await setUp();
  const hello = () => WINDOWS.frames?.hello?.(engine, { t: "hello" } as never);
  const pages = () => engine.requests.filter(({ route }) => route.includes("/messages?")).length;
  const items = [21, 22].map((at) => makeMessage(`a-${at}`, at, { conversationId: "a", text: `${at}` }));
  const preview = { items, hasMore: true, preview: true };
  engine.state.update((state) => ({ ...state, messages: { a: preview } }));
  engine.answers["GET /v2/conversations/a/messages"] = new ApiError(0, "network", "Can't reach the server.");
  await openConversation(engine, "a");
  await vi.waitFor(() => expect(pages()).toBe(2));
  const opening = window("a")?.opening;
  await vi.waitFor(() => expect(readingPlace(engine).isReady).toBe(true));
  setReadingLatest(engine, "a", false);

  const missed = Array.from({ length: 60 }, (_, at) => at + 23);
  const counts = { last: null, lastMain: null, readUpTo: 22, unread: 60, mentions: 0 };
  engine.answers["GET /v2/messages/summary"] = { conversations: [{ conversationId: "a", ...counts }] };
  engine.answers["GET /v2/conversations/a/messages"] = ({ route }: { route: string }) =>
    route.includes("before=23") ? pageOf("a", [20, 21, 22], true) : pageOf("a", missed, true);
  await expect.poll(() => Promise.resolve(hello()).then(() => window("a")?.historyReady)).toBe(true);
  expect([window("a")?.opening, shown("a")?.slice(0, 4), pages()]).toEqual([
    opening,
    ["20", "21", "22", "23"],
    4,
  ]);
  expect(window("a")?.unreadAfter).toBe(22);

  const opened = openConversation(engine, "b");
  await hello();
  await opened;
  expect([pages(), window("b")?.historyReady]).toEqual([5, true]);
});

test.each([
  { place: "further up", first: 1, last: 22, detached: true },
  { place: "at the end", first: 1941, last: 2000, detached: false },
])("whoever comes back to 2,000 messages $place stays there", async ({ place, ...expected }) => {
  const { engine, window, shown } = await setUp();
  const texts = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, at) => from + at);
  const items = texts(5, 22).map((at) => makeMessage(`a-${at}`, at, { conversationId: "a", text: `${at}` }));
  for (const message of items) await engine.store.putMessage(message);
  engine.state.update((state) => ({ ...state, messages: { a: { items, hasMore: true, preview: true } } }));
  engine.answers["GET /v2/conversations/a/messages"] = ({ route }: { route: string }) => {
    const query = new URLSearchParams(route.split("?")[1]);
    if (query.has("around")) return pageOf("a", texts(1, 20));
    const last = Number(query.get("before") ?? 2001) - 1;
    return pageOf("a", texts(last - 59, last), true);
  };
  const opened = openConversation(engine, "a");
  setReadingLatest(engine, "a", place === "at the end");
  await opened;
  const { detached, historyReady } = window("a") ?? {};
  const [first, last] = [shown("a")?.[0], shown("a")?.at(-1)].map(Number);
  expect({ first, last, detached, historyReady }).toEqual({ ...expected, historyReady: true });
});

test("a page of nothing but replies brings the messages before it along", async () => {
  const { engine, window, shown } = await setUp();
  const reply = (at: number) => ({
    ...said("a", at),
    payload: { type: "text", text: `${at}`, threadRoot: "a-1" },
  });
  const replies = [reply(12), reply(11)];
  const next = { serverTs: 11, id: "a-11" };
  engine.answers["GET /v2/conversations/a/messages"] = ({ route }: { route: string }) =>
    route.includes("before")
      ? pageOf("a", [1, 2])
      : { messages: replies, changes: [], more: true, nextCursor: next };
  await openConversation(engine, "a");
  expect([shown("a"), window("a")?.hasMore]).toEqual([["1", "2", "11", "12"], false]);
});
