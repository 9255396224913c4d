/** Voice rooms of a community: who gets in, who may speak, and who keeps order. */
import { beforeEach, expect, it } from "vitest";
import { startCall } from "../testing/calls";
import { type Reply, request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { type Listener, listen } from "../testing/socket";
import { ask, newCommunity, newRole, say } from "../testing/talk";

/**
 * One service and one community serve all the tests below, and only the room is new for each. What
 * a test gives to Ben or Cat, such as a role or a block, is still there for the tests after it
 * unless it is taken back.
 */
const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada, "Ben", "Cat");
const [ben, cat] = community.members as [Person, Person];
let room: string;

/**
 * Rooms pile up in the shared community, so the counter gives each its own name.
 */
let number = 0;
beforeEach(async () => {
  room = await newRoom({});
});

/**
 * What is in more wins over the defaults, as it is spread last: { kind: "PRIVATE", autoJoin: false
 * } makes a closed room that nobody is put into.
 */
async function newRoom(more: object): Promise<string> {
  const body = {
    name: `room-${++number}`,
    scope: "ORG",
    kind: "PUBLIC",
    autoJoin: true,
    voice: true,
    ...more,
  };
  const { channel } = await ask(service, ada, `POST /v1/orgs/${community.orgId}/channels`, body);
  return channel.id;
}

/**
 * Gives the whole reply, so that a test can look at the status of a refusal, while ask hands over
 * the fields of the body.
 */
const answers = (person: Person, route: string, body?: object): Promise<Reply> =>
  request(service.origin, route, body, person.token);
const moderate = (person: Person, id: string, { userId }: Person, action: string) =>
  answers(person, `POST /v1/calls/${id}/moderate`, { userId, action });
/**
 * Ada does the asking, whoever the test is about, so she has to be able to see the call.
 */
const peopleIn = async (id: string): Promise<string[]> => {
  const { call } = await ask(service, ada, `GET /v1/calls/${id}`);
  return call.participants.map(({ userId }: Person) => userId);
};

it("takes everybody into the same call without ringing", async () => {
  const bens = await listen(service, ben);
  const first = await startCall(service, ada, room);
  expect(first).toMatchObject({ joinedExisting: false, call: { state: "ACTIVE", voiceRoom: true } });
  const second = await startCall(service, ben, room);
  expect(second).toMatchObject({ joinedExisting: true, call: { id: first.call.id } });
  // One "updated" is for Ada's start and one for Ben's own joining; a "ring" among them would fail
  // the comparison. Frames come over the socket in their own time, hence the polling.
  await expect.poll(() => bens.heard("call").map(({ event }) => event)).toEqual(["updated", "updated"]);
  // The call ends only when the last person has left, which is why both do before activeCall is
  // looked at.
  for (const person of [ada, ben]) await ask(service, person, `POST /v1/calls/${first.call.id}/leave`);
  const { conversation } = await ask(service, ada, `GET /v1/conversations/${room}`);
  expect(conversation.activeCall).toBeNull();
  await bens.close();
});

it.each([
  { kind: "PUBLIC", heard: ["updated", "ended"] },
  { kind: "PRIVATE", heard: [] },
])("is told of to whoever could join it ($kind)", async ({ kind, heard }) => {
  const bens = await listen(service, ben);
  // With autoJoin off Ben isn't a member of the room, so what he hears depends on whether he could
  // join it.
  const { call } = await startCall(service, ada, await newRoom({ kind, autoJoin: false }));
  await ask(service, ada, `POST /v1/calls/${call.id}/leave`);
  const events = () => bens.heard("call").map(({ event }) => event);
  if (heard.length > 0) await expect.poll(events).toEqual(heard);
  // An empty list would pass a poll at once and prove nothing. This request gives a stray frame
  // time to arrive before the events are compared, and it also shows that no third one follows in
  // the public case.
  await ask(service, ben, "GET /v1/calls/active");
  expect(events()).toEqual(heard);
  await bens.close();
});

it("gives its key also to those who have blocked the one who has it", async () => {
  const bens = await listen(service, ben);
  await ask(service, ben, "POST /v1/blocks", { userId: cat.userId });
  const { call } = await startCall(service, cat, room);
  await say(service, cat, room, { type: "call_invite", callId: call.id, video: false, e2eeKey: "key" });
  // One "queue" frame can carry several items, so they are flattened before the key is looked for.
  const items = () => bens.heard("queue").flatMap(({ items }) => items);
  await expect.poll(() => items().map(({ payload }) => payload.event.payload.e2eeKey)).toContain("key");
  // Ben and Cat are shared with the tests that follow, so the block must not outlast this one.
  await ask(service, ben, `DELETE /v1/blocks/${cat.userId}`);
  await bens.close();
});

it("belongs to those who may connect, and loses who may not any more", async () => {
  const { call } = await startCall(service, ada, room);
  await startCall(service, ben, room);
  // The areas of the service have their turn only while somebody is connected, so without this
  // connection the second that passes below would set off nothing.
  const listening = await listen(service, ada);
  const rule = { subject: "everyone", allow: [], deny: ["voice.connect"] };
  await ask(service, ada, `PUT /v1/conversations/${room}/overwrites`, rule);
  // Cat is refused at the door, while Ben is already inside and has to be taken out. Ada stays,
  // though the rule names everyone.
  expect(await answers(cat, "POST /v1/calls", { conversationId: room })).toMatchObject({ status: 403 });
  await service.pass(1000);
  expect(await peopleIn(call.id)).toEqual([ada.userId]);
  await listening.close();
});

it("has no calls in channels for writing", async () => {
  const conversationId = community.channels.general;
  // Even Ada, who made the community, is refused, so it is the kind of channel that decides and
  // not a missing right.
  expect(await answers(ada, "POST /v1/calls", { conversationId })).toMatchObject({ status: 403 });
});

it("shows raised hands in their order, until they are lowered or their people leave", async () => {
  const { call } = await startCall(service, ada, room);
  // Gives the order of hands as it stands after the change.
  const raise = async (person: Person, raised: boolean) =>
    (await ask(service, person, `POST /v1/calls/${call.id}/hand`, { raised })).call.hands;
  // Ben hasn't joined yet, and for somebody outside the call there is no hand to raise.
  expect(await answers(ben, `POST /v1/calls/${call.id}/hand`, { raised: true })).toMatchObject({
    status: 404,
  });
  for (const person of [ben, cat]) await startCall(service, person, room);
  await raise(cat, true);
  await raise(ben, true);
  // Raising a hand that is already up keeps its place: Cat stays ahead of Ben instead of moving
  // behind him.
  expect(await raise(cat, true)).toEqual([cat.userId, ben.userId]);
  expect(await raise(cat, false)).toEqual([ben.userId]);
  await ask(service, ben, `POST /v1/calls/${call.id}/leave`);
  expect((await ask(service, ada, `GET /v1/calls/${call.id}`)).call.hands).toEqual([]);
});

it("is kept in order by those who manage the channel", async () => {
  const { call } = await startCall(service, ada, room);
  for (const person of [ben, cat]) await startCall(service, person, room);
  const bens: Listener = await listen(service, ben);
  await ask(service, ben, `POST /v1/calls/${call.id}/hand`, { raised: true });

  // The same request is refused before Cat has the role and carried out further down, so
  // channels.manage is what makes the difference.
  expect(await moderate(cat, call.id, ben, "remove")).toMatchObject({ status: 403 });
  await newRole(service, community, "Hosts", ["channels.manage"], cat);
  expect((await moderate(cat, call.id, ben, "lower_hand")).body.call.hands).toEqual([]);
  await moderate(cat, call.id, ben, "mute");
  const told = () => bens.heard("call").filter(({ event }) => event === "moderated");
  // Each frame carries the action beside the event, and both arrive in the order in which Cat
  // acted.
  await expect.poll(() => told().map(({ action }) => action)).toEqual(["lower_hand", "mute"]);
  // The right to manage the channel doesn't reach as far as Ada, who made the community.
  expect(await moderate(cat, call.id, ada, "remove")).toMatchObject({ status: 403 });
  await moderate(cat, call.id, ben, "remove");
  expect(await peopleIn(call.id)).toEqual([ada.userId, cat.userId]);
  await bens.close();
});

it("lowers the hand of who is let speak", async () => {
  const stage = await newRoom({ stage: true });
  const { call } = await startCall(service, ada, stage);
  await startCall(service, ben, stage);
  await ask(service, ben, `POST /v1/calls/${call.id}/hand`, { raised: true });
  // Nobody lowers the hand here: being made a speaker has to do it by itself.
  await ask(service, ada, `PUT /v1/conversations/${stage}/stage/speakers/${ben.userId}`);
  expect((await ask(service, ben, `GET /v1/calls/${call.id}`)).call.hands).toEqual([]);
});

it("tells a page that has connected whether it still belongs there", async () => {
  const { call } = await startCall(service, ada, room);
  const connected = `POST /v1/calls/${call.id}/connected`;
  expect(await answers(ada, connected)).toMatchObject({ status: 200 });
  // Ben never started or joined this call, so his page learns with a 404 that it has no place
  // there.
  expect(await answers(ben, connected)).toMatchObject({ status: 404 });
});

it("is left by members whom a moderator disconnects", async () => {
  const { call } = await startCall(service, ada, room);
  await startCall(service, ben, room);
  const place = `POST /v1/orgs/${community.orgId}/voice/members`;
  expect(await answers(ben, `${place}/${ada.userId}/disconnect`)).toMatchObject({ status: 403 });
  await ask(service, ada, `${place}/${ben.userId}/disconnect`);
  expect(await peopleIn(call.id)).toEqual([ada.userId]);
  const { entries } = await ask(service, ada, `GET /v1/orgs/${community.orgId}/audit`);
  // The newest entry comes first, which matters as the log is shared with the tests above. Its
  // detail is the name of the person, not their id.
  expect(entries[0]).toMatchObject({ action: "member.disconnected", detail: "Ben" });
});
