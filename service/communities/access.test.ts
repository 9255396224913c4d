/*
 * Checks who may see, enter and move channels in a community, how long guests stay, and who
 * handles invitations. The tests share one running service and Ada, but each makes a community of
 * its own, so roles and rules don't carry over. Requests go through ask where the body is of
 * interest and through send where the status is. Visibility is mostly read with seenBy, which
 * gives the names of the channels that a person's own list contains.
 */
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, newRole, type TestCommunity } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

const send = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);

async function seenBy(person: Person, { orgId }: TestCommunity): Promise<string[]> {
  const { channels } = await ask(service, person, `GET /v1/orgs/${orgId}/channels`);
  return channels.map(({ name }: { name: string }) => name);
}

/**
 * Takes sight of a place from everybody; letIn gives it back to one subject, which is the id of a
 * role or "user:" with the id of a person. The tests put both on the same place, and the narrower
 * rule has to win.
 */
const CLOSED = { subject: "everyone", allow: [], deny: ["channels.view"] };
const letIn = (subject: string) => ({ subject, allow: ["channels.view"], deny: [] });

test("a channel for a role is at no moment open to others, and whoever makes it stays in it", async () => {
  const community = await newCommunity(service, ada, "Kim", "Kai", "Leo");
  const [kim, kai, leo] = community.members as [Person, Person, Person];
  const rights = ["channels.create", "channels.manage", "channels.visibility"];
  await newRole(service, community, "Organiser", rights, kim);
  const crew = await newRole(service, community, "Crew", [], kai);
  const body = { name: "crew", kind: "PRIVATE" };
  const { channel } = await ask(service, kim, `POST /v1/orgs/${community.orgId}/channels`, body);
  const place = `/v1/conversations/${channel.id}`;
  // The order is the point: the channel is closed to everyone and opened to the crew before it
  // turns public. If it turned public first, Leo could see it until the rule came, so he is asked
  // after each step and not just at the end.
  for (const [route, change] of [
    [`PUT ${place}/overwrites`, CLOSED],
    [`PUT ${place}/overwrites`, letIn(crew.id)],
    [`PATCH ${place}`, { kind: "PUBLIC" }],
  ] as const) {
    await ask(service, kim, route, change);
    expect(await seenBy(leo, community)).not.toContain("crew");
  }
  // Kim doesn't have the Crew role and is covered by the rule for everyone, yet keeps the channel
  // she made.
  expect(await seenBy(kim, community)).toContain("crew");
  const { conversation } = await ask(service, kai, `GET ${place}`);
  // Kai never asked to join: the rule for his role has made him a member.
  expect(conversation.joined).toBe(true);
});

test("a guest sees what they are let into by name, be it a channel or a category", async () => {
  const community = await newCommunity(service, ada, "Gus");
  const [gus] = community.members as [Person];
  await ask(service, ada, `PATCH /v1/orgs/${community.orgId}/members/${gus.userId}`, { role: "GUEST" });
  // A guest starts with nothing, not even the channels that are open to members.
  expect(await seenBy(gus, community)).toEqual([]);
  const { general = "" } = community.channels;
  const person = `user:${gus.userId}`;
  await ask(service, ada, `PUT /v1/conversations/${general}/overwrites`, letIn(person));
  expect(await seenBy(gus, community)).toEqual(["general"]);
  const { categories } = await ask(service, ada, `GET /v1/orgs/${community.orgId}/categories`);
  await ask(service, ada, `PUT /v1/categories/${categories[0].id}/overwrites`, letIn(person));
  // The rule on the category brings in the channels that have none of their own for Gus, and
  // general stays visible beside them.
  expect(await seenBy(gus, community)).toEqual(["welcome", "announcements", "general"]);
  const { conversation } = await ask(service, gus, `GET /v1/conversations/${general}`);
  // Being let in by name makes the guest a member who can write, not just somebody who sees the
  // channel.
  expect(conversation).toMatchObject({ joined: true, canPost: true });
});

test("a channel moves out of a closed category only by who may decide who sees it", async () => {
  const community = await newCommunity(service, ada, "Mo", "Max");
  const [mo, max] = community.members as [Person, Person];
  const org = `/v1/orgs/${community.orgId}`;
  // Mo can manage channels but lacks channels.visibility, and the refusals below rest on that
  // difference.
  const manager = await newRole(service, community, "Manager", ["channels.manage"], mo);
  const { category } = await ask(service, ada, `POST ${org}/categories`, { name: "Staff" });
  await ask(service, ada, `PUT /v1/categories/${category.id}/overwrites`, CLOSED);
  await ask(service, ada, `PUT /v1/categories/${category.id}/overwrites`, letIn(manager.id));
  const { general, welcome } = community.channels;
  const move = (id: string | undefined, categoryId: string | null) => ({
    channels: [{ id, categoryId, position: 0 }],
  });
  // Ada puts general into the closed category, so from here on only its rules hide the channel
  // from Max.
  await ask(service, ada, `PUT ${org}/layout`, move(general, category.id));

  // Outside the category general would be open to everyone, so this move decides who sees it.
  expect((await send(mo, `PUT ${org}/layout`, move(general, null))).status).toBe(403);
  // Deleting the category would set general free in the same way, so it needs the same right.
  expect((await send(mo, `DELETE /v1/categories/${category.id}`)).status).toBe(403);
  expect(await seenBy(max, community)).not.toContain("general");
  // These two moves open nothing that was closed: general stays where it is, and welcome comes
  // from a category without such a rule. Managing channels is enough for them.
  await ask(service, mo, `PUT ${org}/layout`, move(general, category.id));
  await ask(service, mo, `PUT ${org}/layout`, move(welcome, null));
});

test("a preview doesn't show a private channel to those who aren't in it", async () => {
  const community = await newCommunity(service, ada, "Pam", "Pit");
  const [pam, pit] = community.members as [Person, Person];
  const body = { name: "plans", kind: "PRIVATE" };
  const { channel } = await ask(service, ada, `POST /v1/orgs/${community.orgId}/channels`, body);
  await ask(service, ada, `PUT /v1/conversations/${channel.id}/members/${pam.userId}`, { role: "MEMBER" });
  const seesIt = async ({ userId }: Person) => {
    const place = `GET /v1/conversations/${channel.id}/permission-preview?userId=${userId}`;
    const { steps, capabilities } = await ask(service, ada, place);
    const { allowed } = capabilities.find(({ key }: { key: string }) => key === "channels.view");
    // The reply explains itself step by step and also gives a verdict for each right. The last
    // step has to agree with the verdict, or the preview would contradict itself.
    expect(steps.at(-1).effective.includes("channels.view")).toBe(allowed);
    return allowed;
  };
  // Pam was added by hand, Pit wasn't, and Ada made the channel.
  expect([await seesIt(pam), await seesIt(pit), await seesIt(ada)]).toEqual([true, false, true]);
});

test("a guest who becomes a member gets the roles that all members get", async () => {
  const community = await newCommunity(service, ada, "Gil");
  const [gil] = community.members as [Person];
  const role = await newRole(service, community, "Regulars", []);
  const member = `PATCH /v1/orgs/${community.orgId}/members/${gil.userId}`;
  // Gil has to be a guest before the role is set to go to everyone, or he would get it at that
  // moment and his later promotion would show nothing.
  await ask(service, ada, member, { role: "GUEST" });
  const autoAssign = { mode: "everyone", before: null };
  await ask(service, ada, `PUT /v1/roles/${role.id}/extras`, { autoAssign });
  await ask(service, ada, member, { role: "MEMBER" });
  const { members } = await ask(service, ada, `GET /v1/roles/${role.id}/members`);
  // Ada gets the role as well, as she is a member too. Both sides are sorted because the order of
  // members doesn't matter here.
  expect(members.map(({ id }: { id: string }) => id).sort()).toEqual([ada.userId, gil.userId].sort());
});

test("guests stay no longer than the community allows, however they came to be some", async () => {
  const DAY_MS = 24 * 3_600_000;
  const community = await newCommunity(service, ada, "Gia");
  const [gia] = community.members as [Person];
  const org = `/v1/orgs/${community.orgId}`;
  // The invitation promises 300 days and is made before the limit of 7 exists, so the limit has to
  // be applied when Joe accepts.
  const terms = { role: "GUEST", maxUses: 1, expiresInHours: 72, guestDays: 300 };
  const { invite } = await ask(service, ada, `POST ${org}/invites`, terms);
  await ask(service, ada, `PUT ${org}/guest-policy`, { guestsAllowed: true, guestMaxDays: 7 });
  const joe = await newPerson(service, "Joe");
  await ask(service, joe, "POST /v1/invites/accept", { code: invite.code });
  // Gia becomes a guest without any invitation, the second way in which somebody could escape the
  // limit.
  await ask(service, ada, `PATCH ${org}/members/${gia.userId}`, { role: "GUEST" });
  const { members } = await ask(service, ada, `GET ${org}/members`);
  // Members without an end give null and drop out, which leaves the ends of Joe and Gia.
  const ends = members.flatMap(({ expiresAt }: { expiresAt: number | null }) => expiresAt ?? []);
  expect(ends).toHaveLength(2);
  // The minute on top leaves room for small differences in time.
  expect(Math.max(...ends)).toBeLessThanOrEqual(Date.now() + 7 * DAY_MS + 60_000);
  const end = (expiresAt: number | null) =>
    send(ada, `PUT ${org}/members/${gia.userId}/expiry`, { expiresAt });
  // No end at all is refused just like 30 days, since both go past the 7 allowed, while 3 days are
  // within them.
  expect((await end(null)).status).toBe(403);
  expect((await end(Date.now() + 30 * DAY_MS)).status).toBe(403);
  expect((await end(Date.now() + 3 * DAY_MS)).status).toBe(200);
});

test("whoever looks after a community sees and revokes the invitations of others", async () => {
  const community = await newCommunity(service, ada, "Ira", "Ivo", "Ida");
  const [ira, ivo, ida] = community.members as [Person, Person, Person];
  // Each of the two rights has to be enough alone, so Ira and Ivo get one each and Ida gets
  // neither.
  await newRole(service, community, "Keeper", ["workspace.edit"], ira);
  await newRole(service, community, "Usher", ["members.invites.manage"], ivo);
  const org = `/v1/orgs/${community.orgId}`;
  const terms = { role: "MEMBER", maxUses: 1, expiresInHours: 1 };
  const page = await listen(service, ada);
  for (const keeper of [ira, ivo]) {
    const { invite } = await ask(service, ada, `POST ${org}/invites`, terms);
    expect((await ask(service, keeper, `GET ${org}/invites`)).invites[0].id).toBe(invite.id);
    expect((await send(ida, `DELETE /v1/invites/${invite.id}`)).status).toBe(403);
    // Uses up the frame that the new invitation caused, so that the wait after the deletion can't
    // be met by it.
    await page.next("org.updated");
    await ask(service, keeper, `DELETE /v1/invites/${invite.id}`);
    await page.next("org.updated");
  }
  await page.close();
  expect((await ask(service, ida, `GET ${org}/invites`)).invites).toEqual([]);
});

test("the link that stays is taken back by whoever manages invitations, and lets nobody in from then on", async () => {
  const community = await newCommunity(service, ada, "Lea", "Len");
  const [lea, leo] = community.members as [Person, Person];
  await newRole(service, community, "Doorkeeper", ["members.invites.manage"], leo);
  await newRole(service, community, "Host", ["members.invite"], lea);
  const org = `/v1/orgs/${community.orgId}`;
  const { invite } = await ask(service, lea, `POST ${org}/invites/standard`);
  // Lea made the link but may only invite, so it isn't in her list. Leo, who manages invitations,
  // finds it there, with null for a number of uses without limit.
  expect((await ask(service, lea, `GET ${org}/invites`)).invites).toEqual([]);
  const { invites } = await ask(service, leo, `GET ${org}/invites`);
  expect(invites).toMatchObject([{ id: invite.id, status: "active", maxUses: null }]);
  await ask(service, leo, `DELETE /v1/invites/${invite.id}`);
  // Lea has to be outside the community for her attempt to accept the code to mean anything.
  await ask(service, ada, `DELETE ${org}/members/${lea.userId}`);
  expect((await send(lea, "POST /v1/invites/accept", { code: invite.code })).status).toBe(404);
  // Asking for the standing link again must give a fresh code, or the one taken back would work
  // once more.
  expect((await ask(service, ada, `POST ${org}/invites/standard`)).invite.code).not.toBe(invite.code);
});

test("whoever tries many codes isn't let in by a right one among them", async () => {
  const { orgId } = await newCommunity(service, ada);
  const { invite } = await ask(service, ada, `POST /v1/orgs/${orgId}/invites/standard`);
  const eve = await newPerson(service, "Eve");
  const preview = (code: string) => send(eve, "POST /v1/invites/preview", { code });
  for (let count = 0; count < 30; count++) await preview("AAAA-BBBB-CCCC");
  // The code is right, but after 30 wrong ones the answer is 429 all the same, so it doesn't tell
  // Eve that she has found one.
  expect((await preview(invite.code)).status).toBe(429);
});
