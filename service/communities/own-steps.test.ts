/** What somebody who looks after channels closes to others, they can open again. */
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole, say } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada, "Mia", "Ned");
const [mia, ned] = community.members as [Person, Person];
const org = `/v1/orgs/${community.orgId}`;
const managing = ["channels.manage", "channels.visibility"];
const managers = await newRole(service, community, "Managers", managing, mia, ned);

const send = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);
const sees = async (person: Person, channelId: string) =>
  (await send(person, `GET /v1/conversations/${channelId}`)).status === 200;

async function newPlaces() {
  const { category } = await ask(service, ada, `POST ${org}/categories`, { name: "Place" });
  const body = { name: "place", kind: "PUBLIC", autoJoin: true, categoryId: category.id };
  const { channel } = await ask(service, ada, `POST ${org}/channels`, body);
  return {
    channel: `/v1/conversations/${channel.id}`,
    category: `/v1/categories/${category.id}`,
    id: channel.id,
  };
}

test.each([
  ["channel", "everyone", "channels.view"],
  ["channel", "everyone", "messages.post"],
  ["channel", "everyone", "channels.visibility"],
  ["channel", managers.id, "channels.view"],
  ["channel", managers.id, "channels.manage"],
  ["category", "everyone", "channels.view"],
  ["category", managers.id, "channels.visibility"],
] as const)("in a %s, %s can have %s back from whoever took it", async (kind, subject, key) => {
  const places = await newPlaces();
  const rules = `${places[kind]}/overwrites`;
  const closed = await ask(service, mia, `PUT ${rules}`, { subject, allow: [], deny: [key] });
  expect(closed.canManage).toBe(true);
  await say(service, mia, places.id, "Still here");
  if (key === "channels.view") expect(await sees(ned, places.id)).toBe(false);
  await ask(service, mia, `PUT ${rules}`, { subject, allow: [], deny: [] });
  expect((await ask(service, mia, `GET ${rules}`)).overwrites).toEqual([]);
  expect(await sees(ned, places.id)).toBe(true);
});

test("who takes something from all members can give it back to them, and nobody else who lost it", async () => {
  await newRole(service, community, "Deputies", ["roles.manage"], mia, ned);
  const { everyone } = await ask(service, ada, `GET ${org}/roles`);
  const { permissions } = everyone;
  const less = permissions.filter((key: string) => key !== "messages.polls");
  const save = async (person: Person, keys: string[]) =>
    (await send(person, `PUT ${org}/roles/everyone`, { permissions: keys })).status;
  expect([await save(mia, less), await save(ned, permissions), await save(mia, permissions)]).toEqual([
    200, 403, 200,
  ]);
});

test("who hides the roles from all members still sees them", async () => {
  const { permissions } = (await ask(service, ada, `GET ${org}/roles`)).everyone;
  const save = (keys: string[]) => ask(service, mia, `PUT ${org}/roles/everyone`, { permissions: keys });
  await save(permissions.filter((key: string) => key !== "roles.view"));
  expect((await ask(service, mia, `GET ${org}/roles`)).everyone.returnable).toEqual(["roles.view"]);
  await save(permissions);
});

test("whoever asks to be shut out is, and nobody takes back what others have taken from them", async () => {
  const { channel, id } = await newPlaces();
  const rules = `PUT ${channel}/overwrites`;
  const deny = ["messages.post"];
  await ask(service, ada, rules, { subject: "everyone", allow: [], deny });
  expect((await send(mia, rules, { subject: "everyone", allow: [], deny: [] })).status).toBe(403);
  await ask(service, mia, rules, { subject: "everyone", allow: [], deny: [...deny, "channels.view"] });
  expect(await sees(mia, id)).toBe(true);
  const gone = await ask(service, mia, rules, { subject: `user:${mia.userId}`, allow: [], deny: [] });
  expect(await sees(mia, id)).toBe(false);
  expect(gone.removed).toBe(0);
});

test("a channel for a role stays open to the one who takes it from the role", async () => {
  const { channel, id } = await newPlaces();
  const rules = `PUT ${channel}/overwrites`;
  await ask(service, ada, `PATCH ${channel}`, { kind: "PRIVATE" });
  await ask(service, ada, `DELETE ${channel}/members/${mia.userId}`);
  await ask(service, ada, rules, { subject: managers.id, allow: ["channels.view"], deny: [] });
  await ask(service, mia, rules, { subject: managers.id, allow: [], deny: [] });
  expect(await sees(mia, id)).toBe(true);
});
