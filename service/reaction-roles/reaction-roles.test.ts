/*
 * Runs reaction roles through the HTTP routes of a real service: Ada sets roles on a message, Ben
 * reacts, and the member list shows what he holds. The tests share one community and its general
 * channel, but each posts its own message and makes its own roles. Ben's roles must be gone again
 * at the end of the first test, because the second compares his whole list.
 */
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole, post, say } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const club = await newCommunity(service, ada, "Ben");
const [ben] = club.members as [Person];
const general = club.channels.general ?? "";

const react = (person: Person, target: string, emoji: string, add = true) =>
  post(service, person, general, { type: "reaction", target, emoji, add });
/**
 * Asks as Ada, so that the answer doesn't depend on Ben's own rights. The person must be a member
 * at that moment, since nothing handles a missing one.
 */
const rolesOf = async ({ userId }: Person): Promise<string[]> => {
  const { members } = await ask(service, ada, `GET /v1/orgs/${club.orgId}/members`);
  const member = members.find(({ id }: { id: string }) => id === userId);
  return member.customRoles.map(({ name }: { name: string }) => name);
};
const place = (messageId: string) =>
  `/v1/orgs/${club.orgId}/channels/${general}/messages/${messageId}/reaction-roles`;

test("a reaction gives its role and takes it back, for as long as the role is harmless", async () => {
  const painters = await newRole(service, club, "Painters", []);
  const message = await say(service, ada, general, "Pick your hobby");
  const reactionRoles = [{ emoji: "❤️", roleId: painters.id }];
  const saved = await ask(service, ada, `PUT ${place(message)}`, { reactionRoles });
  expect(saved).toMatchObject({ reactionRoles: [{ roleName: "Painters" }], setBy: ada.userId });
  // The same heart, as some keyboards write it.
  await react(ben, message, "❤");
  expect(await rolesOf(ben)).toEqual(["Painters"]);
  await react(ben, message, "❤", false);
  expect(await rolesOf(ben)).toEqual([]);

  // The role was harmless when it was chosen. It is checked again at each reaction, so the same
  // heart no longer gives it.
  const powers = { baseRev: painters.rev, permissions: ["members.ban"] };
  await ask(service, ada, `PATCH /v1/roles/${painters.id}`, powers);
  await react(ben, message, "❤️");
  // No role is set for this emoji, so the reaction changes nothing.
  await react(ada, message, "👍");
  expect(await rolesOf(ben)).toEqual([]);
});

test("whoever comes back has the roles of their reactions, but for one that was taken from them", async () => {
  const { origin } = service;
  const [poets, bakers, singers] = [
    await newRole(service, club, "Poets", []),
    await newRole(service, club, "Bakers", []),
    await newRole(service, club, "Singers", []),
  ];
  const message = await say(service, ada, general, "Pick your evening");
  const choices = { "📖": poets, "🍞": bakers, "🎵": singers };
  const reactionRoles = Object.entries(choices).map(([emoji, { id: roleId }]) => ({ emoji, roleId }));
  await ask(service, ada, `PUT ${place(message)}`, { reactionRoles });
  // Ben gets all three roles, then loses one by his own reaction and one by Ada's hand. His
  // reaction for Bakers stays, which is what tells the two cases apart below.
  for (const emoji of Object.keys(choices)) await react(ben, message, emoji);
  await react(ben, message, "🎵", false);
  await ask(service, ada, `DELETE /v1/roles/${bakers.id}/members/${ben.userId}`);
  expect(await rolesOf(ben)).toEqual(["Poets"]);

  const { invite } = await ask(service, ada, `POST /v1/orgs/${club.orgId}/invites/standard`, {});
  // An invite that he accepts himself and being added by Ada must both restore the roles.
  const ways: (() => Promise<unknown>)[] = [
    () => ask(service, ben, "POST /v1/invites/accept", { code: invite.code }),
    () => ask(service, ada, `POST /v1/orgs/${club.orgId}/members`, { userIds: [ben.userId] }),
  ];
  for (const comeBack of ways) {
    await ask(service, ada, `DELETE /v1/orgs/${club.orgId}/members/${ben.userId}`);
    // The status is read before he returns; 404 proves that he was really out, so Poets was given
    // anew.
    const left = await request(origin, `GET /v1/orgs/${club.orgId}`, null, ben.token);
    await comeBack();
    expect([left.status, await rolesOf(ben)]).toEqual([404, ["Poets"]]);
  }
});

test("nobody hands on what they couldn't give themselves", async () => {
  const [helpers, mods] = [
    await newRole(service, club, "Helpers", ["roles.assign"], ben),
    await newRole(service, club, "Mods", ["members.ban"]),
  ];
  const message = await say(service, ada, general, "Pick your power");
  const refused = async (person: Person, emoji: string, roleId: string) => {
    const body = { reactionRoles: [{ emoji, roleId }] };
    return (await request(service.origin, `PUT ${place(message)}`, body, person.token)).code;
  };
  expect(await refused(ada, "✅", mods.id)).toBe("role_not_givable");
  expect(await refused(ben, "✅", mods.id)).toBe("role_not_givable");
  // The emoji is checked before the role, so this fails although Ada names another role.
  expect(await refused(ada, "tick", helpers.id)).toBe("invalid_emoji");
  // Without Helpers Ben has lost roles.assign, and is turned away before his emoji and role are
  // looked at.
  await ask(service, ada, `DELETE /v1/roles/${helpers.id}/members/${ben.userId}`);
  expect(await refused(ben, "✅", helpers.id)).toBe("forbidden");
});
