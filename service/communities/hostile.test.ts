/** What curious, banned and inventive people try, on all roads into a community. */
import { expect, test, vi } from "vitest";
import { Router } from "../router";
import { request } from "../testing/client";
import { changesOf, fullCommunity, SECRET } from "../testing/full-community";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole, post, say } from "../testing/talk";

const log: string[] = [];
const added = vi.spyOn(Router.prototype, "add");
const service = await serviceForFile({ log: (line) => log.push(line) });
const routes = added.mock.calls.flatMap(([table]) => Object.keys(table));
const owner = await newPerson(service, "Owner");
const stranger = await newPerson(service, "Stranger");
const community = await fullCommunity(service, owner);
const { orgId, ids, channels, member, guest, banned } = community;
const org = `/v1/orgs/${orgId}`;
const general = channels.general ?? "";

const send = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);
const code = async (...sent: Parameters<typeof send>) => (await send(...sent)).code;

async function read({ token }: Person, path: string): Promise<{ status: number; text: string }> {
  const answer = await fetch(service.origin + path, { headers: { authorization: `Bearer ${token}` } });
  return { status: answer.status, text: await answer.text() };
}

/** Every address that can be read, with these ids in it. */
function paths(idOf: (name: string) => string | undefined): string[] {
  return routes.flatMap((route) => {
    const [method, path = ""] = route.split(" ");
    const isMeeting = path.startsWith("/v1/meetings/");
    const filled = path.replace(/:(\w+)/g, (_, name) => idOf(isMeeting ? "meeting" : name) ?? "none");
    return method === "GET" && /^\/v\d\//.test(path) ? [filled, `${filled}?q=${SECRET}`] : [];
  });
}

test("strangers and banned people neither learn of a community nor change it", async () => {
  const own = paths((name) => ids[name]).filter((path) => path.includes(orgId));
  expect(own.length).toBeGreaterThan(50);
  for (const person of [stranger, banned]) {
    for (const path of own)
      expect([path, (await read(person, path)).status]).toEqual([path, expect.toBeOneOf([403, 404])]);
    for (const [route, body] of changesOf(community))
      expect([route, await code(person, route, body)]).toEqual([route, "not_found"]);
  }
});

test("what lies behind closed doors shows on no road", async () => {
  const isTold = async (person: Person, path: string) => {
    const { text } = await read(person, path);
    return [SECRET, ids.channel ?? "", ids.room ?? ""].some((secret) => text.includes(secret));
  };
  const all = paths((name) => ids[name]);
  expect(await isTold(owner, `${org}/channels`)).toBe(true);
  for (const person of [member, guest, stranger]) {
    const telling: string[] = [];
    for (const path of all) if (await isTold(person, path)) telling.push(path);
    expect(telling, person.name).toEqual([]);
  }
  // Only who may fill an empty category knows of it, and guests don't learn what roles there are.
  expect((await read(member, `${org}/categories`)).text).not.toContain("Studio");
  expect((await read(guest, `/v1/conversations/${general}/overwrites`)).text).not.toContain("Artists");
});

test("names that every object has are no ids", async () => {
  for (const id of ["constructor", "__proto__"]) {
    for (const path of paths((name) => (name === "org" ? orgId : id))) await read(owner, path);
    for (const query of [`audit?action=${id}`, `audit?actorId=${id}`]) await read(owner, `${org}/${query}`);
  }
  expect(log.filter((line) => line.includes("failed"))).toEqual([]);
});

test("what was said before somebody came stays closed on every road, and the directory as well", async () => {
  const { orgId: id, channels: places } = await newCommunity(service, owner);
  const place = `/v1/orgs/${id}`;
  const earlier = await say(service, owner, places.general ?? "", "Long ago");
  const { role } = await ask(service, owner, `POST ${place}/roles`, { name: "All" });
  const autoAssign = { mode: "everyone", before: null };
  await ask(service, owner, `PUT /v1/roles/${role.id}/extras`, { autoAssign });
  const permissions = ["channels.view", "roles.view", "messages.post"];
  await ask(service, owner, `PUT ${place}/roles/everyone`, { permissions });
  await ask(service, owner, `POST ${place}/members`, { userIds: [stranger.userId] });
  const talk = `/v2/conversations/${places.general}`;
  for (const path of [
    `${talk}/messages`,
    `${talk}/message-collections`,
    "/v2/messages/summary",
    "/v2/messages/search?q=long",
  ]) {
    expect([path, (await read(stranger, path)).text.includes(earlier)]).toEqual([path, false]);
  }
  for (const path of [`${place}/members`, `/v1/roles/${role.id}/members`]) {
    expect([path, (await read(stranger, path)).status]).toEqual([path, 403]);
  }
  await ask(service, owner, `DELETE ${place}/members/${stranger.userId}`);
});

test("nobody acts on those above them, whichever way they try, nor do they themselves mind their own", async () => {
  const {
    orgId: id,
    members,
    channels: places,
    ...rest
  } = await newCommunity(service, owner, "Boss", "Host");
  const [boss, host] = members as [Person, Person];
  const place = `/v1/orgs/${id}`;
  const made = { orgId: id, members, channels: places, ...rest };
  await newRole(service, made, "Bosses", ["reports.view"], boss);
  const powers = [
    "channels.manage",
    "voice.mute_members",
    "voice.move_members",
    "members.ban",
    "members.timeout",
  ];
  await newRole(service, made, "Hosts", [...powers, "members.remove", "members.nicknames"], host);
  const stage = { name: "stage", kind: "PUBLIC", voice: true, stage: true, autoJoin: true };
  const { channel } = await ask(service, owner, `POST ${place}/channels`, stage);
  const { channel: hidden } = await ask(service, owner, `POST ${place}/channels`, {
    name: "hidden",
    kind: "PRIVATE",
  });
  for (const { userId } of members)
    await ask(service, owner, `PUT /v1/conversations/${hidden.id}/members/${userId}`);
  const speaker = `/v1/conversations/${channel.id}/stage/speakers/${boss.userId}`;
  await ask(service, host, `PUT ${speaker}`);
  const { userId } = boss;
  const tries: [route: string, body?: object][] = [
    [`DELETE ${speaker}`],
    [`DELETE /v1/conversations/${hidden.id}/members/${userId}`],
    [`DELETE ${place}/members/${userId}`],
    [`POST ${place}/bans`, { userId }],
    [`POST ${place}/voice-bans`, { userId }],
    [`PUT ${place}/members/${userId}/timeout`, { until: null }],
    [`PUT ${place}/voice/members/${userId}/mute`, { muted: true }],
    [`POST ${place}/voice/members/${userId}/disconnect`],
  ];
  for (const [route, body] of tries)
    expect([route, await code(host, route, body)]).toEqual([route, "forbidden"]);
  await ask(service, boss, `DELETE /v1/conversations/${hidden.id}/members/${userId}`);
});

test("a request that comes again is known by its place as well", async () => {
  const other = await newCommunity(service, owner);
  const requestId = "again";
  const bodies: [what: string, body: object][] = [
    ["channels", { name: "new", kind: "PUBLIC" }],
    ["categories", { name: "new" }],
    ["roles", { name: "new" }],
    [`channels/CHANNEL/webhooks`, {}],
  ];
  for (const [what, body] of bodies) {
    const makeIn = async (id: string, channelId = "") => {
      const route = `POST /v1/orgs/${id}/${what.replace("CHANNEL", channelId)}`;
      const [made] = Object.values(await ask(service, owner, route, { ...body, requestId })) as {
        id: string;
      }[];
      return made?.id;
    };
    const first = await makeIn(orgId, general);
    expect(await makeIn(orgId, general)).toBe(first);
    expect(await makeIn(other.orgId, other.channels.general)).not.toBe(first);
  }
  const end = (id: string) =>
    ask(service, owner, `DELETE /v1/orgs/${id}`, { confirmName: "Makers", requestId });
  await end(other.orgId);
  await end(other.orgId);
  const another = await newCommunity(service, owner);
  await end(another.orgId);
  expect(await code(owner, `GET /v1/orgs/${another.orgId}`)).toBe("not_found");
});

test("no time lies outside of the calendar, and a guest whose time is over is gone", async () => {
  const { role } = await ask(service, owner, `POST ${org}/roles`, { name: "Early" });
  const expiry = `PUT ${org}/members/${guest.userId}/expiry`;
  for (const time of [8.64e15 + 1, 1e308, -1, 1.5]) {
    const tries: [route: string, body: object][] = [
      [`PUT /v1/roles/${role.id}/extras`, { autoAssign: { mode: "joined_before", before: time } }],
      [`PUT ${org}/security`, { invitesPausedUntil: time }],
      [`PUT ${org}/members/${member.userId}/timeout`, { until: time }],
      [expiry, { expiresAt: time }],
    ];
    for (const [route, body] of tries)
      expect([route, time, await code(owner, route, body)]).toEqual([route, time, "invalid_request"]);
  }
  await ask(service, owner, expiry, { expiresAt: 0 });
  const { members } = await ask(service, owner, `GET ${org}/members`);
  expect(members.map(({ id }: { id: string }) => id)).not.toContain(guest.userId);
});

test("rules for roles that are gone take no room", async () => {
  const rules = `PUT /v1/conversations/${general}/overwrites`;
  for (let count = 0; count < 101; count++) {
    const { role } = await ask(service, owner, `POST ${org}/roles`, { name: "Brief" });
    await ask(service, owner, rules, { subject: role.id, allow: ["messages.post"], deny: [] });
    await ask(service, owner, `PATCH /v1/roles/${role.id}`, { baseRev: 1, archived: true });
    await ask(service, owner, `DELETE /v1/roles/${role.id}`);
  }
});

test("who is quiet for a while doesn't speak through a program, nor does anybody before agreeing to the rules", async () => {
  const made = await newCommunity(service, owner, "Maker", "Herald");
  const [maker, herald] = made.members as [Person, Person];
  const place = `/v1/orgs/${made.orgId}`;
  await newRole(service, made, "Hooks", ["webhooks.manage"], maker);
  const webhooks = `POST ${place}/channels/${made.channels.general}/webhooks`;
  const { webhook, token } = await ask(service, maker, webhooks, {});
  const timeout = `PUT ${place}/members/${maker.userId}/timeout`;
  const profile = { aboutMe: "Hello", pronouns: null, theme: null };
  const me = `PUT ${place}/members/${maker.userId}`;
  const speak = async () => [
    await code(maker, `${me}/nickname`, { nickname: "Hello" }),
    await code(maker, me.replace("PUT", "PATCH"), { title: "Hello" }),
    await code(maker, `${me}/profile`, { baseRev: 0, profile }),
    (await post(service, maker, made.channels.general ?? "", "Hello")).code,
    await code(maker, `${webhooks}/${webhook.id}/post`, { content: "Hello" }),
    await code(stranger, `POST /v1/webhooks/${webhook.id}/${token}`, { content: "Hello" }),
  ];
  await ask(service, owner, timeout, { until: Date.now() + 60_000 });
  expect(new Set(await speak())).toEqual(new Set(["timed_out"]));
  await ask(service, owner, timeout, { until: null });
  expect(new Set(await speak())).toEqual(new Set([null]));

  await newRole(service, made, "Heralds", ["workspace.edit"], herald);
  const feed = await ask(service, herald, `POST ${place}/lobby/feed`);
  await ask(service, owner, `PUT ${place}/members/${herald.userId}/timeout`, { until: Date.now() + 60_000 });
  expect(await code(stranger, `POST /v1/lobby-feed/${feed.token}`, { text: "Hello" })).toBe("timed_out");

  const room = { name: "room", kind: "PUBLIC", voice: true, autoJoin: true };
  const { channel } = await ask(service, owner, `POST ${place}/channels`, room);
  const rules = [{ title: "Be kind", description: null }];
  await ask(service, owner, `PUT ${place}/rules`, { channelId: null, required: true, rules });
  const startsAt = Date.now() + 60_000;
  const times = { startsAt, endsAt: startsAt + 60_000, timeZone: "UTC" };
  const meeting = { roomId: channel.id, title: "Rude", description: null, participantIds: [], ...times };
  expect(await code(maker, `POST ${place}/meetings`, meeting)).toBe("rules_not_agreed");
});
