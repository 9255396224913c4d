/*
 * Plays a stranger, a careless client and a flooder against a running service, and checks that
 * others' conversations stay closed, intact and readable. Ada and Ben share a conversation with a
 * secret in it, and Eve has one of her own with Ben, from which she reaches for theirs. The tests
 * share these people and conversations, so messages of earlier tests are still there in later
 * ones. Whatever the tests provoke, the service's log must not have a line with "failed" at the
 * end.
 */
import { randomUUID } from "node:crypto";
import { afterAll, expect, test } from "vitest";
import { isJsonWithinLimits } from "../../contract/reading/json-limits";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, openDirect, post, say } from "../testing/talk";

const log: string[] = [];

const service = await serviceForFile({ log: (line) => log.push(line) });
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");
const eve = await newPerson(service, "Eve");
/** Ada's and Ben's conversation with a message in it, and Eve's own with Ben. */
const theirs = await openDirect(service, ada, ben);
const secret = await say(service, ada, theirs, "secret");
const own = await openDirect(service, eve, ben);
// Refusals are expected here, failures inside the service are not. This looks at the log of all
// tests together.
afterAll(() => expect(log.filter((line) => line.includes("failed"))).toEqual([]));

const send = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);

test("a stranger gets nothing out of a conversation, and nothing into it", async () => {
  const routes = [
    "GET /v1/conversations/:id",
    "GET /v1/conversations/:id/members",
    "GET /v1/conversations/:id/devices",
    "GET /v1/conversations/:id/photo",
    "GET /v2/conversations/:id/messages",
    "GET /v2/conversations/:id/message-collections?kind=pins",
    "GET /v2/messages/search?q=secret&conversationId=:id",
    "POST /v1/conversations/:id/join",
    "DELETE /v1/conversations/:id/members/:id",
  ];
  // The conversation's id also fills the place of a member's id. The answer is 404 and not 403,
  // which would confirm that the conversation exists.
  for (const route of routes) expect((await send(eve, route.replaceAll(":id", theirs))).status).toBe(404);
  expect((await post(service, eve, theirs, "hello")).status).toBe(404);
  expect((await ask(service, eve, "GET /v2/messages/search?q=secret")).messages).toEqual([]);
  // Gives the secret a thread. Without a reply in it, the empty thread below would prove nothing.
  await say(service, ben, theirs, { type: "text", text: "a secret reply", threadRoot: secret });
  // Eve may read this conversation, so only a check of where the message belongs can stop her.
  const around = await send(eve, `GET /v2/conversations/${own}/messages?around=${secret}`);
  expect(around.code).toBe("message_not_found");
  const thread = await ask(
    service,
    eve,
    `GET /v2/conversations/${own}/message-collections?kind=thread&root=${secret}`,
  );
  expect([thread.messages, thread.context]).toEqual([[], []]);
});

test.each<[string, { type: string; [member: string]: unknown }, object, string]>([
  ["an edit in another conversation", { type: "edit", target: "SECRET", text: "x" }, {}, "message_not_found"],
  ["a reaction there", { type: "reaction", target: "SECRET", emoji: "👍" }, {}, "message_not_found"],
  ["a reply there", { type: "text", text: "x", threadRoot: "SECRET" }, {}, "message_not_found"],
  ["a bot's box", { type: "text", text: "x", embeds: [{ title: "Ada" }] }, {}, "bots_only"],
  ["another name", { type: "text", text: "x", webhook: { name: "Ada" } }, {}, "bots_only"],
  ["an unknown kind", { type: "constructor" }, {}, "invalid_payload"],
  ["a deletion as a message", { type: "delete", target: "SECRET" }, { cls: "message" }, "invalid_payload"],
  ["a hidden message", { type: "text", text: "x" }, { audience: "self" }, "invalid_request"],
  ["nothing", { type: "text", text: " " }, {}, "empty_message"],
  ["an id that is a path", { type: "text", text: "x" }, { messageId: "../../x/y" }, "invalid_request"],
])("%s is refused", async (_, payload, more, code) => {
  // SECRET in a row stands for the id of Ada's message, put in here as target or threadRoot. The
  // third column of a row is merged into the request around the payload, and the fourth is the
  // expected code.
  const real = payload.target === "SECRET" ? { target: secret } : {};
  const thread = payload.threadRoot === "SECRET" ? { threadRoot: secret } : {};
  expect((await post(service, eve, own, { ...payload, ...real, ...thread }, more)).code).toBe(code);
});

test("only whoever wrote a message edits or deletes it", async () => {
  for (const control of [{ type: "edit", text: "x" }, { type: "delete" }]) {
    // Ben is in this conversation and sees the message, hence 403 where a stranger gets 404.
    expect((await post(service, ben, theirs, { ...control, target: secret })).status).toBe(403);
  }
});

test("nobody can make a conversation unreadable for others", async () => {
  // Written by hand, because JSON.stringify would turn an infinite number into null, whereas 1e999
  // in the text is parsed as Infinity. The message's text has half a surrogate pair and a null
  // character.
  const body = (sentAt: string) => ({
    method: "POST",
    headers: { authorization: `Bearer ${eve.token}`, "content-type": "application/json" },
    body: `{"conversationId":"${own}","messageId":"${randomUUID()}","cls":"message","sentAt":${sentAt},
      "payload":{"type":"text","text":"\\ud800\\u0000","location":{"lat":1,"lon":1,"accuracyM":1e999}}}`,
  });
  expect((await fetch(`${service.origin}/v2/messages`, body("1e999"))).status).toBe(400);
  // The infinite number inside the payload doesn't get the message refused, so what is handed out
  // later has to be readable in spite of it.
  expect((await fetch(`${service.origin}/v2/messages`, body("1"))).status).toBe(200);

  const sealed = { id: "a", key: "k", nonce: "n", sha256: "s", size: 1, name: "a" };
  const thumbnail = { ...sealed, mime: "image/png" };
  const file = { ...sealed, mime: "image/png", w: 1, h: 1, thumbnail };
  // A file has 16 plain values with its thumbnail, so a message has about 2,100 with its mentions,
  // and the 50 sent below have more than 100,000 together.
  const large = {
    type: "text",
    text: "x",
    attachments: Array(100).fill(file),
    mentions: Array(500).fill("u"),
  };
  for (let sent = 0; sent < 50; sent++) await say(service, eve, own, large);

  const read: string[] = [];
  let cursor = "";
  // Follows the cursor to the end, as a client would. Each page has to stay within the limits by
  // itself, however few messages then fit on it.
  do {
    const page = await ask(
      service,
      ben,
      `GET /v2/conversations/${own}/message-collections?kind=main${cursor}`,
    );
    expect(isJsonWithinLimits(page)).toBe(true);
    read.push(...page.messages.map(({ id }: { id: string }) => id));
    cursor = page.more ? `&before=${page.nextCursor.serverTs}&beforeId=${page.nextCursor.id}` : "";
  } while (cursor);
  // The 50 large ones and the odd one before them; the one that got 400 was never kept.
  expect(new Set(read).size).toBe(51);

  const page = await listen(service, ben);
  const heard = await page.drain();
  for (const frame of page.heard("queue")) expect(isJsonWithinLimits(frame)).toBe(true);
  // Ben's queue also holds what Ada wrote, so only this conversation is counted. Here a message
  // that came twice would show.
  expect(heard.filter(({ conversationId }) => conversationId === own)).toHaveLength(51);
  await page.close();
});

test("a page that talks nonsense over the socket is ignored", async () => {
  await say(service, ada, theirs, "for Ben");
  const [page, victim] = [await listen(service, eve), await listen(service, ben)];
  const waiting = await victim.next("queue");
  // Ben's numbers, which Eve's page then tries to acknowledge in his place.
  const ids = waiting.items.map(({ id }: { id: number }) => id);
  for (const frame of [
    { t: "typing", c: theirs, on: true },
    { t: "typing", c: { $ne: 1 }, on: 1 },
    { t: "ack", ids },
    { t: "ack", ids: [1.5, 1e300, "1"] },
    { t: "constructor" },
    { t: "auth", token: "another" },
  ]) {
    page.send(frame);
  }
  // The pong shows that the service still answers after the nonsense. It also gives a stray typing
  // notice time to arrive before its absence is checked.
  page.send({ t: "ping" });
  await page.next("pong");
  expect(victim.heard("typing")).toEqual([]);
  await victim.close();
  // Only the device itself takes something out of its queue.
  const back = await listen(service, ben);
  expect((await back.next("queue")).items).toEqual(waiting.items);
  for (const open of [page, back]) await open.close();
});

test("a flood is held back, and a huge request refused", async () => {
  const flooder = await newPerson(service, "Flo");
  const id = await openDirect(service, flooder, ben);
  // A new person has used up nothing yet: of 130 messages, 120 fit into the minute and 10 are
  // refused.
  const replies = await Promise.all(Array.from({ length: 130 }, () => post(service, flooder, id, "x")));
  const refused = replies.filter(({ status }) => status === 429);
  expect(refused).toHaveLength(10);
  expect(refused[0]?.retryAfter).toBeGreaterThan(0);
  // The title alone is as long as the longest request, so the body around it is over the limit.
  const huge = { type: "text", text: "x", title: "x".repeat(1024 * 1024) };
  expect((await post(service, ben, theirs, huge)).status).toBe(413);
});

test("who has read the future hasn't read what is written later", async () => {
  // Far beyond any clock in milliseconds, but still below the largest safe integer, so it is a
  // valid number.
  await say(service, ben, theirs, { type: "read", upTo: 9e15 });
  await say(service, ada, theirs, "later");
  const { conversations } = await ask(service, ben, "GET /v2/messages/summary");
  expect(conversations).toContainEqual(expect.objectContaining({ conversationId: theirs, unread: 1 }));
  const { changes } = await ask(service, ada, `GET /v2/conversations/${theirs}/messages`);
  // Others are told a time near the present instead of the one claimed; the second is a margin
  // between the clocks.
  expect(changes.at(-1).payload.upTo).toBeLessThan(Date.now() + 1000);
});
