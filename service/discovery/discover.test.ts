/*
 * Drives a running service over its HTTP routes to check which public communities a stranger can
 * find, preview and join. Both tests share one service and its people: Ada, who owns nearly all
 * the communities, Gus as the outsider, and a crowd of four that is added to each new community.
 * The first test compares whole result lists, so it depends on nothing else having been listed
 * before it. The second takes a single community through a series of changed settings, and each
 * step builds on the state the one before left.
 */
import { randomUUID } from "node:crypto";
import * as v from "valibot";
import { expect, test } from "vitest";
import { CommunityPreview, DiscoverCommunity } from "../../contract/communities/discovery-records";
import { request } from "../testing/client";
import { newPerson } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask } from "../testing/talk";

const service = await serviceForFile({ administrators: ["ada@example.test"] });
const ada = await newPerson(service, "Ada");
const guest = await newPerson(service, "Gus");
/**
 * The four sign-ups start together here and are awaited just below, where only the user ids are
 * kept.
 */
const people = ["Ben", "Cem", "Dora", "Emil"].map((name) => newPerson(service, name));
/** Enough of them make a community that is listed. */
const crowd = (await Promise.all(people)).map(({ userId }) => userId);

/**
 * The query goes into the address as it stands, so callers write spaces as "+". Parsing against
 * the contract makes a wrongly shaped answer fail here, before any test compares its fields.
 */
async function found(query: string, person = guest): Promise<DiscoverCommunity[]> {
  const { communities } = await ask(service, person, `GET /v1/discover?${query}`);
  return v.parse(v.array(DiscoverCommunity), communities);
}
const names = async (query: string) => (await found(query)).map(({ name }) => name);

/**
 * The order matters: the community must exist before the crowd can be added and its listing set.
 * With the owner and the crowd it has five members.
 */
async function listed(name: string, changes: object = {}, owner = ada): Promise<string> {
  const about = {
    name,
    requestId: randomUUID(),
    kind: "community",
    visibility: "public",
    joinPolicy: "open",
  };
  const { org } = await ask(service, owner, "POST /v1/orgs", about);
  await ask(service, owner, `POST /v1/orgs/${org.id}/members`, { userIds: crowd });
  await ask(service, owner, `PUT /v1/orgs/${org.id}/discovery`, changes);
  return org.id;
}
/**
 * Reads the failure code out of the answer, so that a test can compare the reason for a refusal.
 */
const refusal = async (route: string, person = guest) =>
  (await request(service.origin, route, null, person.token)).code;

test("communities are found by name, description and tag, and Vantro's own come first", async () => {
  const pots = await listed("Pots & Clay", {
    description: "We turn wheels.",
    tags: ["pottery", "hand made"],
  });
  const bikes = await listed("Wheels", { tags: ["cycling", "hand made"] });
  // Brings this community to six members against five in Wheels, which decides their order when
  // nothing is searched for.
  await ask(service, guest, `POST /v1/communities/${pots}/join`);
  await listed("Vantro Help");
  await listed("Vantro Staff", {}, guest);

  // The community with a similar name that Gus owns is missing here, although it has a crowd of
  // the same size.
  expect(await names("")).toEqual(["Vantro Help", "Pots & Clay", "Wheels"]);
  // A match in the name goes before size: Wheels has five members but is named so, while the other
  // only mentions wheels in its description.
  expect(await names("q=WHEELS")).toEqual(["Wheels", "Pots & Clay"]);
  // The words may stand in different places, here "turn" in the description and "clay" in the
  // name.
  expect(await names("q=turn+clay")).toEqual(["Pots & Clay"]);
  expect(await names("tag=hand+made&q=wheel")).toEqual(["Wheels", "Pots & Clay"]);
  // A tag counts only as a whole, so "hand" doesn't find "hand made".
  expect(await names("tag=hand")).toEqual([]);
  expect(await found("tag=pottery")).toMatchObject([{ joined: true, memberCount: 6, official: false }]);

  // Two separate ways out of the list: one community gives up being discoverable, the other stops
  // being public.
  await ask(service, ada, `PUT /v1/orgs/${bikes}/discovery`, { discoverable: false });
  await ask(service, ada, `PATCH /v1/orgs/${pots}`, { visibility: "private" });
  expect(await names("")).toEqual(["Vantro Help"]);
});

test("who isn't in a community sees what every new member would, and comes in only where the door is open", async () => {
  const orgId = await listed("Open House");
  const place = `/v1/orgs/${orgId}`;
  const join = `POST /v1/communities/${orgId}/join`;
  const preview = async () =>
    v.parse(CommunityPreview, await ask(service, guest, `GET /v1/communities/${orgId}/preview`));
  const channel = async (name: string, kind: string) => {
    const made = await ask(service, ada, `POST ${place}/channels`, { name, kind, topic: "Ssh" });
    return made.channel.id;
  };
  await channel("secret", "PRIVATE");
  const closed = await channel("closed", "PUBLIC");
  // Public by kind, but closed to everyone by this rule. The preview has to leave it out just like
  // the private channel.
  const rule = { subject: "everyone", allow: [], deny: ["channels.view"] };
  await ask(service, ada, `PUT /v1/conversations/${closed}/overwrites`, rule);
  const { channels, joined } = await preview();
  expect(joined).toBe(false);
  expect(channels.map(({ name }) => name)).toEqual([
    "welcome",
    "announcements",
    "general",
    "introductions",
    "Lounge",
  ]);

  // From here one barrier at a time is put up and taken down again before the next, so that each
  // refusal code can have only one cause.
  await ask(service, ada, `PATCH ${place}`, { joinPolicy: "invite" });
  expect(await refusal(join)).toBe("invite_only");
  await ask(service, ada, `PATCH ${place}`, { joinPolicy: "open" });
  await ask(service, ada, `PUT ${place}/application`, { questions: ["Why?"] });
  expect(await refusal(join)).toBe("application_needed");
  await ask(service, ada, `PUT ${place}/application`, { questions: null });
  await ask(service, ada, `PUT ${place}/lock`, { duration: "1h" });
  expect(await refusal(join)).toBe("community_locked");
  expect((await preview()).community.invitesPausedUntil).toBeGreaterThan(Date.now());
  await ask(service, ada, `PUT ${place}/lock`, { duration: null });
  // The pause ends after 60 seconds and the service's clock is then moved on by 61, so the preview
  // must show no pause any more.
  await ask(service, ada, `PUT ${place}/security`, { invitesPausedUntil: Date.now() + 60_000 });
  expect(await refusal(join)).toBe("joining_paused");
  await service.pass(61_000);
  expect((await preview()).community.invitesPausedUntil).toBeNull();

  await ask(service, ada, `PATCH ${place}`, { visibility: "private" });
  // Both routes give the same answer, so neither tells an outsider that a private community
  // exists.
  expect([await refusal(join), await refusal(`GET /v1/communities/${orgId}/preview`)]).toEqual([
    "not_found",
    "not_found",
  ]);
  await ask(service, ada, `PATCH ${place}`, { visibility: "public", joinPolicy: "open" });
  expect(await ask(service, guest, join)).toMatchObject({ org: { id: orgId, myRole: "MEMBER" } });
  // Joining a second time is answered, not refused.
  expect(await ask(service, guest, join)).toMatchObject({ alreadyMember: true });

  // A ban ends the membership and bars joining, yet the preview still opens and says so.
  await ask(service, ada, `POST ${place}/bans`, { userId: guest.userId, reason: null });
  expect(await preview()).toMatchObject({ joined: false, banned: true });
  expect(await refusal(join)).toBe("banned");
});
