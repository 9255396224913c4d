/*
 * Runs the role routes of one service, started once for the whole file, and checks what they
 * answer over HTTP. Each test founds its own community with Ada, so roles and members don't carry
 * over between tests. Steps that have to succeed go through `ask`, which hands back the body.
 * Where a status or an error code is to be compared, `send` returns the whole answer. Many steps
 * build on the `rev` left by the step before, so their order matters.
 */
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole, post, type TestCommunity } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

const send = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);

/**
 * Archived roles are included, so a caller who wants the active ones has to filter.
 */
const rolesOf = async (person: Person, { orgId }: TestCommunity) =>
  (await ask(service, person, `GET /v1/orgs/${orgId}/roles?includeArchived=true`)).roles;

/**
 * Lou's role carries these, so that a refusal in the first test comes from whom the change would
 * hit and not from a lacking capability.
 */
const LEADING = [
  "roles.manage",
  "roles.assign",
  "channels.visibility",
  "members.remove",
  "members.nicknames",
];

test("nobody restricts those above them: not by a role, a rule, their name or their place", async () => {
  const community = await newCommunity(service, ada, "Lou", "Hedda", "Amir");
  const [lou, hedda, amir] = community.members as [Person, Person, Person];
  const { orgId, channels } = community;
  await newRole(service, community, "Helper", LEADING, lou);
  // One capability more than Lou's role has puts Hedda above Lou; Amir gets there by being an
  // admin.
  const head = await newRole(service, community, "Head", [...LEADING, "members.timeout"], hedda);
  await ask(service, ada, `PATCH /v1/orgs/${orgId}/members/${amir.userId}`, { role: "ADMIN" });
  // The role carries no powers itself. What stands in Lou's way is who holds it, as the last step
  // shows by making the same change once both have lost it.
  const friends = await newRole(service, community, "Friends", [], hedda, amir);
  const quiet = await ask(service, lou, `POST /v1/orgs/${orgId}/roles`, {
    name: "Quiet",
    denies: ["messages.post"],
  });
  const rules = `PUT /v1/conversations/${channels.general}/overwrites`;
  const deny = ["messages.post"];
  // `baseRev` can stay 1 in every attempt, because a refused change doesn't raise the revision. A
  // wrong one would be answered with 409 before the holders are looked at.
  const tries = (userId: string): [string, object][] => [
    [`PATCH /v1/roles/${friends.id}`, { baseRev: 1, denies: deny }],
    [`PUT /v1/roles/${quiet.role.id}/members/${userId}`, {}],
    [`DELETE /v1/roles/${friends.id}/members/${userId}`, {}],
    [rules, { subject: `user:${userId}`, allow: [], deny }],
    [`PUT /v1/orgs/${orgId}/members/${userId}/nickname`, { nickname: "Underling" }],
    [`DELETE /v1/orgs/${orgId}/members/${userId}`, {}],
  ];
  for (const other of [hedda, amir]) {
    for (const [route, body] of tries(other.userId)) {
      // The route is compared along with the status so that a failure names the attempt that got
      // through.
      expect([route, (await send(lou, route, body)).status]).toEqual([route, 403]);
    }
  }
  // A rule on Hedda's role would silence Hedda just as one on her name would.
  expect((await send(lou, rules, { subject: head.id, allow: [], deny })).status).toBe(403);
  expect((await post(service, hedda, channels.general ?? "", "Still here")).status).toBe(200);

  // Once none of them has it any more, the role is like any other.
  for (const { userId } of [hedda, amir]) {
    // Losing a holder leaves the role's `rev` at 1, which the change below relies on.
    await ask(service, ada, `DELETE /v1/roles/${friends.id}/members/${userId}`);
  }
  await ask(service, lou, `PATCH /v1/roles/${friends.id}`, { baseRev: 1, denies: deny });
});

test("an invitation gives no more than its maker could give now", async () => {
  const community = await newCommunity(service, ada, "Ines");
  const [ines] = community.members as [Person];
  const { orgId } = community;
  const helper = await newRole(service, community, "Helper", ["members.invite", "roles.assign"], ines);
  const role = await newRole(service, community, "Greeters", []);
  const terms = { maxUses: 10, expiresInHours: 1 };
  const invite = async (person: Person, more: object) =>
    (await ask(service, person, `POST /v1/orgs/${orgId}/invites`, { ...terms, ...more })).invite.code;
  // Greeters has no permissions yet, so Ines may put it into an invitation.
  const code = await invite(ines, { role: "MEMBER", roleId: role.id });
  const forAdmins = await invite(ada, { role: "ADMIN" });

  // From here on the role carries a capability that Ines's own role lacks, though her invitation
  // was made earlier.
  await ask(service, ada, `PATCH /v1/roles/${role.id}`, { baseRev: 1, permissions: ["members.remove"] });
  const [nora, omar] = [await newPerson(service, "Nora"), await newPerson(service, "Omar")];
  await ask(service, nora, "POST /v1/invites/accept", { code });
  // Nora still gets in; it is just the role that is left out.
  expect((await ask(service, nora, `GET /v1/orgs/${orgId}`)).myRoles).toEqual([]);

  // Ines has to become an owner first, since she is the one who then makes Ada a plain member.
  await ask(service, ada, `PATCH /v1/orgs/${orgId}/members/${ines.userId}`, { role: "OWNER" });
  await ask(service, ines, `PATCH /v1/orgs/${orgId}/members/${ada.userId}`, { role: "MEMBER" });
  // Unlike the custom role above, a rank its maker can no longer give makes the whole invitation
  // invalid.
  expect((await send(omar, "POST /v1/invites/accept", { code: forAdmins })).code).toBe("invalid_invite");
  expect((await rolesOf(ines, community)).map(({ id }: { id: string }) => id)).toContain(helper.id);
});

test("a change to any part of a role makes older copies of it stale", async () => {
  const community = await newCommunity(service, ada);
  const { id } = await newRole(service, community, "Crew", []);
  // Saving the extras raises the revision from 1 to 2, so the save based on 1 is stale and the one
  // based on 2 goes through.
  const { rev } = await ask(service, ada, `PUT /v1/roles/${id}/extras`, { mentionable: true });
  const save = (baseRev: number) => send(ada, `PATCH /v1/roles/${id}`, { baseRev, name: "Sailors" });
  expect([(await save(1)).code, (await save(rev)).status]).toEqual(["stale_role", 200]);
});

test("a role that was asked for twice is made once, and a community has room for 250", async () => {
  const community = await newCommunity(service, ada);
  const make = (requestId: string) =>
    send(ada, `POST /v1/orgs/${community.orgId}/roles`, { name: "Role", requestId });
  const ids = new Set<string>();
  // One after the other, so that the set keeps the roles in the order they were made.
  for (let count = 0; count < 250; count++) ids.add((await make(`${count}`)).body.role.id);
  // The community is full by now, yet the repeated request finds its role before room is checked.
  expect((await make("0")).body.role.id).toBe([...ids][0]);
  expect(await make("one more")).toMatchObject({ status: 403, code: "limit_reached" });

  const [first = "", second = ""] = ids;
  // Archiving brings the active roles from 250 to 249 and the next one fills the gap, so there is
  // no room to bring the first back.
  await ask(service, ada, `PATCH /v1/roles/${first}`, { baseRev: 1, archived: true });
  await make("in its place");
  expect((await send(ada, `PATCH /v1/roles/${first}`, { baseRev: 2, archived: false })).code).toBe(
    "limit_reached",
  );
  await ask(service, ada, `PATCH /v1/roles/${second}`, { baseRev: 1, archived: true });
  // The refused attempt left the revision at 2, so the same `baseRev` works once a second role has
  // made room.
  await ask(service, ada, `PATCH /v1/roles/${first}`, { baseRev: 2, archived: false });
  const active = (await rolesOf(ada, community)).filter(({ archived }: { archived: boolean }) => !archived);
  // A restored role goes to the end. Positions ran from 0 to 249, the replacement took 250, and
  // this one gets 251.
  expect(active.at(-1).id).toBe(first);
});

test("a role that everybody gets opens its channels at once, and is taken from all when it ends", async () => {
  const community = await newCommunity(service, ada, "Rosa", "Sven");
  const [rosa] = community.members as [Person, Person];
  const role = await newRole(service, community, "Spring", []);
  const { channel } = await ask(service, ada, `POST /v1/orgs/${community.orgId}/channels`, {
    name: "spring",
    kind: "PUBLIC",
    autoJoin: true,
  });
  const rules = `PUT /v1/conversations/${channel.id}/overwrites`;
  // With everyone shut out and the role let in, seeing the channel depends on having the role.
  await ask(service, ada, rules, { subject: "everyone", allow: [], deny: ["channels.view"] });
  await ask(service, ada, rules, { subject: role.id, allow: ["channels.view"], deny: [] });
  // A channel that Rosa can't see is answered as if it didn't exist.
  expect((await post(service, rosa, channel.id, "hello")).status).toBe(404);
  const autoAssign = { mode: "everyone", before: null };
  await ask(service, ada, `PUT /v1/roles/${role.id}/extras`, { autoAssign });
  expect((await post(service, rosa, channel.id, "hello")).status).toBe(200);
  // Ada, who founded the community, counts along with Rosa and Sven.
  expect((await ask(service, ada, `GET /v1/roles/${role.id}/members`)).members).toHaveLength(3);

  // The extras have raised the revision to 2. Archiving must come before the deletion below, which
  // is refused for an active role.
  await ask(service, ada, `PATCH /v1/roles/${role.id}`, { baseRev: 2, archived: true });
  expect((await post(service, rosa, channel.id, "still?")).status).toBe(404);
  await ask(service, ada, `DELETE /v1/roles/${role.id}`);
  const { members } = await ask(service, ada, `GET /v1/orgs/${community.orgId}/members`);
  expect(members.flatMap(({ customRoles }: { customRoles: object[] }) => customRoles)).toEqual([]);
});
