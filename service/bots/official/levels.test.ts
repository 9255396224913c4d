/*
 * Follows one reward through the ways a member can lose it, and looks at what the next level then
 * gives. Each row of a table brings a new person to level 1, does something to the Planter role
 * that came with it, and writes on to level 2. The roles held at the end show whether the bot gave
 * Planter again or left it alone. All rows share one service, community and bot, so each sets the
 * rewards anew and uses a person of its own.
 */
import { afterAll, expect, test } from "vitest";
import { turnOnBot } from "../../testing/bots";
import { newPerson, type Person, passTime } from "../../testing/people";
import { serviceForFile } from "../../testing/running";
import { listen } from "../../testing/socket";
import { ask, newCommunity, newRole, say } from "../../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const club = await newCommunity(service, ada);
const place = `/v1/orgs/${club.orgId}`;
const general = club.channels.general ?? "";
// While nobody is connected, nothing goes by the clock.
const listener = await listen(service, ada);
afterAll(() => listener.close());

const [planter, gardener] = [
  await newRole(service, club, "Planter", []),
  await newRole(service, club, "Gardener", []),
];
/**
 * With a boost of 2 a message earns 40 XP, so three make 120 and ten make 400.
 */
const reward = (...roleRewards: { level: number; roleId: string }[]) =>
  ask(service, ada, `PUT ${place}/official-bots/levels`, { settings: { boost: 2, roleRewards } });
const FIRST = { level: 1, roleId: planter.id };
const SECOND = { level: 2, roleId: gardener.id };
await turnOnBot(service, club, "levels");

const join = (...people: Person[]) =>
  ask(service, ada, `POST ${place}/members`, { userIds: people.map(({ userId }) => userId) });
const rolesOf = async ({ userId }: Person): Promise<string[]> => {
  const { members } = await ask(service, ada, `GET ${place}/members`);
  const member = members.find(({ id }: { id: string }) => id === userId);
  // Sorted, so that the lists can be compared whatever order the roles were given in.
  return member.customRoles.map(({ name }: { name: string }) => name).sort();
};
/** Three messages make the first level, and ten the second. */
const write = async (person: Person, count: number) => {
  for (let written = 0; written < count; written++) {
    await say(service, person, general, "Hello");
    // Just over the minute in which further messages earn nothing, so each one written here
    // counts.
    await service.pass(61_000);
  }
  await passTime(service, 0, ada, person);
};
const ofRole = ({ userId }: Person) => `/v1/roles/${planter.id}/members/${userId}`;
const take = (person: Person, taker = ada) => ask(service, taker, `DELETE ${ofRole(person)}`);
const react = async (person: Person, target: string, add: boolean) =>
  say(service, person, general, { type: "reaction", target, emoji: "🌱", add });
const withReactionRole = async () => {
  const message = await say(service, ada, general, "Who plants?");
  const reactionRoles = [{ emoji: "🌱", roleId: planter.id }];
  const route = `PUT ${place}/channels/${general}/messages/${message}/reaction-roles`;
  await ask(service, ada, route, { reactionRoles });
  return message;
};

/**
 * What happened to Planter, the roles held after level 2, and the step that is taken between the
 * two levels.
 */
const ROADS: [string, string[], (person: Person) => Promise<unknown>][] = [
  ["nobody took", ["Gardener", "Planter"], async () => {}],
  ["a moderator took", ["Gardener"], (person) => take(person)],
  [
    "its holder gave up",
    ["Gardener", "Helpers"],
    async (person) => {
      // The role that lets them give up Planter is one they keep, so it is among those expected at
      // the end.
      await newRole(service, club, "Helpers", ["roles.assign"], person);
      await take(person, person);
    },
  ],
  [
    "went with a reaction",
    ["Gardener"],
    async (person) => {
      const message = await withReactionRole();
      // The person already has Planter from level 1. Adding the reaction and taking it back is
      // what removes it.
      for (const add of [true, false]) await react(person, message, add);
    },
  ],
  [
    "was taken before a higher level rewarded it",
    ["Gardener"],
    async (person) => {
      await take(person);
      // Planter is now due at level 2 as well, and still mustn't come back.
      await reward({ ...FIRST, level: 2 }, SECOND);
    },
  ],
  [
    "was taken before somebody left and came back",
    ["Gardener"],
    async (person) => {
      await take(person);
      await ask(service, person, "POST /v2/orgs/leave", { orgIds: [club.orgId] });
      // Time for the bot to read that they left, which removes their XP.
      await service.pass(1000);
      await join(person);
      // Their count starts from nothing again, so these three bring back level 1, and the seven
      // that follow make ten.
      await write(person, 3);
    },
  ],
  [
    "was taken, and given again by hand",
    ["Gardener", "Planter"],
    async (person) => {
      await take(person);
      await ask(service, ada, `PUT ${ofRole(person)}`, {});
    },
  ],
  [
    "was taken, and came again with a reaction",
    ["Gardener", "Planter"],
    async (person) => {
      await take(person);
      await react(person, await withReactionRole(), true);
    },
  ],
];

test.each(ROADS)("the next level knows about a reward that %s", async (road, held, go) => {
  await reward(FIRST, SECOND);
  const person = await newPerson(service, `Ben${ROADS.findIndex(([name]) => name === road)}`);
  await join(person);
  await write(person, 3);
  // Without Planter at this point, the step that follows would have nothing to take away.
  expect(await rolesOf(person)).toEqual(["Planter"]);
  await go(person);
  await write(person, 7);
  expect(await rolesOf(person)).toEqual(held);
});
