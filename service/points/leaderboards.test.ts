/*
 * Asks one running service for leaderboards and checks who is on whose board, with which rank and
 * total. Three people share a community and a fourth stays outside, and the tests hand these four
 * on to one another. Blocks and privacy settings are put back in the test that changes them, while
 * messages stay and count again later. Ben's leaving and the end of his account come last, since
 * neither is undone.
 */
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, openDirect, say } from "../testing/talk";

const DAY = 24 * 60 * 60_000;

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
/** Shares nothing with the others. */
const zoe = await newPerson(service, "Zoe");
const community = await newCommunity(service, ada, "Ben", "Cat");
const [ben, cat] = community.members as [Person, Person];
// An account earns nothing on its first day, so without this day the check-ins would leave the
// Ember scores at 0 and the board empty.
await passTime(service, DAY, ada, ben, cat, zoe);
for (const person of [ada, ben, cat, zoe]) await ask(service, person, "POST /v2/points/checkin");

interface Entry {
  rank: number;
  value: number;
  user: { displayName: string };
}

async function board(viewer: Person, metric: string) {
  const { entries, me, total } = await ask(service, viewer, `GET /v2/leaderboards?metric=${metric}`);
  const ranked = entries.map(({ rank, user }: Entry) => `${rank} ${user.displayName}`);
  // The service orders equal scores by user id, which can't be foreseen here, so the lines are
  // sorted as text.
  return { ranked: ranked.sort(), me: me?.rank ?? null, total };
}

const show = (person: Person, findByUsername: string) =>
  ask(service, person, "PUT /v1/users/me/privacy", { findByUsername });

test("equal scores share a rank, and people are out of each other's sight after a block, without moving the others", async () => {
  // In a community one more quest is done than outside of all of them.
  const all = ["1 Ada", "1 Ben", "1 Cat", "4 Zoe"];
  expect(await board(zoe, "embers")).toEqual({ ranked: all, me: 4, total: 4 });
  await ask(service, zoe, "POST /v1/blocks", { userId: ben.userId });
  // Ben is gone but Zoe stays fourth, because blocks are applied after the ranks are given.
  expect((await board(zoe, "embers")).ranked).toEqual(["1 Ada", "1 Cat", "4 Zoe"]);
  expect((await board(ben, "embers")).ranked).toEqual(["1 Ada", "1 Ben", "1 Cat"]);
  await ask(service, zoe, `DELETE /v1/blocks/${ben.userId}`);
  // Nobody has reached level 2 yet, and lower levels count as 0.
  expect(await board(ada, "level")).toEqual({ ranked: [], me: null, total: 0 });
});

test("whoever doesn't want to be found is on nobody's board", async () => {
  const general = community.channels.general ?? "";
  await say(service, ada, general, "Hello");
  await say(service, ben, general, "Hello");
  await show(ada, "contacts");
  // Unlike a block, a privacy setting takes Ada out before ranking, so Zoe moves up from 4 to 3.
  expect((await board(zoe, "embers")).ranked).toEqual(["1 Ben", "1 Cat", "3 Zoe"]);
  expect((await board(cat, "embers")).total).toBe(4);
  await show(ada, "nobody");
  for (const viewer of [zoe, cat, ada]) {
    expect((await board(viewer, "embers")).ranked).toEqual(["1 Ben", "1 Cat", "3 Zoe"]);
  }
  expect((await board(ada, "embers")).me).toBeNull();
  expect((await board(cat, "messages")).ranked).toEqual(["1 Ben"]);
  await show(ada, "everyone");
});

test("a week's messages count for those who can read them, as long as their writer belongs there", async () => {
  const place = `/v1/orgs/${community.orgId}`;
  const { channel } = await ask(service, ada, `POST ${place}/channels`, {
    name: "owners",
    scope: "ORG",
    kind: "PRIVATE",
  });
  for (const text of ["One", "Two"]) await say(service, ada, channel.id, text);
  await say(service, ben, await openDirect(service, ben, cat), "Between us");
  // Ada has three messages with the "Hello" of the test before, and Ben has one: what he wrote to
  // Cat directly is in no community's channel. Cat can't open "owners" and so sees them level.
  expect((await board(ada, "messages")).ranked).toEqual(["1 Ada", "2 Ben"]);
  expect((await board(cat, "messages")).ranked).toEqual(["1 Ada", "1 Ben"]);
  expect((await board(zoe, "messages")).ranked).toEqual([]);
  await ask(service, ben, "POST /v2/orgs/leave", { orgIds: [community.orgId] });
  expect((await board(cat, "messages")).ranked).toEqual(["1 Ada"]);
  expect((await board(ben, "messages")).total).toBe(0);
  const unknown = await request(service.origin, "GET /v2/leaderboards?metric=money", null, cat.token);
  expect(unknown.status).toBe(400);
});

test("an account that ends leaves the boards", async () => {
  const body = { password: ben.password, confirmEmail: ben.email };
  await ask(service, ben, "DELETE /v2/account", body);
  expect((await board(cat, "embers")).total).toBe(3);
});
