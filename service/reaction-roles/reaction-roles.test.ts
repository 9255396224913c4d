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

  const powers = { baseRev: painters.rev, permissions: ["members.ban"] };
  await ask(service, ada, `PATCH /v1/roles/${painters.id}`, powers);
  await react(ben, message, "❤️");
  await react(ada, message, "👍");
  expect(await rolesOf(ben)).toEqual([]);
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
  expect(await refused(ada, "tick", helpers.id)).toBe("invalid_emoji");
  await ask(service, ada, `DELETE /v1/roles/${helpers.id}/members/${ben.userId}`);
  expect(await refused(ben, "✅", helpers.id)).toBe("forbidden");
});
