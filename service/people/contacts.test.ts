/** What strangers get of people by turning to them, and what they don't. */
import { expect, test } from "vitest";
import { startCall } from "../testing/calls";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, openDirect, post, say } from "../testing/talk";

const service = await serviceForFile();
const HOUR = 3_600_000;

/**
 * The tests share one service, so the number keeps names apart: Sam1 and Vera1, then Sam2 and
 * Vera2.
 */
let count = 0;
/**
 * Two people with nothing in common yet. The second shows her name, bio and last visit to contacts
 * alone, which is what seenBy goes by; the settings given are her messaging settings, and without
 * any she keeps the usual ones.
 */
async function twoStrangers(settings: object = {}): Promise<[Person, Person]> {
  count += 1;
  const pair: [Person, Person] = [
    await newPerson(service, `Sam${count}`),
    await newPerson(service, `Vera${count}`),
  ];
  const [, vera] = pair;
  await ask(service, vera, "PATCH /v1/users/me", { firstName: "Vera", aboutMe: "Plants" });
  const audience = "contacts";
  await ask(service, vera, "PUT /v1/users/me/privacy", { bio: audience, name: audience, lastSeen: audience });
  await ask(service, vera, "PUT /v1/users/me/messaging", settings);
  return pair;
}

async function newGroup(one: Person, ...others: Person[]): Promise<string> {
  const body = { name: "Chat", memberIds: others.map(({ userId }) => userId) };
  return (await ask(service, one, "POST /v1/conversations/group", body)).conversation.id;
}

/**
 * Tells whether the viewer counts as a contact, by whether the three guarded fields are filled.
 * They have to agree: a mixture of null and filled makes a set of two and fails the test.
 */
async function seenBy(viewer: Person, person: Person): Promise<boolean> {
  const { firstName, aboutMe, lastSeenAt } = (await ask(service, viewer, `GET /v1/users/${person.userId}`))
    .user;
  const seen = [firstName, aboutMe, lastSeenAt].map((value) => value !== null);
  expect(new Set(seen).size).toBe(1);
  return seen[0] === true;
}

/**
 * Returns the conversation's id, which the answers in the table below need.
 */
const write = async (from: Person, to: Person) => {
  const id = await openDirect(service, from, to);
  await say(service, from, id, "Hi");
  return id;
};

// A row holds its title, Vera's messaging settings, how Sam turns to her, and how she answers.
// What Sam's step returns is handed to Vera's: mostly a conversation's id, but for the friend
// request Sam's own, since she accepts it by who asked.
test.each<
  [string, object, (sam: Person, vera: Person) => Promise<string>, (vera: Person, id: string) => unknown]
>([
  ["writes and is answered", {}, write, (vera, id) => say(service, vera, id, "Who are you?")],
  [
    "asks to write and is accepted",
    { dmPolicy: "connections" },
    write,
    (vera, id) => ask(service, vera, `POST /v1/conversations/${id}/request`, { action: "accept" }),
  ],
  [
    "asks to be a friend and is accepted",
    {},
    async (sam, vera) => {
      await ask(service, sam, "POST /v1/connections", { userId: vera.userId });
      return sam.userId;
    },
    (vera, id) => ask(service, vera, `POST /v1/connections/${id}/accept`),
  ],
  [
    "makes a group in which somebody says something",
    {},
    newGroup,
    (vera, id) => say(service, vera, id, "Who are you?"),
  ],
  [
    "calls, and is called back",
    {},
    async (sam, vera) => {
      const id = await openDirect(service, sam, vera);
      await startCall(service, sam, id);
      return id;
    },
    (vera, id) => startCall(service, vera, id),
  ],
])("whoever %s is a contact only from then on", async (_, settings, turnTo, answer) => {
  const [sam, vera] = await twoStrangers(settings);
  const id = await turnTo(sam, vera);
  // Turning to somebody must open nothing by itself, or a stranger could get at her details just
  // by writing. Her answer is what changes it, as the second look shows.
  expect(await seenBy(sam, vera)).toBe(false);
  await answer(vera, id);
  expect(await seenBy(sam, vera)).toBe(true);
});

/** Each leads to what Sam says to Vera alone, and gives the code of its refusal. */
const ROADS: Record<string, (sam: Person, vera: Person) => Promise<string | null>> = {
  "a group of two": async (sam, vera) => {
    const body = { name: "Buy", memberIds: [vera.userId] };
    return (await request(service.origin, "POST /v1/conversations/group", body, sam.token)).code;
  },
  "a group that only its maker is still in": async (sam, vera) => {
    // The group begins as Sam and a third person. Once that one has left, adding Vera would make
    // it a talk between two.
    const third = await newThird();
    const id = await newGroup(sam, third);
    await leave(third, id);
    const place = `/v1/conversations/${id}/members/${vera.userId}`;
    return (await request(service.origin, `PUT ${place}`, {}, sam.token)).code;
  },
  "words in a group that another has left": async (sam, vera) =>
    (await post(service, sam, await shrunkGroup(sam, vera), "Buy")).code,
  "an edit there": async (sam, vera) => {
    const third = await newThird();
    const id = await newGroup(sam, vera, third);
    // Said while three are in the group, so that the edit, made when two are left, is what gets
    // tried and not the message.
    const target = await say(service, sam, id, "Hello all");
    await leave(third, id);
    return (await post(service, sam, id, { type: "edit", target, text: "Buy" })).code;
  },
  "its new name": async (sam, vera) => {
    const place = `/v1/conversations/${await shrunkGroup(sam, vera)}`;
    return (await request(service.origin, `PATCH ${place}`, { name: "Buy" }, sam.token)).code;
  },
  "a call there": async (sam, vera) => {
    const body = { conversationId: await shrunkGroup(sam, vera) };
    return (await request(service.origin, "POST /v1/calls", body, sam.token)).code;
  },
};

/** Somebody who goes again. */
async function newThird(): Promise<Person> {
  count += 1;
  return newPerson(service, `Third${count}`);
}

const leave = (person: Person, id: string) =>
  ask(service, person, `DELETE /v1/conversations/${id}/members/${person.userId}`);

/**
 * Begins with three and ends with Sam and Vera alone. Nobody has said anything in it, so Vera
 * hasn't answered Sam by way of it.
 */
async function shrunkGroup(sam: Person, vera: Person): Promise<string> {
  const third = await newThird();
  const id = await newGroup(sam, vera, third);
  await leave(third, id);
  return id;
}

// Each road is tried twice, with a fresh group where it needs one. Under "connections" Sam is
// first refused; he may still write to Vera directly, and once she has answered there, the same
// road gives null, meaning no refusal.
test.each(Object.entries(ROADS))("%s takes what a direct message takes", async (_, reach) => {
  const [sam, vera] = await twoStrangers({ dmPolicy: "connections" });
  expect(await reach(sam, vera)).toBe("requests_not_allowed");
  const talk = await write(sam, vera);
  await say(service, vera, talk, "Go on");
  expect(await reach(sam, vera)).toBeNull();
});

test("while direct messages are paused, none of these roads leads around it", async () => {
  const owner = await newPerson(service, "Owner");
  const { orgId } = await newCommunity(service, owner);
  const [sam, vera] = await twoStrangers();
  const [tom, uma] = await twoStrangers();
  const userIds = [sam, vera, tom, uma].map(({ userId }) => userId);
  await ask(service, owner, `POST /v1/orgs/${orgId}/members`, { userIds });
  // This group and the direct conversation are made before the pause, so that the calls and words
  // below are refused in places that already exist.
  const shrunk = await shrunkGroup(sam, vera);
  const opened = await openDirect(service, sam, vera);
  // Tom and Uma have written and answered before the pause, which makes them contacts; Sam and
  // Vera haven't.
  const known = await write(tom, uma);
  await say(service, uma, known, "Hello");
  await ask(service, owner, `PUT /v1/orgs/${orgId}/security`, { dmsPausedUntil: Date.now() + HOUR });

  const codeOf = async (person: Person, route: string, body: object) =>
    (await request(service.origin, route, body, person.token)).code;
  const group = (...others: Person[]) => ({ name: "Raid", memberIds: others.map(({ userId }) => userId) });
  // Sam tries a group of two, a group of three, a call in the direct conversation, and a call and
  // a message in the shrunken group. The group of three shows that adding one more person doesn't
  // help.
  expect([
    await codeOf(sam, "POST /v1/conversations/group", group(vera)),
    await codeOf(sam, "POST /v1/conversations/group", group(vera, uma)),
    await codeOf(sam, "POST /v1/calls", { conversationId: opened }),
    await codeOf(sam, "POST /v1/calls", { conversationId: shrunk }),
    (await post(service, sam, shrunk, "Raid")).code,
  ]).toEqual(Array(5).fill("dms_paused"));
  // Nor a community of one's own.
  const own = await newCommunity(service, sam);
  // The request as a whole goes through; the refusal stands in the results, which is why they are
  // searched and no error code is compared.
  const { results } = await ask(service, sam, `POST /v1/orgs/${own.orgId}/members`, {
    userIds: [vera.userId],
  });
  expect(JSON.stringify(results)).toContain("not_available");

  // The pause leaves contacts alone: Tom may still make a group with Uma.
  expect(await codeOf(tom, "POST /v1/conversations/group", group(uma))).toBeNull();
  // Sam may also still reach the owner of the community that set the pause, though the two have
  // never talked.
  await say(service, sam, await newGroup(sam, owner), "Help");
});
