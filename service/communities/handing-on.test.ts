/** Nobody hands on more than they hold, whichever way a role comes to people, also where channels open by it. */
import { expect, test } from "vitest";
import { turnOnBot } from "../testing/bots";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole, say } from "../testing/talk";

/**
 * The service, the people and the community are shared by all tests below, so roles and channels
 * pile up. Names such as "Crew" and "den" are used more than once, which is why the tests go by
 * id.
 */
const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada, "Otto", "Pia", "Quin");
const [otto, pia, quin] = community.members as [Person, Person, Person];
const org = `/v1/orgs/${community.orgId}`;
const { general = "" } = community.channels;

/**
 * Gives back the raw response, so that a refusal can be checked by its status.
 */
const send = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);
/**
 * Otto holds the rights for roles, invitations and settings, so that a refusal below comes from
 * what the role opens and not from a missing right to use the route.
 */
const powers = ["roles.assign", "roles.manage", "members.invite", "workspace.edit"];
await newRole(service, community, "Helper", powers, otto);
await turnOnBot(service, community, "levels");

async function newPlace(
  name: string,
  rules: [subject: string, key: string, isAllowed: boolean][],
  more = {},
) {
  // Spread last, so that a kind of "PRIVATE" in the extra fields replaces "PUBLIC".
  const body = { name, kind: "PUBLIC", autoJoin: true, ...more };
  const { channel } = await ask(service, ada, `POST ${org}/channels`, body);
  for (const [subject, key, isAllowed] of rules) {
    // Each entry becomes a rule with one key on one side: ["everyone", VIEW, false] gives an empty
    // allow and a deny of "channels.view".
    const rule = { subject, allow: isAllowed ? [key] : [], deny: isAllowed ? [] : [key] };
    await ask(service, ada, `PUT /v1/conversations/${channel.id}/overwrites`, rule);
  }
  return channel.id as string;
}

/** The ways in which a role comes to people, as this person asks for each. Gives the status of the answers. */
async function tryAll(person: Person, roleId: string): Promise<Record<string, number>> {
  const messageId = await say(service, ada, general, "Choose");
  const reactions = `PUT ${org}/channels/${general}/messages/${messageId}/reaction-roles`;
  const option = { title: "Yes", emoji: null, roleIds: [roleId], channelIds: [] };
  const prompts = [{ title: "Do you?", single: true, required: false, options: [option] }];
  // The order matters, as the requests are sent one by one from the top. The role is given before
  // it is taken off, and archiving comes last because the other ways need an active role.
  const tries: Record<string, [route: string, body?: object]> = {
    "giving it to oneself": [`PUT /v1/roles/${roleId}/members/${person.userId}`, {}],
    "giving it to others": [`PUT /v1/roles/${roleId}/members/${quin.userId}`, {}],
    "taking it off": [`DELETE /v1/roles/${roleId}/members/${quin.userId}`],
    "a reaction": [reactions, { reactionRoles: [{ emoji: "🎨", roleId }] }],
    "an invitation": [`POST ${org}/invites`, { role: "MEMBER", maxUses: 1, expiresInHours: 1, roleId }],
    "an answer": [`PUT ${org}/onboarding`, { enabled: true, prompts }],
    "a level": [`PUT ${org}/official-bots/levels`, { settings: { roleRewards: [{ level: 2, roleId }] } }],
    "by itself": [`PUT /v1/roles/${roleId}/extras`, { autoAssign: { mode: "joined_before", before: 1 } }],
    archiving: [`PATCH /v1/roles/${roleId}`, { baseRev: 1, archived: true }],
  };
  const statuses: Record<string, number> = {};
  for (const [road, [route, body]] of Object.entries(tries)) {
    // The revision is read just before archiving, since the requests before it may have changed
    // the role. It replaces the 1 in the table because it is spread in after the body.
    if (road === "archiving") {
      const { roles } = await ask(service, ada, `GET ${org}/roles`);
      const { rev: baseRev } = roles.find(({ id }: { id: string }) => id === roleId);
      statuses[road] = (await send(person, route, { ...body, baseRev })).status;
    } else statuses[road] = (await send(person, route, body)).status;
  }
  // Clears the answers and level rewards as Ada, so that the next case doesn't start with settings
  // that name this role.
  await ask(service, ada, `PUT ${org}/onboarding`, { enabled: false, prompts: [] });
  await ask(service, ada, `PUT ${org}/official-bots/levels`, { settings: { roleRewards: [] } });
  return statuses;
}

const VIEW = "channels.view";

// Each row holds the words for the title, whether Otto may hand the role on, and what Ada sets up
// in channels with the role's id.
test.each<[string, boolean, (roleId: string) => Promise<unknown>]>([
  ["opens a private channel", false, (id) => newPlace("den", [[id, VIEW, true]], { kind: "PRIVATE" })],
  [
    "opens a closed channel",
    false,
    (id) =>
      newPlace("crew", [
        ["everyone", VIEW, false],
        [id, VIEW, true],
      ]),
  ],
  ["gives more in an open channel", false, (id) => newPlace("calm", [[id, "messages.manage", true]])],
  [
    "may write where others only read",
    false,
    async (id) => {
      // The poster roles are set by a second request, which needs the channel's id first.
      const channelId = await newPlace("news", []);
      await ask(service, ada, `PATCH /v1/conversations/${channelId}`, {
        readOnly: true,
        posterRoleIds: [id],
      });
    },
  ],
  [
    "keeps out of a channel that stays closed",
    false,
    (id) => newPlace("den", [[id, VIEW, false]], { kind: "PRIVATE" }),
  ],
  [
    "keeps quiet, also in closed channels",
    true,
    (id) => newPlace("den", [[id, "messages.post", false]], { kind: "PRIVATE" }),
  ],
  [
    "gives what all have",
    true,
    (id) =>
      newPlace("talk", [
        [id, VIEW, true],
        [id, "messages.post", true],
      ]),
  ],
])("a role that %s is handed on by who holds that: %s", async (_, isAllowed, prepare) => {
  // The role has no permissions of its own and nobody holds it yet, so whatever it gives or takes
  // comes from the channels prepared next.
  const { id } = await newRole(service, community, "Role", []);
  await prepare(id);
  const { roles } = await ask(service, otto, `GET ${org}/roles`);
  const shown = roles.find((role: { id: string }) => role.id === id);
  // canEdit stays true in every row, because an empty role holds no power that Otto lacks. Only
  // the other two flags follow the channels.
  expect(shown).toMatchObject({ canEdit: true, canAssign: isAllowed, canHandOn: isAllowed });
  const statuses = await tryAll(otto, id);
  // Every way must give the same answer: nine times 200 if allowed, nine times 403 if not. One way
  // that differs fails the comparison and is named in it.
  const expected = Object.keys(statuses).map((road) => [road, isAllowed ? 200 : 403]);
  expect(statuses).toEqual(Object.fromEntries(expected));
});

test("whoever has a role that opens a channel hands it on, and what they set up goes on without them", async () => {
  const role = await newRole(service, community, "Crew", [], otto);
  const channelId = await newPlace("crew", [
    ["everyone", VIEW, false],
    [role.id, VIEW, true],
  ]);
  const messageId = await say(service, ada, general, "Choose");
  const reactions = `PUT ${org}/channels/${general}/messages/${messageId}/reaction-roles`;
  await ask(service, otto, reactions, { reactionRoles: [{ emoji: "🎨", roleId: role.id }] });
  // Taken from Otto before Pia reacts, so her reaction has to work although the one who set it up
  // no longer has the role.
  await ask(service, ada, `DELETE /v1/roles/${role.id}/members/${otto.userId}`);
  await say(service, pia, general, { type: "reaction", target: messageId, emoji: "🎨" });
  // Polled because the role may reach Pia only after her reaction has been answered.
  await expect.poll(async () => (await send(pia, `GET /v1/conversations/${channelId}`)).status).toBe(200);
});

test("a channel that was closed by archiving its role stays closed to who has the role", async () => {
  const role = await newRole(service, community, "Crew", [], otto, pia);
  const channelId = await newPlace("crew", [
    ["everyone", VIEW, false],
    [role.id, VIEW, true],
  ]);
  // Archiving with revision 1 moves the role to 2. Otto's refused attempt leaves it there, so Ada
  // can restore with the same number.
  const restore = (person: Person) =>
    send(person, `PATCH /v1/roles/${role.id}`, { baseRev: 2, archived: false });
  await ask(service, ada, `PATCH /v1/roles/${role.id}`, { baseRev: 1, archived: true });
  const { roles } = await ask(service, otto, `GET ${org}/roles?includeArchived=true`);
  const shown = roles.find(({ id }: { id: string }) => id === role.id);
  expect(shown).toMatchObject({ archived: true, canEdit: true, canHandOn: false });
  expect((await restore(otto)).status).toBe(403);
  // Both still hold the role, but while it is archived only the denial for everyone counts, and
  // the channel answers 404.
  for (const person of [otto, pia])
    expect((await send(person, `GET /v1/conversations/${channelId}`)).status).toBe(404);
  expect((await restore(ada)).status).toBe(200);
  // Pia gets back in without being given the role again.
  expect((await send(pia, `GET /v1/conversations/${channelId}`)).status).toBe(200);
});

test("whoever is kept out by a role doesn't take it off, and brings back one that they have archived", async () => {
  const exile = await newRole(service, community, "Exile", [], otto);
  const crew = await newRole(service, community, "Crew", [], otto);
  await newPlace("square", [[exile.id, VIEW, false]]);
  await newPlace("crew", [
    ["everyone", VIEW, false],
    [crew.id, VIEW, true],
  ]);
  // Taking the role off and archiving it would both lift the denial in "square", so both are
  // refused to Otto, who is kept out by it.
  expect((await send(otto, `DELETE /v1/roles/${exile.id}/members/${otto.userId}`)).status).toBe(403);
  expect((await send(otto, `PATCH /v1/roles/${exile.id}`, { baseRev: 1, archived: true })).status).toBe(403);
  // Unlike in the test before, Otto archives the role himself while it still opens "crew" to him,
  // and may then undo that with revision 2.
  await ask(service, otto, `PATCH /v1/roles/${crew.id}`, { baseRev: 1, archived: true });
  await ask(service, otto, `PATCH /v1/roles/${crew.id}`, { baseRev: 2, archived: false });
});
