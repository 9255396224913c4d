/*
 * Plays through conversations over HTTP and live sockets: who leads a group, how a request to
 * write runs its course, what shows of people's presence, and whom blocks and personal settings
 * keep out. All tests use one service and the same Ada, Ben and Eve, while those whose settings
 * would disturb others are mostly made on the spot. To show that something was not sent, a test
 * has a ping answered first and then looks at what the page has heard.
 */
import * as v from "valibot";
import { expect, test } from "vitest";
import { Conversation } from "../../contract/conversations/conversation-records";
import { tinyJpeg } from "../../contract/pictures/testing/pictures";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, openDirect, post, say } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");
const eve = await newPerson(service, "Eve");

/**
 * Returns the status and body as they are, which the tests use where a refusal is expected.
 */
const send = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);
/**
 * Parsing against the contract makes each listing also a check that the service sends
 * conversations in the agreed shape.
 */
const conversationsOf = async (person: Person) =>
  v.parse(v.array(Conversation), (await ask(service, person, "GET /v1/conversations")).conversations);
const idsOf = async (person: Person) => (await conversationsOf(person)).map(({ id }) => id);

test("a group is led by whoever made it, and never stays without somebody", async () => {
  const body = { name: "Lunch", memberIds: [ben.userId] };
  const { conversation } = await ask(service, ada, "POST /v1/conversations/group", body);
  const group = `/v1/conversations/${conversation.id}`;
  // Eve listens before she is in the group, so that the news of her being added can't be missed.
  const page = await listen(service, eve);

  // Ben is an ordinary member, so he can neither rename the group, nor add anybody, nor put out
  // the one who leads it.
  expect((await send(ben, `PATCH ${group}`, { name: "Mine" })).status).toBe(403);
  expect((await send(ben, `PUT ${group}/members/${eve.userId}`, { role: "MEMBER" })).status).toBe(403);
  expect((await send(ben, `DELETE ${group}/members/${ada.userId}`)).status).toBe(403);

  await ask(service, ada, `PATCH ${group}`, { name: "Dinner" });
  await ask(service, ada, `PUT ${group}/members/${eve.userId}`, { role: "MEMBER" });
  expect(await page.next("conv.updated")).toEqual({ t: "conv.updated", conversationId: conversation.id });
  const seen = (await conversationsOf(eve)).find(({ id }) => id === conversation.id);
  expect(seen).toMatchObject({ name: "Dinner", memberCount: 3, canManage: false, canPost: true });

  await ask(service, ada, `DELETE ${group}/members/${ada.userId}`);
  // Having left, Ada is a stranger to the group. Strangers get 404 and not 403, as if it didn't
  // exist.
  expect((await send(ada, `GET ${group}`)).status).toBe(404);
  // Ada was the only one leading, so the lead has passed to Ben. He can now remove a member, which
  // he was refused above.
  expect((await ask(service, ben, `GET ${group}`)).conversation.canManage).toBe(true);
  await ask(service, ben, `DELETE ${group}/members/${eve.userId}`);
  expect(await idsOf(eve)).not.toContain(conversation.id);
  await page.close();
});

test("a group's picture is a picture, and changes with each new one", async () => {
  const body = { name: "Photos", memberIds: [ben.userId] };
  const { conversation } = await ask(service, ada, "POST /v1/conversations/group", body);
  // Uses fetch directly because the body is raw bytes and not JSON.
  const put = (body: Uint8Array<ArrayBuffer>) =>
    fetch(`${service.origin}/v1/conversations/${conversation.id}/photo`, {
      method: "PUT",
      headers: { authorization: `Bearer ${ada.token}` },
      body,
    });
  // The request names no content type, so the refusal has to come from the bytes themselves.
  expect((await put(new TextEncoder().encode("<svg onload='x'>"))).status).toBe(400);
  const revisions: unknown[] = [];
  for (const bytes of [tinyJpeg(1), tinyJpeg(2)]) {
    expect((await put(bytes)).status).toBe(200);
    // Read from Ben's list, since the other members are the ones who must notice that there is a
    // new picture.
    revisions.push((await conversationsOf(ben)).find(({ id }) => id === conversation.id)?.photoRev);
  }
  // Two different revisions, so a page that keeps the old picture can tell that it is out of date.
  expect(new Set(revisions).size).toBe(2);
  const headers = { authorization: `Bearer ${ben.token}` };
  const photo = await fetch(`${service.origin}/v1/conversations/${conversation.id}/photo`, { headers });
  expect(photo.headers.get("content-type")).toBe("image/jpeg");
  expect(new Uint8Array(await photo.arrayBuffer())).toEqual(tinyJpeg(2));
});

test("whoever has to ask says little, and learns nothing until they are accepted", async () => {
  const shy = await newPerson(service, "Shy");
  await ask(service, shy, "PUT /v1/users/me/messaging", { dmPolicy: "connections" });
  const [asking, asked] = [await listen(service, ada), await listen(service, shy)];
  const id = await openDirect(service, ada, shy);
  // Three messages use up what a request allows. The fourth, below, is refused with 403.
  for (const text of ["Hello", "Are you there?", "Please"]) await say(service, ada, id, text);
  expect((await post(service, ada, id, "Answer me")).status).toBe(403);
  const described = async (person: Person) =>
    (await ask(service, person, `GET /v1/conversations/${id}`)).conversation;
  // The empty object stands for Ada herself and matches anything. Shy has a page open at this
  // moment, yet is shown as offline to somebody not accepted.
  expect(await described(ada)).toMatchObject({
    canPost: false,
    request: { incoming: false, sent: 3, limit: 3 },
    members: [{}, { id: shy.userId, online: false }],
  });
  expect(await described(shy)).toMatchObject({ canPost: true, request: { incoming: true } });

  // Neither that it arrived, nor that somebody reads it or writes.
  const { items } = await asked.next("queue");
  asked.send({ t: "ack", ids: items.map((item: { id: number }) => item.id) });
  asked.send({ t: "typing", c: id, on: true });
  // After confirming and typing, this is the third sign of life that Ada must not receive.
  await say(service, shy, id, { type: "read", upTo: Date.now() });
  asked.send({ t: "ping" });
  // The pong comes after the service has taken in the earlier messages of the same socket, so the
  // lists below aren't empty merely because it was too soon.
  await asked.next("pong");
  expect([asking.heard("queue"), asking.heard("typing")]).toEqual([[], []]);
  expect(asking.heard("presence").some(({ userId }) => userId === shy.userId)).toBe(false);

  await ask(service, shy, `POST /v1/conversations/${id}/request`, { action: "decline" });
  expect(await idsOf(shy)).not.toContain(id);
  // Declining takes the request out of Shy's list, but for Ada it goes on as pending. She isn't
  // told that she was turned down.
  expect(await described(ada)).toMatchObject({ request: { state: "pending", sent: 3 } });

  // To look at it again accepts nothing; to write does.
  await openDirect(service, shy, ada);
  expect(await described(shy)).toMatchObject({ request: { incoming: true } });
  expect(await described(ada)).toMatchObject({ canPost: false, request: { sent: 3 } });
  // Writing back is what accepts. The request is gone for Ada, and with it the limit of three
  // messages.
  await say(service, shy, id, "Yes?");
  expect(await described(ada)).toMatchObject({ canPost: true, request: null });
  for (const page of [asking, asked]) await page.close();
});

test("people of one community see each other there also in a conversation that one of them asks for", async () => {
  const host = await newPerson(service, "Host");
  const { members } = await newCommunity(service, host, "Mia");
  const [mia = host] = members;
  await ask(service, mia, "PUT /v1/users/me/messaging", { dmPolicy: "connections" });
  const page = await listen(service, mia);
  const id = await openDirect(service, host, mia);
  await say(service, host, id, "Hello");
  const { conversation } = await ask(service, host, `GET /v1/conversations/${id}`);
  // The request is still pending, as in the test above, but here Mia shows as online, because the
  // two share a community.
  expect(conversation).toMatchObject({
    request: { state: "pending" },
    members: [{}, { id: mia.userId, online: true }],
  });
  await page.close();
});

test("nobody finds a conversation in which nobody has said anything to them", async () => {
  const [uma, tom] = [await newPerson(service, "Uma"), await newPerson(service, "Tom")];
  await ask(service, tom, "PUT /v1/users/me/privacy", { lastSeen: "contacts" });
  const page = await listen(service, tom);
  const id = await openDirect(service, uma, tom);
  // Tom has a page open and shows himself to contacts only. A conversation opened without a word
  // doesn't make Uma one of them.
  expect((await ask(service, uma, `GET /v1/users/${tom.userId}`)).user.online).toBe(false);
  const typing = await listen(service, uma);
  typing.send({ t: "typing", c: id, on: true });
  typing.send({ t: "ping" });
  // First Uma's pong shows that her typing was taken in, then Tom's pong below that anything sent
  // on to him would have arrived. Either one alone would leave a gap.
  await typing.next("pong");
  expect(await idsOf(uma)).toContain(id);
  expect(await idsOf(tom)).not.toContain(id);
  page.send({ t: "ping" });
  await page.next("pong");
  expect([page.heard("conv.updated"), page.heard("typing")]).toEqual([[], []]);

  // He looks at it as well, and still she is the one who has to ask.
  await ask(service, tom, "PUT /v1/users/me/messaging", { dmPolicy: "connections" });
  await openDirect(service, tom, uma);
  // No request exists as long as nothing has been said, although Tom's setting now demands one.
  expect((await ask(service, tom, `GET /v1/conversations/${id}`)).conversation.request).toBeNull();
  await say(service, uma, id, "Hello");
  const { conversation } = await ask(service, tom, `GET /v1/conversations/${id}`);
  // The first message makes the request, by the setting that holds when it is sent and not when
  // the conversation was opened. Tom having opened it too doesn't count as acceptance.
  expect(conversation.request).toMatchObject({ incoming: true, sent: 1 });
  await Promise.all([page.close(), typing.close()]);
});

test("messages of a blocked person don't arrive, and that person isn't told", async () => {
  const id = await openDirect(service, eve, ben);
  await say(service, eve, id, "Hello");
  const page = await listen(service, ben);
  await page.drain();
  // Takes "Hello" off the page, so that the next queue event awaited is one from after the block.
  await page.next("queue");
  await ask(service, ben, "POST /v1/blocks", { userId: eve.userId });
  await say(service, eve, id, "Can you hear me?");
  const textsOf = async (person: Person) =>
    (await ask(service, person, `GET /v2/conversations/${id}/messages`)).messages.map(
      ({ payload }: { payload: { text: string } }) => payload.text,
    );
  // Eve sees her message as sent, with nothing to show that Ben didn't get it.
  expect(await textsOf(eve)).toEqual(["Can you hear me?", "Hello"]);
  expect(await textsOf(ben)).toEqual(["Hello"]);

  await ask(service, ben, `DELETE /v1/blocks/${eve.userId}`);
  expect((await ask(service, ben, "GET /v1/blocks")).userIds).toEqual([]);
  await say(service, eve, id, "And now?");
  const { items } = await page.next("queue");
  // The list must hold exactly this one item. What Eve wrote during the block isn't delivered
  // late.
  expect(items).toMatchObject([{ payload: { event: { payload: { text: "And now?" } } } }]);
  await page.close();
});

test("people decide who may put them into groups", async () => {
  await ask(service, eve, "PUT /v1/users/me/messaging", { groupAddPolicy: "nobody" });
  const body = { name: "Trap", memberIds: [ben.userId, eve.userId] };
  const refused = await send(ada, "POST /v1/conversations/group", body);
  // One person who doesn't allow it stops the whole group. The details name only Eve, though Ben
  // was on the list too.
  expect([refused.code, refused.body.error.details]).toEqual([
    "group_add_not_allowed",
    { userIds: [eve.userId] },
  ]);

  const picky = await newPerson(service, "Picky");
  const closed = { groupAddPolicy: "friends", dmPolicy: "connections", requestPolicy: "nobody" };
  const addPicky = async () =>
    (await send(ada, "POST /v1/conversations/group", { name: "Friends", memberIds: [picky.userId] })).status;
  // Asked before the settings are closed, since they then let nobody send a request.
  await ask(service, ada, "POST /v1/connections", { userId: picky.userId });
  await ask(service, picky, "PUT /v1/users/me/messaging", closed);
  // A connection that is asked for but not yet accepted doesn't count as friendship, so adding
  // still fails. After the acceptance the same call succeeds.
  expect(await addPicky()).toBe(403);
  await ask(service, picky, `POST /v1/connections/${ada.userId}/accept`);
  expect(await addPicky()).toBe(200);
  // Being connected also opens direct messages, which these settings refuse to others.
  await say(service, ada, await openDirect(service, ada, picky), "Hello, friend");
});
