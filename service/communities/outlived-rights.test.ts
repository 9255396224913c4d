/** What lets somebody into a channel, or lets them look after it, ends with its reason. */
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newBot } from "../testing/own-bots";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole, say } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada, "Ben");
const [ben] = community.members as [Person];
const org = `/v1/orgs/${community.orgId}`;
await ask(service, ada, `PATCH ${org}`, { visibility: "public", joinPolicy: "open" });
const { everyone } = await ask(service, ada, `GET ${org}/roles`);
const permissions = [...everyone.permissions, "channels.create"];
await ask(service, ada, `PUT ${org}/roles/everyone`, { permissions });
const crew = await newRole(service, community, "Crew", []);
const { invite } = await ask(service, ada, `POST ${org}/invites/standard`);

const status = async (person: Person, route: string, body?: object) =>
  (await request(service.origin, route, body, person.token)).status;
const sees = async (person: Person, channelId: string) =>
  (await status(person, `GET /v1/conversations/${channelId}`)) === 200;

const CLOSED = { subject: "everyone", allow: [], deny: ["channels.view"] };
const BEN = `user:${ben.userId}`;
const LET_IN = { subject: BEN, allow: ["channels.view", "channels.manage"], deny: ["messages.embed"] };

async function newChannel(maker: Person, more: object = {}): Promise<string> {
  const body = { name: "den", kind: "PUBLIC", autoJoin: true, ...more };
  return (await ask(service, maker, `POST ${org}/channels`, body)).channel.id;
}

async function newCategory(...rules: object[]): Promise<string> {
  const { category } = await ask(service, ada, `POST ${org}/categories`, { name: "Dens" });
  for (const rule of rules) await ask(service, ada, `PUT /v1/categories/${category.id}/overwrites`, rule);
  return category.id;
}

async function withRules(channelId: string, ...rules: object[]): Promise<string> {
  for (const rule of rules) await ask(service, ada, `PUT /v1/conversations/${channelId}/overwrites`, rule);
  return channelId;
}

/** Each makes a channel that Ben is in by name alone. */
const WAYS_IN = {
  "made a private channel": () => newChannel(ben, { kind: "PRIVATE" }),
  "made a channel that was closed since": async () => withRules(await newChannel(ben), CLOSED),
  "is named by a private channel": async () => withRules(await newChannel(ada, { kind: "PRIVATE" }), LET_IN),
  "is named by a closed channel": async () => withRules(await newChannel(ada), CLOSED, LET_IN),
  "is named by a closed category": async () =>
    newChannel(ada, { categoryId: await newCategory(CLOSED, LET_IN) }),
  "is named by a closed category whose channels are joined one by one": async () =>
    newChannel(ada, { autoJoin: false, categoryId: await newCategory(CLOSED, LET_IN) }),
};

const comeBack = () => ask(service, ben, "POST /v1/invites/accept", { code: invite.code });

const WAYS_OUT: Record<string, (channelId: string) => Promise<unknown>> = {
  "is taken out of it": (id) => ask(service, ada, `DELETE /v1/conversations/${id}/members/${ben.userId}`),
  "leaves it": (id) => ask(service, ben, `DELETE /v1/conversations/${id}/members/${ben.userId}`),
  "is removed from the community, and invited again": async () => {
    await ask(service, ada, `DELETE ${org}/members/${ben.userId}`);
    await comeBack();
  },
  "leaves the community, and finds it again": async () => {
    await ask(service, ben, "POST /v2/orgs/leave", { orgIds: [community.orgId] });
    await ask(service, ben, `POST /v1/communities/${community.orgId}/join`);
  },
  "is banned, forgiven and added again": async () => {
    await ask(service, ada, `POST ${org}/bans`, { userId: ben.userId });
    await ask(service, ada, `DELETE ${org}/bans/${ben.userId}`);
    await ask(service, ada, `POST ${org}/members`, { userIds: [ben.userId] });
  },
  "has had their time as a guest": async () => {
    await ask(service, ada, `PATCH ${org}/members/${ben.userId}`, { role: "GUEST" });
    await ask(service, ada, `PUT ${org}/members/${ben.userId}/expiry`, { expiresAt: 0 });
    await ask(service, ada, `GET ${org}/members`);
    await comeBack();
  },
};

const ROADS = Object.keys(WAYS_IN).flatMap((way) => Object.keys(WAYS_OUT).map((out) => [way, out] as const));

test.each(ROADS)("who %s and %s stays outside", async (way, out) => {
  const channelId = await WAYS_IN[way as keyof typeof WAYS_IN]();
  const place = `/v1/conversations/${channelId}`;
  expect(await sees(ben, channelId)).toBe(true);
  await WAYS_OUT[out]?.(channelId);
  // Every change of the rules looks again at who is in the channel.
  await withRules(channelId, { subject: crew.id, allow: [], deny: ["messages.polls"] });
  expect(await status(ben, `GET ${place}`)).toBe(404);
  expect(await status(ben, `POST ${place}/join`)).toBe(404);
  expect(await status(ben, `DELETE ${place}`, { confirmName: "den" })).toBe(404);
  await ask(service, ada, `PATCH ${place}`, { topic: "Still looked after" });
  await withRules(channelId, LET_IN);
  expect(await sees(ben, channelId)).toBe(true);
});

test("what somebody is kept from waits for the day on which they come back", async () => {
  const channelId = await withRules(await newChannel(ada, { kind: "PRIVATE" }), LET_IN);
  for (const out of Object.values(WAYS_OUT)) {
    await out(channelId);
    const { overwrites } = await ask(service, ada, `GET /v1/conversations/${channelId}/overwrites`);
    expect(overwrites).toMatchObject([{ subject: BEN, allow: [], deny: LET_IN.deny }]);
    await withRules(channelId, LET_IN);
  }
});

test("whoever is let in again looks after nothing", async () => {
  const channelId = await newChannel(ben, { kind: "PRIVATE" });
  const place = `/v1/conversations/${channelId}`;
  await ask(service, ada, `DELETE ${place}/members/${ben.userId}`);
  await ask(service, ada, `PUT ${place}/members/${ben.userId}`);
  const { conversation } = await ask(service, ben, `GET ${place}`);
  expect(conversation).toMatchObject({ joined: true, canManage: false, canManageAccess: false });
});

const mia = await newPerson(service, "Mia");
await ask(service, ada, `POST ${org}/members`, { userIds: [mia.userId] });
const MIA = `user:${mia.userId}`;
const managing = ["channels.manage", "channels.visibility"];

interface Closed {
  channelId: string;
  /** The category or the channel that she has closed. */
  place: string;
}

/** Each closes a channel to others, which Mia then sees as a manager alone. */
const CLOSINGS = {
  "a channel": async (): Promise<Closed> => {
    const channelId = await newChannel(ada);
    const place = `/v1/conversations/${channelId}`;
    await ask(service, mia, `PUT ${place}/overwrites`, CLOSED);
    return { channelId, place };
  },
  "a category": async (): Promise<Closed> => {
    const categoryId = await newCategory();
    const place = `/v1/categories/${categoryId}`;
    await ask(service, mia, `PUT ${place}/overwrites`, CLOSED);
    return { channelId: await newChannel(ada, { categoryId }), place };
  },
  "a category that the channel has left": async (): Promise<Closed> => {
    const { channelId } = await CLOSINGS["a category"]();
    const channels = [{ id: channelId, categoryId: null, position: 0 }];
    await ask(service, ada, `PUT ${org}/layout`, { channels });
    return { channelId, place: `/v1/conversations/${channelId}` };
  },
  "a channel to her own role": async (roleId: string): Promise<Closed> => {
    const rule = { subject: roleId, allow: ["channels.view"], deny: [] };
    const channelId = await withRules(await newChannel(ada, { kind: "PRIVATE" }), rule);
    const place = `/v1/conversations/${channelId}`;
    await ask(service, mia, `PUT ${place}/overwrites`, { ...rule, allow: [] });
    return { channelId, place };
  },
  "a channel where somebody has changed her rules since": async (): Promise<Closed> => {
    const closed = await CLOSINGS["a channel"]();
    await withRules(closed.channelId, { subject: MIA, allow: ["channels.view"], deny: ["messages.embed"] });
    return closed;
  },
};

const ENDS: Record<string, (roleId: string, place: string) => Promise<unknown>> = {
  "has lost her role": (id) => ask(service, ada, `DELETE /v1/roles/${id}/members/${mia.userId}`),
  "may do less with her role": (id) =>
    ask(service, ada, `PATCH /v1/roles/${id}`, { baseRev: 1, permissions: ["channels.manage"] }),
  "has a role that was archived": (id) =>
    ask(service, ada, `PATCH /v1/roles/${id}`, { baseRev: 1, archived: true }),
  "had a role that was deleted": async (id) => {
    await ask(service, ada, `PATCH /v1/roles/${id}`, { baseRev: 1, archived: true });
    await ask(service, ada, `DELETE /v1/roles/${id}`);
  },
  "manages everything but this": (subject, place) =>
    ask(service, ada, `PUT ${place}/overwrites`, { subject, allow: [], deny: managing }),
  "was a guest meanwhile": async () => {
    for (const role of ["GUEST", "MEMBER"])
      await ask(service, ada, `PATCH ${org}/members/${mia.userId}`, { role });
  },
};

const LOSSES = Object.keys(CLOSINGS).flatMap((what) => Object.keys(ENDS).map((end) => [what, end] as const));

test.each(LOSSES)("who has closed %s and %s doesn't see it any more", async (what, end) => {
  const { id: roleId } = await newRole(service, community, "Managers", managing, mia);
  const { channelId, place } = await CLOSINGS[what as keyof typeof CLOSINGS](roleId);
  const channel = `/v1/conversations/${channelId}`;
  await ask(service, mia, `POST ${channel}/join`);
  await say(service, mia, channelId, "Mine");
  await ENDS[end]?.(roleId, place);
  expect(await status(mia, `GET ${channel}`)).toBe(404);
  expect(await status(mia, `DELETE ${channel}`, { confirmName: "den" })).toBe(404);
  // Nor does she hear what is said there, or stand among those who see it.
  const { members } = await ask(service, ada, `GET ${channel}/members`);
  expect(JSON.stringify(members)).not.toContain(mia.userId);
  const { overwrites } = await ask(service, ada, `GET ${place}/overwrites`);
  const own = overwrites.find(({ subject }: { subject: string }) => subject === MIA);
  expect(own?.allow ?? []).toEqual([]);
  // Who lets her in again means it.
  await ask(service, ada, `PUT ${place}/overwrites`, { subject: MIA, allow: ["channels.view"], deny: [] });
  expect(await sees(mia, channelId)).toBe(true);
});

test("who has made a channel and closed it stays in it without their role, and so does a manager in a time-out", async () => {
  const { id: roleId } = await newRole(service, community, "Managers", managing, mia);
  const own = await newChannel(mia);
  await ask(service, mia, `PUT /v1/conversations/${own}/overwrites`, CLOSED);
  const { channelId } = await CLOSINGS["a channel"]();
  const until = Date.now() + 60_000;
  await ask(service, ada, `PUT ${org}/members/${mia.userId}/timeout`, { until });
  await withRules(channelId, { subject: crew.id, allow: [], deny: ["messages.polls"] });
  expect([await sees(mia, own), await sees(mia, channelId)]).toEqual([true, true]);
  expect(await status(mia, `PATCH /v1/conversations/${channelId}`, { topic: "Quiet" })).toBe(403);
  await ask(service, ada, `DELETE /v1/roles/${roleId}/members/${mia.userId}`);
  expect([await sees(mia, own), await sees(mia, channelId)]).toEqual([true, false]);
  await ask(service, ada, `PUT ${org}/members/${mia.userId}/timeout`, { until: null });
  await ask(service, mia, `PATCH /v1/conversations/${own}`, { topic: "Still mine" });
});

test("nobody comes back by a move that is taken back, to a stage, or as a program", async () => {
  const categoryId = await newCategory(CLOSED, LET_IN);
  const room = await withRules(await newChannel(ada, { voice: true, stage: true }), CLOSED, LET_IN);
  const place = `/v1/conversations/${room}`;
  const move = (to: string | null) =>
    ask(service, ada, `PUT ${org}/layout`, { channels: [{ id: room, categoryId: to, position: 0 }] });
  await ask(service, ada, `PUT ${place}/stage/speakers/${ben.userId}`);
  await move(categoryId);
  await ask(service, ada, `DELETE ${org}/members/${ben.userId}`);
  await comeBack();
  await move(null);
  expect(await sees(ben, room)).toBe(false);
  const { conversation } = await ask(service, ada, `GET ${place}`);
  expect(conversation.options.speakerIds).toEqual([]);

  const { id: botId } = await newBot(service, ada, "Echo");
  const add = () => ask(service, ada, `POST ${org}/bots`, { botId });
  await add();
  await withRules(room, { subject: `user:${botId}`, allow: ["channels.view"], deny: [] });
  await ask(service, ada, `DELETE ${org}/bots/${botId}`);
  await add();
  const { capabilities } = await ask(service, ada, `GET ${place}/permission-preview?userId=${botId}`);
  expect(capabilities).toContainEqual({ key: "channels.view", label: "See channels", allowed: false });
});
