/*
 * Runs webhooks against a real service over HTTP, both as signed-in people who look after them and
 * as an outside program that knows only an address. Each test makes its own community and usually
 * a webhook in its general channel, then posts or edits and reads the result back as a member
 * would. The service and Ada are shared by the whole file, so the tests keep apart through their
 * communities, not through a fresh service. Refusals are checked by status or code, which tell a
 * wrong address (404) from a right that has ended (403) and from too many posts (429).
 */
import { randomUUID } from "node:crypto";
import * as v from "valibot";
import { expect, test } from "vitest";
import { WebhookList, WebhookRecord } from "../../contract/communities/webhook-records";
import { readMessagePayload } from "../../contract/messages/message-payload";
import { buildRichContent } from "../../src/application/messages/rich/build";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, newRole, type TestCommunity } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

/**
 * Serves where a refusal is expected and its status or code is what the test looks at.
 */
const send = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);
/** As a program outside, which has nothing but an address. */
const sendOutside = (method: string, address: string, body: object) =>
  request(service.origin, `${method} ${address}`, body);

interface TestWebhook {
  webhook: WebhookRecord;
  place: string;
  address: string;
  channelId: string;
}

async function newWebhook(
  { orgId, channels }: TestCommunity,
  person = ada,
  channelId = channels.general ?? "",
): Promise<TestWebhook> {
  // The address can only be put together here, from the token in the answer to the creation. The
  // place is the route for managers, which needs a signed-in person instead of the token.
  const list = `/v1/orgs/${orgId}/channels/${channelId}/webhooks`;
  const { webhook, token } = await ask(service, person, `POST ${list}`, {});
  const read = v.parse(WebhookRecord, webhook);
  return {
    webhook: read,
    place: `${list}/${read.id}`,
    address: `/v1/webhooks/${read.id}/${token}`,
    channelId,
  };
}

async function lastMessage(person: Person, channelId: string) {
  const { messages, changes } = await ask(service, person, `GET /v2/conversations/${channelId}/messages`);
  // Takes the first message of the list. Its payload already shows the latest edit, while the
  // edits themselves come separately in changes.
  const [last] = messages;
  const payload = readMessagePayload(last.payload);
  return { ...last, payload, rich: payload && buildRichContent(payload), changes };
}

test("what a program posts reaches every member at once, and is there after a restart", async () => {
  const community = await newCommunity(service, ada, "Ben");
  const [ben] = community.members as [Person];
  const { webhook, address, channelId } = await newWebhook(community);
  // Ben has to be listening before the post goes out, or its arrival at once wouldn't be what is
  // tested.
  const page = await listen(service, ben);
  // The body tries to pass for Ben and to mention him and everybody. The expectations below show
  // that the words stay as plain text and that neither the name nor the mentions are taken over.
  const body = {
    content: "Build 12 is out. @Ben @everyone",
    username: "Ben",
    mentions: [ben.userId],
    mentionAll: true,
    embeds: [{ title: "Build 12", color: 5793266, fields: [{ name: "Took", value: "4 min" }], footer: null }],
    buttons: [{ label: "Open", url: "https://example.com/12" }],
  };
  const { status, body: posted } = await sendOutside("POST", address, body);
  expect([status, posted.channelId]).toEqual([200, channelId]);
  const [item] = (await page.next("queue")).items;
  expect(item).toMatchObject({ messageId: posted.id, senderUserId: webhook.id, senderDeviceId: "" });
  await page.close();

  // From here on everything is read after a restart, so it must come from what was stored and not
  // from memory.
  await service.restart();
  const last = await lastMessage(ben, channelId);
  expect(last).toMatchObject({ id: posted.id, mentionAll: false, payload: { text: body.content } });
  expect(last.payload?.mentions).toBeUndefined();
  // The name is the webhook's, not "Ben". The field "Took" has become part of the description, its
  // name in bold above its value, and the empty footer has left nothing behind.
  expect(last.rich).toEqual({
    webhook: { id: webhook.id, name: "New webhook", avatarRev: null },
    embeds: [{ title: "Build 12", description: "**Took**\n4 min", color: 5793266 }],
    buttons: [{ kind: "link", label: "Open", url: "https://example.com/12" }],
  });
  const { conversations } = await ask(service, ben, "GET /v2/messages/summary");
  const summary = conversations.find(
    ({ conversationId }: { conversationId: string }) => conversationId === channelId,
  );
  expect(summary).toMatchObject({ unread: 1, mentions: 0 });
});

test("a program changes its own messages, and what it leaves out stays", async () => {
  const community = await newCommunity(service, ada);
  const { address, channelId } = await newWebhook(community);
  // A second webhook in the same channel: its address is valid, yet the message has another
  // sender, so the edit below gets a 404.
  const other = await newWebhook(community);
  const first = { content: "Building…", embeds: [{ title: "Build 12" }] };
  const { body: posted } = await sendOutside("POST", address, first);
  const place = `/messages/${posted.id}`;

  expect((await sendOutside("PATCH", other.address + place, { content: "Hacked" })).status).toBe(404);
  expect((await sendOutside("PATCH", address + place, { content: "Done" })).status).toBe(200);
  const changed = await lastMessage(ada, channelId);
  expect(changed.payload).toMatchObject({ text: "Done", embeds: [{ title: "Build 12" }] });
  // There is just one change, since the refused edit left none. It carries the box too, although
  // the program sent only the new words.
  expect(changed.changes).toMatchObject([
    { payload: { type: "edit", target: posted.id, text: "Done", embeds: [{ title: "Build 12" }] } },
  ]);

  // Of nothing but boxes the words are the text, which searches find.
  await sendOutside("PATCH", address + place, { content: "" });
  const { payload } = await lastMessage(ada, channelId);
  expect(payload).toMatchObject({ text: "Build 12", textFromEmbeds: true });
  // The text now comes from the box, so it doesn't count as earlier content. With the box gone as
  // well, nothing is left to say and the edit is refused.
  const empty = await sendOutside("PATCH", address + place, { embeds: [] });
  expect(empty.code).toBe("empty_message");
});

test("an address ends with its webhook, its channel and the right of whoever was given it", async () => {
  const community = await newCommunity(service, ada, "Kim");
  const [kim] = community.members as [Person];
  const hello = { content: "Hello" };
  const statusOf = async ({ address }: TestWebhook) => (await sendOutside("POST", address, hello)).status;
  const role = await newRole(service, community, "Builders", ["webhooks.manage"], kim);

  const renewed = await newWebhook(community);
  // Renewing the token keeps the webhook's id but ends the old address: the same webhook answers
  // 404 to the old token and 200 to the new one.
  const { token } = await ask(service, ada, `POST ${renewed.place}/token`);
  expect(await statusOf(renewed)).toBe(404);
  expect(await statusOf({ ...renewed, address: `/v1/webhooks/${renewed.webhook.id}/${token}` })).toBe(200);

  const ended = await newWebhook(community);
  await ask(service, ada, `DELETE ${ended.place}`);
  expect(await statusOf(ended)).toBe(404);

  // Kim may make this webhook only through the role, and its address is tied to her. Once Ada
  // takes the role away, the token still matches but the right is gone, hence 403 and not 404.
  const kims = await newWebhook(community, kim);
  expect(await statusOf(kims)).toBe(200);
  await ask(service, ada, `DELETE /v1/roles/${role.id}/members/${kim.userId}`);
  expect(await statusOf(kims)).toBe(403);
  // The managers' route is closed to her as well, so losing the role ends both ways of posting.
  expect((await send(kim, `POST ${kims.place}/post`, hello)).status).toBe(403);

  const body = { name: "builds", kind: "PUBLIC", requestId: randomUUID() };
  const { channel } = await ask(service, ada, `POST /v1/orgs/${community.orgId}/channels`, body);
  const builds = await newWebhook(community, ada, channel.id);
  // Archiving and deleting differ on purpose in their answers: an archived channel still exists
  // and refuses with 403, while a deleted one leaves no webhook to be found.
  await ask(service, ada, `PATCH /v1/conversations/${channel.id}`, { archived: true });
  expect(await statusOf(builds)).toBe(403);
  await ask(service, ada, `DELETE /v1/conversations/${channel.id}`, { confirmName: "builds" });
  expect(await statusOf(builds)).toBe(404);
});

test("only those who look after webhooks see them, and nobody sees an address again", async () => {
  const community = await newCommunity(service, ada, "Max");
  const [max] = community.members as [Person];
  const { place, address } = await newWebhook(community);
  const list = place.slice(0, place.lastIndexOf("/"));
  expect((await send(max, `GET ${list}`)).status).toBe(403);
  const known = await ask(service, ada, `GET ${list}`);
  expect(v.parse(WebhookList, known)).toMatchObject({
    limit: 10,
    webhooks: [{ createdBy: { id: ada.userId } }],
  });
  const token = address.slice(address.lastIndexOf("/") + 1);
  // The whole answer is searched as text, so the token would be noticed under whatever field it
  // turned up.
  expect(JSON.stringify(known)).not.toContain(token);

  // One webhook exists already, so nine more reach the limit of 10 and the next request is the
  // eleventh.
  for (let count = 1; count < 10; count++) await ask(service, ada, `POST ${list}`, {});
  expect((await send(ada, `POST ${list}`, {})).code).toBe("limit_reached");
  // A voice channel has no place for webhooks, which shows as a 404 even to Ada, who may manage
  // them.
  const body = { name: "Lounge", kind: "PUBLIC", voice: true };
  const { channel } = await ask(service, ada, `POST /v1/orgs/${community.orgId}/channels`, body);
  const lounge = `/v1/orgs/${community.orgId}/channels/${channel.id}/webhooks`;
  expect((await send(ada, `POST ${lounge}`, {})).status).toBe(404);
});

test("a request that is sent again makes no second webhook and no second post", async () => {
  const community = await newCommunity(service, ada);
  const { place, channelId } = await newWebhook(community);
  const list = place.slice(0, place.lastIndexOf("/"));
  const again = { requestId: randomUUID() };
  const first = await ask(service, ada, `POST ${list}`, again);
  const second = await ask(service, ada, `POST ${list}`, again);
  expect(second.webhook.id).toBe(first.webhook.id);
  // Nobody has heard the first address.
  const hello = { content: "Hello" };
  // The repeated creation returned the same webhook, and the token in its second answer has to
  // open it.
  expect((await sendOutside("POST", `/v1/webhooks/${first.webhook.id}/${second.token}`, hello)).status).toBe(
    200,
  );

  // Both calls carry the same request id, so the second gets the first one's answer, with the same
  // id and time.
  const post = () => ask(service, ada, `POST ${place}/post`, { content: "Once", ...again });
  expect(await post()).toEqual(await post());
  const { messages } = await ask(service, ada, `GET /v2/conversations/${channelId}/messages`);
  // One is the "Hello" from the other webhook, the second is "Once", which was sent twice.
  expect(messages).toHaveLength(2);
});

test("a post in a forum has a title, which is its first line", async () => {
  const community = await newCommunity(service, ada);
  const { place, address, channelId } = await newWebhook(community);
  await ask(service, ada, `PATCH /v1/conversations/${channelId}`, { format: "forum" });
  expect((await send(ada, `POST ${place}/post`, { content: "Hi" })).code).toBe("title_required");
  const { body: posted } = await sendOutside("POST", address, { content: "Hi", thread_name: "News" });
  // Only a box is sent, so the words are rebuilt from the stored message. The title must be taken
  // off and put back exactly once, or the text would read "News" twice.
  await sendOutside("PATCH", `${address}/messages/${posted.id}`, { embeds: [{ title: "Box" }] });
  const last = await lastMessage(ada, channelId);
  expect(last.payload).toMatchObject({ title: "News", text: "News\n\nHi", embeds: [{ title: "Box" }] });
});

// Each body breaks one rule. The last has two boxes of 3001 characters, 6002 together, so it is
// their sum that counts.
test.each<[string, object]>([
  ["nothing", {}],
  ["too long a text", { content: "x".repeat(2001) }],
  ["an address that isn't safe", { embeds: [{ title: "x", url: "javascript:alert(1)" }] }],
  ["a button without a word", { content: "x", buttons: [{ url: "https://example.com" }] }],
  ["too much in all boxes", { embeds: [1, 2].map(() => ({ description: "x".repeat(3001) })) }],
])("%s is refused", async (_, body) => {
  const { address } = await newWebhook(await newCommunity(service, ada));
  // The webhook is new for each row, so neither request here comes near the limit on posts.
  expect((await sendOutside("POST", address, body)).status).toBe(400);
  // An emoji counts once.
  expect((await sendOutside("POST", address, { content: "🙂".repeat(2000) })).status).toBe(200);
});

test("a program that posts without end is held back", async () => {
  const { address } = await newWebhook(await newCommunity(service, ada));
  const post = () => sendOutside("POST", address, { content: "x" });
  // Thirty posts use up the allowance of one minute. Moving the service's clock on by that minute
  // frees it again without any real waiting.
  for (let count = 0; count < 30; count++) expect((await post()).status).toBe(200);
  expect((await post()).status).toBe(429);
  await service.pass(60_000);
  expect((await post()).status).toBe(200);
});
