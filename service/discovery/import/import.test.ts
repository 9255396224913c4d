/*
 * Plays through connecting a Discord server and importing it, by the same routes a client would
 * use. Each test connects a server for Ada, starts an import and lets it go on by opening a socket
 * again and again, until its status is no longer "running". The tests share one service and Ada's
 * account, so communities and connections outlast the test that made them. The second test expects
 * its community to be the only one Ada has, and so has to come before the third, which makes
 * another.
 */
import { randomUUID } from "node:crypto";
import * as v from "valibot";
import { expect, test } from "vitest";
import {
  DiscordImport,
  DiscordImportItem,
  DiscordPreview,
} from "../../../contract/communities/import-records";
import { discordAuthorization } from "../../../desktop/shared/browser-flows";
import { request } from "../../testing/client";
import { connectDiscord, visitDiscord } from "../../testing/discord";
import { newPerson, type Person } from "../../testing/people";
import { serviceForFile } from "../../testing/running";
import { listen } from "../../testing/socket";
import { ask, newCommunity } from "../../testing/talk";

const service = await serviceForFile({ administrators: ["ada@example.test"] });
const ada = await newPerson(service, "Ada");

const refusal = async (person: Person, route: string, body: object) =>
  (await request(service.origin, route, body, person.token)).code;
const everything = { icon: true, roles: true, rolePermissions: false, channels: true, emojis: true };
/**
 * Starts from the usual choices and lets a test change single ones. What comes back is checked
 * against the contract.
 */
const begin = async (connectionId: string, destination: object, options = {}) => {
  const body = { connectionId, destination, options: { ...everything, ...options } };
  return v.parse(DiscordImport, (await ask(service, ada, "POST /v1/discord/imports", body)).import);
};
/**
 * Puts the summary and its items into one object, so that a test can compare counts and single
 * items from the same answer.
 */
const look = async (id: string) => {
  const answer = await ask(service, ada, `GET /v1/discord/imports/${id}`);
  const items = v.parse(v.array(DiscordImportItem), answer.items);
  return { ...v.parse(DiscordImport, answer.import), items };
};

/** Whoever comes sets off what is due. */
async function knock(): Promise<void> {
  // Opening the connection is enough; nothing is sent over it before it closes.
  await (await listen(service, ada)).close();
}
/**
 * Has no limit of its own: an import that never ends shows as a test that runs out of time.
 */
async function finish(id: string) {
  for (;;) {
    await knock();
    const known = await look(id);
    if (known.status !== "running") return known;
  }
}

test("only who manages a server connects it, by an answer that is theirs and counts once", async () => {
  const ben = await newPerson(service, "Ben");
  const connect = async () => (await ask(service, ada, "POST /v1/discord/connect")).url;
  const back = "POST /v1/discord/callback";
  const url = await connect();
  expect(discordAuthorization(url)).not.toBeNull();
  // Coming back without having chosen a server gives no answer to redeem, and the same address can
  // be visited again.
  expect(await visitDiscord(service, url, null)).toBeNull();
  const result = (await visitDiscord(service, url, "Pixel Potters")) as object;
  // Neither Ben's attempt nor the guessed code uses up the answer, as Ada can still redeem it
  // afterwards.
  expect(await refusal(ben, back, result)).toBe("invalid_return");
  expect(await refusal(ada, back, { ...result, code: "guess" })).toBe("invalid_return");
  await ask(service, ada, back, result);
  // The very same answer is refused now, because the first success removed its state.
  expect(await refusal(ada, back, result)).toBe("invalid_return");
  const foreign = (await visitDiscord(service, await connect(), "Somebody Else's Bakery")) as object;
  // Here the answer itself is right, and it is the missing rights on that server that count.
  expect(await refusal(ada, back, foreign)).toBe("not_managed");
  const { connections } = await ask(service, ada, "GET /v1/discord/status");
  // The refused server has left no connection behind.
  expect(connections).toMatchObject([{ guildName: "Pixel Potters" }]);
});

test("an import that breaks off in the middle makes one community and everything in it once", async () => {
  const { id: connectionId } = await connectDiscord(service, ada, "Night Owls");
  const { id, orgId } = await begin(connectionId, { name: "Owls" });
  await knock();
  const { counts } = await look(id);
  // Both checks are needed: the restart has to come when some items are made and others aren't, or
  // it would prove nothing.
  expect(counts.done).toBeGreaterThan(0);
  expect(counts.pending).toBeGreaterThan(0);
  await service.restart();

  const { status, items } = await finish(id);
  expect(status).toBe("completed_with_errors");
  // One emoji that can't be had fails alone, while all the other items are done.
  expect(items.filter((item) => item.status !== "done")).toMatchObject([
    { name: "lost_feather", status: "failed", note: "Discord doesn't have it any more." },
  ]);
  const { orgs } = await ask(service, ada, "GET /v1/orgs");
  expect(orgs).toMatchObject([{ id: orgId, name: "Owls", visibility: "private", joinPolicy: "invite" }]);
  const { channels } = await ask(service, ada, `GET /v1/orgs/${orgId}/channels`);
  // Forty different names and, below, forty channels: had the restart made one twice, the two
  // numbers would differ.
  expect(new Set(channels.map(({ name }: { name: string }) => name)).size).toBe(40);
  expect([channels.length, channels[0].categoryName]).toEqual([40, "Floor 1"]);
  expect((await ask(service, ada, `GET /v1/orgs/${orgId}/roles`)).roles).toHaveLength(8);
});

test("a community keeps what it has, nobody becomes an administrator, and what had no room comes by a retry", async () => {
  const { orgId } = await newCommunity(service, ada);
  const place = `/v1/orgs/${orgId}`;
  // Has the same name as a category on the Discord server, so the plan must skip it and use the
  // one that is there.
  await ask(service, ada, `POST ${place}/categories`, { name: "Studio", requestId: randomUUID() });
  const limit = (count: number | null) =>
    ask(service, ada, `PUT /v1/admin/orgs/${orgId}/limits`, { limits: { "roles.custom": count } });
  // The server brings three roles, so with room for two exactly one fails.
  await limit(2);
  const { id: connectionId } = await connectDiscord(service, ada, "Pixel Potters");
  const answer = await ask(
    service,
    ada,
    `GET /v1/discord/connections/${connectionId}/preview?orgId=${orgId}`,
  );
  const left = v.parse(DiscordPreview, answer).items.filter(({ action }) => action === "skip");
  expect(left.map(({ name }) => name)).toEqual(["Musicbox", "Studio"]);

  const { id } = await begin(connectionId, { orgId }, { rolePermissions: true });
  const first = await finish(id);
  // The two skipped items are those the preview announced.
  expect(first.counts).toMatchObject({ failed: 1, skipped: 2 });
  // With the limit gone, the retry has only the failed role to make. Everything else is already
  // done or skipped.
  await limit(null);
  await ask(service, ada, `POST /v1/discord/imports/${id}/retry`);
  expect((await finish(id)).status).toBe("completed");

  const { roles } = await ask(service, ada, `GET ${place}/roles`);
  const powers = roles.map(({ name, permissions }: { name: string; permissions: string[] }) => [
    name,
    permissions,
  ]);
  // Compared in full, so that one permission too many on any role fails the test.
  expect(Object.fromEntries(powers)).toEqual({
    "Kiln keeper": [],
    Moderator: ["members.remove", "messages.manage", "members.timeout", "audit.view"],
    Regular: ["messages.mention_all"],
  });
  const { channels } = await ask(service, ada, `GET ${place}/channels`);
  const named = (name: string) => channels.find((channel: { name: string }) => channel.name === name);
  expect(named("keepers")).toMatchObject({ kind: "PRIVATE", memberCount: 1 });
  // The forum went into the category that was there before.
  expect(named("works-in-progress")).toMatchObject({ format: "forum", categoryName: "Studio" });
  expect(named("Night shift")).toMatchObject({ voice: true });

  // The same server a second time, without its roles, has nothing left to bring. The refusal is
  // turned into text here; an import that did start would be an object and fail the check below.
  const again = await begin(connectionId, { orgId: orgId }, { roles: false }).catch(String);
  expect(again).toContain("nothing to import");
});
