/** What happens to people's messages when service, network or machine let them down. */
import { expect, onTestFinished, test, vi } from "vitest";
import { MessagePage } from "../../../contract/messages/message-records";
import { type LivePerson, liveAccount } from "../../testing/two-people";
import { servePage } from "../account/testing/served-page";
import type { LocalMessage } from "../messages/local-message";
import { showNotification } from "../notifications/show-notification";
import { updatePreferences } from "../preferences/prefs";
import { ensureConversation, openDirectConversation } from "./conversations";
import type { Engine } from "./engine";
import { retryMessage, sendText } from "./messages/compose";
import { outboxSettled } from "./messages/outbox";
import { deleteForEveryone, editMessage, react, setPinned } from "./messages/own-changes";
import { openConversation } from "./messages/windows";
import { watchLines } from "./testing/lines";

// Without a factory every export becomes a spy that does nothing, and vitest lifts this call above
// the imports. The test with 500 messages reads the recorded calls.
vi.mock("../notifications/show-notification");

/**
 * The tests below share this page and use names that don't repeat, so that no test meets an
 * account of another.
 */
const page = servePage();

const HOUR = 60 * 60_000;
const DAY = 24 * HOUR;

/**
 * Polls every 10 ms until the check stops throwing or rejecting, for at most 100 seconds. A check
 * has to contain an `expect`: one that merely returns false would count as passed.
 */
const soon = <Value>(check: () => Value) => vi.waitFor(check, { timeout: 100_000, interval: 10 });

/**
 * Signs the people in one after another, so the first name gets the first line that `watchLines`
 * records and the second name `lines[1]`. The cast assumes at least two names and isn't checked.
 * Both engines have to know the conversation before they open it, and open it before `shownIn`
 * finds anything.
 */
async function talking(...names: string[]) {
  const people: LivePerson[] = [];
  for (const name of names) people.push(await liveAccount(page.service, name));
  const [one, other] = people as [LivePerson, LivePerson];
  const id = await openDirectConversation(one.engine, other.userId);
  for (const { engine } of people) {
    await ensureConversation(engine, id);
    await openConversation(engine, id);
  }
  return { one, other, id };
}

/**
 * Reads what the state shows, not what the store holds. A conversation that isn't open gives an
 * empty list, so a polled check fails and is tried again instead of breaking on undefined.
 */
const shownIn = ({ state }: Engine, id: string) => state.get().messages[id]?.items ?? [];
const textsIn = (engine: Engine, id: string) => shownIn(engine, id).map(({ text }) => text);
const statusesIn = (engine: Engine, id: string) => shownIn(engine, id).map(({ status }) => status);
/**
 * The cast hides undefined, so wait until the text is shown before handing the result on. Of equal
 * texts the first one is found.
 */
const find = (engine: Engine, id: string, text: string) =>
  shownIn(engine, id).find((message) => message.text === text) as LocalMessage;

/** The service comes back at another address, and the pages don't wait until they would try again by themselves. */
async function restartService(...people: LivePerson[]) {
  // The order matters: the origin is read after the restart because it has changed by then, and
  // the window needs the new one before the sockets connect again.
  await page.service.restart();
  window.happyDOM?.setURL(`${page.service.origin}/`);
  for (const { engine } of people) engine.socket.reconnectNow();
}

test("the service dies after taking a message and before answering", async () => {
  const { one, other, id } = await talking("Ada", "Ben");
  // The message arrives and only its answer is lost, so the sender can't tell this from a message
  // that never arrived.
  page.service.trouble({ kind: "cut", path: "/v2/messages" });
  await sendText(one.engine, id, "one");
  await sendText(one.engine, id, "two");
  // The recorded error proves that the cut has happened. Restarting earlier could let "one"
  // through undisturbed, and "two" must still be waiting behind it.
  await soon(async () => expect((await one.engine.store.outbox())[0]?.lastError).toBeTruthy());
  expect(statusesIn(one.engine, id)[1]).toBe("SENDING");
  await restartService(one, other);
  // Comparing the whole list also catches a repeated delivery: ["one", "one", "two"] would fail.
  await soon(() => expect(textsIn(other.engine, id)).toEqual(["one", "two"]));
  await soon(() => expect(statusesIn(one.engine, id)).toEqual(["DELIVERED", "DELIVERED"]));
  expect(textsIn(one.engine, id)).toEqual(["one", "two"]);
});

test("a message that failed stays in sight, in its place, until it is sent again", async () => {
  const { one, other, id } = await talking("Vic", "Wim");
  // A 403 ends in FAILED with the service's own words as the error text, while the 503 in later
  // tests is tried again. Without `times` the refusal is used up by one request, so "second"
  // passes on the same path.
  page.service.trouble({
    kind: "refuse",
    path: "/v2/messages",
    status: 403,
    code: "no",
    message: "Not now.",
  });
  await sendText(one.engine, id, "first");
  await soon(() =>
    expect(find(one.engine, id, "first")).toMatchObject({ status: "FAILED", errorText: "Not now." }),
  );
  await sendText(one.engine, id, "second");
  await soon(() => expect(textsIn(other.engine, id)).toEqual(["second"]));
  // The array is built before the loop begins, so the restart has already happened when the first
  // engine is checked. The failed message has to keep its place both in the running page and in
  // one that reads it from the store.
  for (const engine of [one.engine, await one.restart()]) {
    await openConversation(engine, id);
    await soon(() => expect(textsIn(engine, id)).toEqual(["first", "second"]));
  }
  // Sending it again moves it to the end for both people, from ["first", "second"] to ["second",
  // "first"], because the other one receives it last.
  await retryMessage(one.engine, find(one.engine, id, "first").id);
  await soon(() => expect(textsIn(other.engine, id)).toEqual(["second", "first"]));
  await soon(() => expect(textsIn(one.engine, id)).toEqual(["second", "first"]));
});

test("what is written quickly never changes its order while it goes out", async () => {
  const { one, id } = await talking("Xan", "Yan");
  // Collects each order that was on screen after a state change, even for a moment. "abc" is a
  // beginning of "abcdefgh" and passes, as does the empty list, while "acb" would remain in the
  // filtered result.
  const orders = new Set<string>();
  one.engine.state.subscribe(() => orders.add(textsIn(one.engine, id).join("")));
  for (const text of "abcdefgh") await sendText(one.engine, id, text);
  // The two sets are equal when there is at least one message and no status other than DELIVERED.
  await soon(() => expect(new Set(statusesIn(one.engine, id))).toEqual(new Set(["DELIVERED"])));
  expect([...orders].filter((order) => !"abcdefgh".startsWith(order))).toEqual([]);
});

test("the socket breaks again and again in the middle of a burst", async () => {
  const { one, other, id } = await talking("Cleo", "Dan");
  const texts = Array.from({ length: 100 }, (_, number) => `${number}`);
  // The line is broken at 0, 15, 30 and so on up to 90 shown messages, so at most seven times for
  // 100 of them. The test asks for at least six.
  let breaks = 0;
  const stop = other.engine.state.subscribe(() => {
    if (shownIn(other.engine, id).length < breaks * 15) return;
    // Counted before reconnecting, so that a state change caused by the reconnect is measured
    // against the next threshold and doesn't break the line again at once.
    breaks += 1;
    other.engine.socket.reconnectNow();
  });
  for (const text of texts) await sendText(one.engine, id, text);
  await soon(() => expect(textsIn(other.engine, id)).toEqual(texts));
  stop();
  expect(breaks).toBeGreaterThan(5);
  await soon(() => expect(new Set(statusesIn(one.engine, id))).toEqual(new Set(["DELIVERED"])));
  expect(textsIn(one.engine, id)).toEqual(texts);
});

test("the laptop sleeps for an hour, and its line has died without a word", async () => {
  // Has to come before the accounts, or their lines would be opened unwatched.
  const lines = watchLines();
  // Intervals and the date are faked before the engines start, so that their heartbeats run on the
  // fake clock. `setTimeout` stays real, and the fake clock also moves along with real time.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const { one, other, id } = await talking("Eve", "Fay");
  lines[1]?.fallSilent();
  await sendText(one.engine, id, "Are you there?");
  await sendText(one.engine, id, "Hello?");
  await outboxSettled(one.engine);
  // This moves the date without firing the intervals that would have been due, just as in a
  // machine that sleeps. They run when the timers are advanced below.
  vi.setSystemTime(Date.now() + HOUR);
  await sendText(other.engine, id, "I was asleep");
  // The next heartbeat notices the silence.
  vi.advanceTimersByTime(25_000);
  const all = ["Are you there?", "Hello?", "I was asleep"];
  await soon(() => expect([textsIn(one.engine, id), textsIn(other.engine, id)]).toEqual([all, all]));
  expect(other.engine.state.get().connection).toBe("online");
});

// The service's time is moved, not the machine's: a service one day ahead makes this clock slow,
// and one day behind makes it fast.
test.each([
  ["slow", DAY, "Gil", "Hal"],
  ["fast", -DAY, "Ida", "Jon"],
])("the machine's clock is a day %s", async (_, ahead, name, friend) => {
  const { one, other, id } = await talking(name, friend);
  await sendText(one.engine, id, "before");
  await soon(() => expect(textsIn(other.engine, id)).toEqual(["before"]));
  await page.service.pass(ahead);
  // The next case uses the same service, so the shift is taken back even if this one fails.
  onTestFinished(() => page.service.pass(-ahead));
  const texts = ["before"];
  for (const [person, text] of [
    [one, "first"],
    [other, "second"],
    [one, "third"],
  ] as const) {
    texts.push(text);
    // With a slow clock "first" has got the service's time, a day ahead of the machine. Placing
    // "second" by the machine's time alone would put it above "first", in the writer's own window.
    await sendText(person.engine, id, text);
    // Also before the service has told its time.
    expect(textsIn(person.engine, id)).toEqual(texts);
    await soon(() => expect([textsIn(one.engine, id), textsIn(other.engine, id)]).toEqual([texts, texts]));
  }
  expect(other.engine.state.get().local[id]).toMatchObject({ lastPreview: "third" });
});

test("two devices of one person change the same message at once, and everybody ends with the same", async () => {
  const { one, other, id } = await talking("Kim", "Leo");
  const second = await one.secondDevice();
  await openConversation(second.engine, id);
  await sendText(one.engine, id, "Lunch?");
  const engines = [one.engine, second.engine, other.engine];
  await soon(() =>
    expect(engines.map((engine) => textsIn(engine, id))).toEqual(engines.map(() => ["Lunch?"])),
  );
  // Each round starts from whatever each device shows at that moment and doesn't wait for the
  // other device, so edits and reactions cross on their way.
  for (let round = 0; round < 10; round++) {
    await Promise.all(
      [one, second].map(async ({ engine }, device) => {
        const [message] = shownIn(engine, id);
        if (!message) return;
        await editMessage(engine, message, `Lunch at ${device + 1}?`);
        await react(engine, message, "👍");
      }),
    );
  }
  await soon(async () => {
    // While a change still waits in an outbox, the service's version isn't final. Whether "Lunch
    // at 1?" or "Lunch at 2?" wins and whether the reaction remains is left open, so the expected
    // result is read from the service on every attempt.
    for (const { engine } of [one, second]) expect(await engine.store.outbox()).toEqual([]);
    const { messages, changes } = await one.engine.api.json(
      "GET",
      `/v2/conversations/${id}/messages`,
      MessagePage,
    );
    const text = messages[0]?.payload.text;
    const isLiked = changes.some(({ payload }) => payload.type === "reaction");
    const expected = { text, reactions: isLiked ? { "👍": [one.userId] } : {} };
    for (const engine of engines) expect(shownIn(engine, id)).toMatchObject([expected]);
  });
});

test("what somebody changes back while the answer to the first change is lost stays changed back", async () => {
  const { one, other, id } = await talking("Bob", "Cat");
  await sendText(one.engine, id, "Important");
  await soon(() => expect(textsIn(other.engine, id)).toEqual(["Important"]));
  await outboxSettled(one.engine);
  const isPinned = ({ engine }: LivePerson) => find(engine, id, "Important").pinned;
  page.service.trouble({ kind: "cut", path: "/v2/messages" });
  await setPinned(one.engine, find(one.engine, id, "Important"), true);
  // Seeing the pin at the other person's proves that the service took it, although its sender
  // still holds it in the outbox as unanswered.
  await soon(() => expect(isPinned(other)).toBe(true));
  await setPinned(other.engine, find(other.engine, id, "Important"), false);
  await outboxSettled(other.engine);
  await one.engine.socket.idle();
  one.engine.socket.reconnectNow();
  // An empty outbox means that the repeated pin has been answered. From then on, an unpinned
  // message shows that the repetition didn't undo the later change.
  await soon(async () => expect(await one.engine.store.outbox()).toEqual([]));
  await soon(() => expect(isPinned(one)).toBe(false));
});

test("somebody's first message isn't held up by a service that stumbles over it", async () => {
  // `talking` isn't used here because it would make the conversation known to the receiver
  // beforehand. The refused path is that of the conversation, not that of the message.
  const one = await liveAccount(page.service, "Dot");
  const other = await liveAccount(page.service, "Edd");
  const id = await openDirectConversation(one.engine, other.userId);
  page.service.trouble({ kind: "refuse", path: `/v1/conversations/${id}`, status: 503, code: "busy" });
  await sendText(one.engine, id, "Hello");
  await soon(() =>
    expect(other.engine.state.get().local[id]).toMatchObject({ unread: 1, lastPreview: "Hello" }),
  );
});

test("changes made without a network show again after a crash, and reach the others", async () => {
  const { one, other, id } = await talking("Mia", "Ned");
  for (const text of ["one", "two", "three"]) await sendText(one.engine, id, text);
  await soon(() => expect(textsIn(other.engine, id)).toEqual(["one", "two", "three"]));
  // Without this wait, some of the four refusals below could hit the three messages instead of the
  // changes to them.
  await outboxSettled(one.engine);
  page.service.trouble({ kind: "refuse", path: "/v2/messages", times: 4, status: 503, code: "down" });
  await editMessage(one.engine, find(one.engine, id, "one"), "uno");
  await deleteForEveryone(one.engine, find(one.engine, id, "two"));
  await react(one.engine, find(one.engine, id, "three"), "👍");
  await sendText(one.engine, id, "four");
  // "four" is deleted before it could get out and leaves no trace, while "two", which the other
  // person already has, stays as an entry with empty text.
  await deleteForEveryone(one.engine, find(one.engine, id, "four"));
  const restarted = await one.restart();
  await openConversation(restarted, id);
  await soon(() => expect(textsIn(restarted, id)).toEqual(["uno", "", "three"]));
  await soon(() => expect(textsIn(other.engine, id)).toEqual(["uno", "", "three"]));
  for (const engine of [restarted, other.engine]) {
    await soon(() => expect(find(engine, id, "three").reactions).toEqual({ "👍": [one.userId] }));
  }
});

test("500 messages arrive at once: all of them, in order, with one notice and the right count", async () => {
  vi.spyOn(document, "hasFocus").mockReturnValue(false);
  updatePreferences({ notifications: true });
  const { one, other, id } = await talking("Ola", "Pat");
  other.engine.stop();
  const texts = Array.from({ length: 500 }, (_, number) => `${number}`);
  for (const [number, text] of texts.entries()) {
    // Nobody writes that much in a minute.
    if (number % 100 === 99) {
      // Before messages 99, 199 and so on, what was written so far has to be out. Only then does
      // the minute that passes lie between one hundred and the next.
      await outboxSettled(one.engine);
      await page.service.pass(60_000);
    }
    await sendText(one.engine, id, text);
  }
  await outboxSettled(one.engine);
  const back = await other.restart();
  // Keeps each unread count that was shown, so a passing 501 would be caught by the maximum even
  // if the count were corrected afterwards.
  const counts = new Set<number>();
  back.state.subscribe(() => counts.add(back.state.get().local[id]?.unread ?? 0));
  await soon(async () => {
    // The limit lies above 500, so that messages stored twice would show up as well.
    const received = await back.store.latestMessages(id, 1000);
    expect(received.map(({ text }) => text)).toEqual(texts);
  });
  await soon(() => expect(back.state.get().local[id]).toMatchObject({ unread: 500, lastPreview: "499" }));
  // The listeners hear of it a moment later.
  await soon(() => expect(Math.max(...counts)).toBe(500));
  await soon(() => expect(vi.mocked(showNotification).mock.calls.map(([{ body }]) => body)).toEqual(["499"]));
});

test("what nobody can read holds up nothing, and shows that something was said", async () => {
  const lines = watchLines();
  const { one, other, id } = await talking("Ria", "Sam");
  // Builds a queue item whose envelope and inner message agree about sender and conversation, so
  // that just the kind, class or payload given by the caller is unusual.
  const event = (messageId: string, cls: string, payload: object) => {
    const said = { conversationId: id, senderUserId: one.userId, senderDeviceId: "", sentAt: 1, serverTs: 1 };
    const message = { ...said, id: messageId, cls, payload, mentionAll: false, importedBy: null };
    return { ...said, kind: "message", messageId, createdAt: 1, expiresAt: 1, payload: { event: message } };
  };
  const items = [
    "no item",
    { ...event("message-1", "message", {}), id: 90_001, kind: "hologram" },
    { ...event("message-2", "message", { type: "text", text: "x".repeat(100_001) }), id: 90_002 },
    { ...event("message-3", "message", { type: "telepathy" }), id: 90_003 },
    { ...event("message-4", "control", { type: "telepathy", target: "message-3" }), id: 90_004 },
    { id: 90_005, kind: "message" },
  ];
  // In turn: no string at all, no JSON, a JSON string just over 5 MiB, an object of an unknown
  // type, and JSON that is no object. They come before the queue, which must still be heard
  // afterwards.
  for (const frame of [5, "no JSON", `"${"x".repeat(5 * 1024 * 1024)}"`, '{"t":"hologram"}', "[]"]) {
    lines[1]?.hear(frame);
  }
  lines[1]?.hear(JSON.stringify({ t: "queue", items }));
  // Three of the six items leave a placeholder and the others nothing. This ordinary message shows
  // that the line still works after all of them.
  await sendText(one.engine, id, "Did you get that?");
  const newer = "This message was sent from a newer version of Vantro and can't be shown here.";
  await soon(() => expect(textsIn(other.engine, id)).toEqual([newer, newer, newer, "Did you get that?"]));
});

test("whose devices have a message still shows after a crash", async () => {
  const { one, id } = await talking("Vera", "Will");
  await sendText(one.engine, id, "Hello");
  await soon(() => expect(statusesIn(one.engine, id)).toEqual(["DELIVERED"]));
  const restarted = await one.restart();
  await soon(() => expect(restarted.state.get().connection).toBe("online"));
  await openConversation(restarted, id);
  // Checked at once and without polling, so the status has to be right as soon as the conversation
  // opens.
  expect(statusesIn(restarted, id)).toEqual(["DELIVERED"]);
});

test("a message goes out once, although its answer was lost and the page then crashed", async () => {
  const { one, other, id } = await talking("Tom", "Una");
  page.service.trouble({ kind: "cut", path: "/v2/messages" });
  await sendText(one.engine, id, "once");
  await sendText(one.engine, id, "twice");
  // The other person has "once" while its sender still lacks the answer, which is the moment at
  // which the crash has to come. A second "once" would fail the comparison after the restart.
  await soon(() => expect(textsIn(other.engine, id)).toEqual(["once"]));
  const restarted = await one.restart();
  await openConversation(restarted, id);
  await soon(() => expect(textsIn(other.engine, id)).toEqual(["once", "twice"]));
  await soon(() => expect(statusesIn(restarted, id)).toEqual(["DELIVERED", "DELIVERED"]));
});
