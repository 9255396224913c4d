/*
 * Checks what reaches which device, and when, by running a service and listening on its sockets.
 * Most tests open pages with `listen`, cause something through `say` or `ask`, and then take the
 * next frame of a kind; the acknowledgements that a page sends decide what it gets afterwards.
 * Messages, receipts and read marks come as queue items, whereas presence and typing have frames
 * of their own. The service and Ada are shared by all tests, and Ben and the conversation `id` by
 * the first two. Pages are closed at the end of each test, so that no device stays connected into
 * the next.
 */
import * as v from "valibot";
import { expect, test, vi } from "vitest";
import { QueueItem } from "../../contract/messages/message-records";
import { Store } from "../store/store";
import { newPerson } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, openDirect, post, say, secondDevice } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");
const id = await openDirect(service, ada, ben);

type Item = v.InferOutput<typeof QueueItem>;
/**
 * Items without an event, such as receipts, and events without a text give undefined, so the
 * result is as long as the list of items.
 */
const saidIn = (items: Item[]) => items.map(({ payload }) => payload.event?.payload.text);

test("all devices hear of a message but the one that sent it, and the sender learns that it has arrived", async () => {
  const laptop = await secondDevice(service, ada);
  const [sending, other, receiving] = [
    await listen(service, ada),
    await listen(service, laptop),
    await listen(service, ben),
  ];
  // Once the queue is drained, whatever comes next is live. That's why `backlog` is expected to be
  // undefined below.
  for (const page of [sending, other, receiving]) await page.next("queue.drained");
  const messageId = await say(service, ada, id, "Hello");
  for (const page of [other, receiving]) {
    const { items, backlog } = await page.next("queue");
    expect(saidIn(v.parse(v.array(QueueItem), items))).toEqual(["Hello"]);
    expect(backlog).toBeUndefined();
    // Ben's acknowledgement is what counts as the arrival; the receipt that follows names him as
    // its sender.
    page.send({ t: "ack", ids: items.map((item: Item) => item.id) });
  }
  // Unlike the message itself, the receipt also goes to the device that sent the message.
  for (const page of [sending, other]) {
    const { items } = await page.next("queue");
    expect(v.parse(v.array(QueueItem), items)).toMatchObject([
      { kind: "receipt", messageId, senderUserId: ben.userId, payload: { status: "delivered" } },
    ]);
    page.send({ t: "ack", ids: items.map((item: Item) => item.id) });
  }

  // Read on one device is read on the other, and nowhere else.
  for (const mark of [
    { type: "read", upTo: 5 },
    { type: "read", upTo: 5, threadRoot: messageId },
  ]) {
    // Sent from the laptop with the audience "self", so Ada's first device gets it and Ben
    // doesn't.
    await say(service, laptop, id, mark, { audience: "self" });
    const { items } = await sending.next("queue");
    expect(items).toMatchObject([{ payload: { event: { payload: mark } } }]);
  }
  // `heard` also counts frames already taken with `next`, so the one frame here is "Hello":
  // neither of the read marks reached Ben.
  expect(receiving.heard("queue")).toHaveLength(1);
  for (const page of [sending, other, receiving]) await page.close();
});

test("nothing waits for a device that has never come: its page may have gone before it kept the keys", async () => {
  // This device exists from here on but doesn't connect until after "Early" has been sent.
  const laptop = await secondDevice(service, ben);
  await say(service, ada, id, "Early");
  const page = await listen(service, laptop);
  await page.next("queue.drained");
  // "Early" isn't kept for it. Having connected once, it does get "Late".
  expect(page.heard("queue")).toEqual([]);
  await say(service, ada, id, "Late");
  expect(saidIn((await page.next("queue")).items)).toEqual(["Late"]);
  await page.close();
});

test("a device that was away gets everything in pages and in order, without what is gone by then", async () => {
  const cleo = await newPerson(service, "Cleo");
  const talk = await openDirect(service, ada, cleo);
  // 110 messages don't fit on one page, so the rest has to be asked for; two pages hold them all.
  const texts = Array.from({ length: 110 }, (_, number) => `${number}`);
  const ids: string[] = [];
  for (const text of texts) ids.push(await say(service, ada, talk, text));
  // The message "3" is deleted while Cleo is away, so she is to get 109 of the 110 texts, and
  // "live" after them.
  await say(service, ada, talk, { type: "delete", target: ids[3] });
  await service.pass(60_000);

  const page = await listen(service, cleo);
  const first = await page.next("queue");
  expect(first.backlog).toBe(true);
  // New messages wait behind the old ones.
  await say(service, ada, talk, "live");
  // An acknowledgement with `backlog: true` brings the next page. "live" was written before it was
  // sent and still has to come at the very end.
  page.send({ t: "ack", ids: first.items.map((item: Item) => item.id), backlog: true });
  const second = await page.next("queue");
  const expected = texts.filter((text) => text !== "3").concat("live");
  // Keeps the items that have a text; events without one, such as the deletion, would otherwise
  // stand as undefined among the expected texts.
  const controls = (text?: unknown) => text !== undefined;
  expect(saidIn([...first.items, ...second.items]).filter(controls)).toEqual(expected);
  // The second page hasn't been acknowledged yet, so the queue doesn't count as drained.
  expect(page.heard("queue.drained")).toEqual([]);

  // What isn't acknowledged comes again, also over a connection that is made before the old one has ended.
  const back = await listen(service, cleo);
  // The second page was never acknowledged, so the new connection gets exactly the same items
  // while the old one is still open.
  expect((await back.next("queue")).items).toEqual(second.items);
  await page.close();
  const seen = second.items.map((item: Item) => item.id);
  back.send({ t: "ack", ids: seen, backlog: true });
  await back.next("queue.drained");
  await say(service, ada, talk, "still there");
  expect(saidIn((await back.next("queue")).items)).toEqual(["still there"]);
  await back.close();
});

// The fixed messageId makes the second attempt a repeat of the first. Had the failed one left the
// message behind, the repeat could pass for already done and Pia would get nothing.
test("a message that couldn't be queued wasn't taken, and goes out with the next attempt", async () => {
  const pia = await newPerson(service, "Pia");
  const talk = await openDirect(service, ada, pia);
  const more = { messageId: "the-same-message" };
  // Replaced on the prototype, so that the store the running service already holds fails as well.
  // It has to be restored before the second attempt.
  const numbers = vi.spyOn(Store.prototype, "nextNumber").mockImplementation(() => {
    throw new Error("the disk is full");
  });
  expect((await post(service, ada, talk, "Hello", more)).status).toBe(500);
  numbers.mockRestore();
  await say(service, ada, talk, "Hello", more);
  const page = await listen(service, pia);
  expect(saidIn((await page.next("queue")).items)).toEqual(["Hello"]);
  await page.close();
});

test("people who know each other hear who is there and who writes; strangers hear nothing", async () => {
  const [dan, eve] = [await newPerson(service, "Dan"), await newPerson(service, "Eve")];
  const talk = await openDirect(service, dan, ada);
  await say(service, dan, talk, "Hello");
  // Ada listens before Dan does, so that she hears him arrive. Her first presence frame is about
  // herself. Eve has no conversation with either of them.
  const [here, stranger] = [await listen(service, ada), await listen(service, eve)];
  const page = await listen(service, dan);
  const presence = { userId: dan.userId, online: true };
  expect(await here.next("presence")).toMatchObject({ userId: ada.userId });
  expect(await here.next("presence")).toMatchObject({ ...presence, presence: "online" });
  await ask(service, dan, "PUT /v1/users/me/presence", { mode: "dnd", until: null });
  expect(await here.next("presence")).toMatchObject({ ...presence, presence: "dnd" });

  const seen = async () => (await ask(service, ada, `GET /v1/conversations/${talk}`)).conversation.members;
  expect(await seen()).toContainEqual(expect.objectContaining({ id: dan.userId, presence: "dnd" }));
  await ask(service, dan, "PUT /v1/users/me/privacy", { lastSeen: "nobody" });
  await ask(service, dan, "PUT /v1/users/me/presence", { mode: "idle", until: null });
  // Dan is still connected, but with lastSeen at "nobody" Ada sees him as offline.
  expect(await seen()).toContainEqual(expect.objectContaining({ id: dan.userId, presence: "offline" }));
  await ask(service, dan, "PUT /v1/users/me/privacy", { lastSeen: "contacts" });

  page.send({ t: "typing", c: talk, on: true });
  // Dan's frame names only the conversation; the service adds who is typing.
  expect(await here.next("typing")).toEqual({ t: "typing", c: talk, u: dan.userId, on: true });
  // The typing frame was sent after Dan went idle, so a presence frame about that should have come
  // before it.
  expect(here.heard("presence").map((frame) => frame.presence)).not.toContain("idle");
  await page.close();
  expect(await here.next("presence")).toMatchObject({
    userId: dan.userId,
    online: false,
    presence: "offline",
  });
  // Eve may hear of herself, so only frames about other people would be wrong.
  expect(stranger.heard("presence").every(({ userId }) => userId === eve.userId)).toBe(true);
  expect(stranger.heard("typing")).toEqual([]);
  for (const open of [here, stranger]) await open.close();
});
