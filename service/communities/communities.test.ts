/*
 * Drives a running service over HTTP and sockets to check how communities behave, from their
 * making, channels, roles and invitations to their end. The service and Ada are shared by all
 * tests, while each test makes a community of its own, so what one leaves there doesn't matter to
 * the next. Steps that should succeed go through ask, which gives the body; send and post give the
 * whole answer, so that refusals can be told apart by status or code. A channel that somebody may
 * not see is expected to answer 404, as if it didn't exist.
 */
import { randomUUID } from "node:crypto";
import * as v from "valibot";
import { expect, test } from "vitest";
import { Org, OrgActivityEntry } from "../../contract/communities/community-records";
import { Conversation } from "../../contract/conversations/conversation-records";
import { request } from "../testing/client";
import { newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, newRole, post, say, secondDevice, type TestCommunity } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

const send = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);

/**
 * Parsing with the contract's schema makes each use check the shape of the answer as well: a
 * channel that the client couldn't read throws here.
 */
async function channelsOf(person: Person, { orgId }: TestCommunity, more = "") {
  const { channels } = await ask(service, person, `GET /v1/orgs/${orgId}/channels${more}`);
  return v.parse(v.array(Conversation), channels);
}
const namesOf = (channels: { name: string | null }[]) => channels.map(({ name }) => name);

test("a community begins once, with the channels of its template, and the client can read it all", async () => {
  const body = {
    name: " Club ",
    description: null,
    requestId: randomUUID(),
    kind: "community",
    template: "club",
  };
  // The second request is sent only once the first has been answered, as by a client that lost the
  // answer. The same requestId has to bring back the same community.
  const [{ org }, again] = [
    await ask(service, ada, "POST /v1/orgs", body),
    await ask(service, ada, "POST /v1/orgs", body),
  ];
  expect(again.org.id).toBe(org.id);
  expect(v.parse(Org, org)).toMatchObject({
    name: "Club",
    myRole: "OWNER",
    canInvite: true,
    canManageOrg: true,
    memberCount: 1,
    kind: "community",
  });
  // channelsOf reads nothing but orgId, so the id alone is enough here.
  const channels = await channelsOf(ada, { orgId: org.id } as TestCommunity);
  expect(namesOf(channels)).toEqual([
    "welcome",
    "announcements",
    "general",
    "introductions",
    "ideas",
    "Meeting room",
  ]);
  // The owner may post everywhere, even in announcements, where a plain member gets 403 in a later
  // test.
  expect(channels.every(({ joined, canPost }) => joined && canPost)).toBe(true);
  // Exactly one entry may come back, so the repeated request must not have left a second.
  const { activity } = await ask(service, ada, `GET /v1/orgs/${org.id}/activity`);
  expect(v.parse(v.array(OrgActivityEntry), activity)).toMatchObject([
    { action: "org.create", actorName: "Ada" },
  ]);
});

test("the maker's other devices hear of a new community", async () => {
  // Another device of Ada's has to be listening before the community is made, or the news would
  // have gone by.
  const page = await listen(service, await secondDevice(service, ada));
  await newCommunity(service, ada);
  await page.next("org.updated");
  await page.close();
});

test("a channel that was asked for twice is made once", async () => {
  const { orgId } = await newCommunity(service, ada);
  const body = { name: "twice", kind: "PUBLIC", requestId: randomUUID() };
  const make = () => ask(service, ada, `POST /v1/orgs/${orgId}/channels`, body);
  // Both calls send the one body built above, requestId included. Building it inside make would
  // ask for two different channels.
  expect((await make()).channel.id).toBe((await make()).channel.id);
});

test("a channel for one role lets its holders in, and everybody else out at once", async () => {
  const community = await newCommunity(service, ada, "Mona", "Max");
  const [mona, max] = community.members as [Person, Person];
  const role = await newRole(service, community, "Crew", [], mona);
  // Max listens from before the channel exists, so that page.heard covers what he is told of it
  // from the start.
  const page = await listen(service, max);
  const body = { name: "crew", topic: null, scope: "ORG", kind: "PUBLIC", autoJoin: true, categoryId: null };
  const { channel } = await ask(service, ada, `POST /v1/orgs/${community.orgId}/channels`, body);
  expect(namesOf(await channelsOf(max, community))).toContain("crew");

  const rules = `PUT /v1/conversations/${channel.id}/overwrites`;
  const closed = await ask(service, ada, rules, { subject: "everyone", allow: [], deny: ["channels.view"] });
  // autoJoin put in Ada, Mona and Max. Closing the channel to everyone removes 2 of these 3: the
  // owner stays, and Mona goes as well, because her role has no entry yet.
  expect(closed).toMatchObject({ removed: 2, overwrites: [{ subject: "everyone", kind: "everyone" }] });
  const opened = await ask(service, ada, rules, { subject: role.id, allow: ["channels.view"], deny: [] });
  expect(opened).toMatchObject({ removed: 0, overwrites: [{}, { kind: "role", label: "Crew" }] });

  expect((await post(service, max, channel.id, "hi")).status).toBe(404);
  // No join comes before this: the role's entry alone lets Mona post, and afterwards she counts as
  // joined.
  await say(service, mona, channel.id, "crew only");
  expect((await ask(service, mona, `GET /v1/conversations/${channel.id}`)).conversation.joined).toBe(true);
  expect(namesOf(await channelsOf(max, community))).not.toContain("crew");
  const { activity } = await ask(service, max, `GET /v1/orgs/${community.orgId}/activity`);
  // Max may read the activity, but entries about a channel hidden from him have to be left out.
  expect(activity.some(({ target }: { target: string }) => target === channel.id)).toBe(false);
  // The match is exact, so the notice may carry the id and nothing else, such as the name of a
  // channel that is now closed to him.
  expect(page.heard("conv.updated")).toContainEqual({ t: "conv.updated", conversationId: channel.id });
  // The pong marks that what was sent before it has arrived, so an empty queue means that Mona's
  // message was kept from him.
  page.send({ t: "ping" });
  await page.next("pong");
  expect(page.heard("queue").flatMap(({ items }) => items)).toEqual([]);

  await ask(service, ada, `DELETE /v1/roles/${role.id}/members/${mona.userId}`);
  expect((await send(mona, `GET /v2/conversations/${channel.id}/messages`)).status).toBe(404);
  await page.close();
});

test("whoever may make channels looks after their own, and lets people into a private one", async () => {
  const community = await newCommunity(service, ada, "Kim", "Kai");
  const [kim, kai] = community.members as [Person, Person];
  await newRole(service, community, "Organiser", ["channels.create"], kim);
  const body = { name: "plans", topic: null, scope: "ORG", kind: "PRIVATE", categoryId: null };
  const { channel } = await ask(service, kim, `POST /v1/orgs/${community.orgId}/channels`, body);
  // Kim's role lets her make channels and no more; managing this one comes from having made it.
  // The 403 on general at the end shows that it reaches no further.
  expect(channel).toMatchObject({ canManage: true, canManageAccess: true, memberCount: 1 });
  expect((await send(kai, `POST /v1/conversations/${channel.id}/join`)).status).toBe(404);
  await ask(service, kim, `PUT /v1/conversations/${channel.id}/members/${kai.userId}`, { role: "MEMBER" });
  await say(service, kai, channel.id, "Thanks");
  const closed = { subject: "everyone", allow: [], deny: ["channels.view"] };
  await ask(service, kim, `PUT /v1/conversations/${channel.id}/overwrites`, closed);
  // Being added by name doesn't help Kai against an entry that shuts out everyone, while Kim, who
  // made the channel, can still post.
  expect((await post(service, kai, channel.id, "Still here?")).status).toBe(404);
  await say(service, kim, channel.id, "Just me");
  expect(
    (await send(kim, `PATCH /v1/conversations/${community.channels.general}`, { name: "x" })).status,
  ).toBe(403);
});

test("the rules of a channel hold for members, with all that the client needs to know", async () => {
  const community = await newCommunity(service, ada, "Nils");
  const [nils] = community.members as [Person];
  const { general = "", announcements = "" } = community.channels;
  const change = (changes: object) => ask(service, ada, `PATCH /v1/conversations/${general}`, changes);

  expect((await post(service, nils, announcements, "me too")).status).toBe(403);
  await change({ slowmodeSec: 30 });
  await say(service, nils, general, "first");
  const refused = await post(service, nils, general, "second");
  expect([refused.status, refused.code]).toEqual([429, "slowmode"]);
  // The refusal and the channel have to name the same moment, so that a client can show the wait
  // from either.
  const { nextPostAt } = refused.body.error.details;
  const { conversation } = await ask(service, nils, `GET /v1/conversations/${general}`);
  expect(conversation).toMatchObject({ slowmodeSec: 30, slowmodeExempt: false, nextPostAt });
  // 30,000 milliseconds are the 30 seconds of slowmodeSec, so the next post has to be let through
  // right at the end of the wait.
  await service.pass(30_000);
  const link = await say(service, nils, general, "third");

  // Slowmode goes off in the same change, or the next refusal could come from it instead of from
  // readOnly.
  await change({ slowmodeSec: 0, readOnly: true });
  expect((await post(service, nils, general, "x")).code).toBe("read_only_channel");
  const first = await say(service, ada, general, "Everybody reads this");
  await say(service, nils, general, { type: "reaction", target: first, emoji: "👍" });
  await change({ readOnly: false });
  const rules = `PUT /v1/conversations/${general}/overwrites`;
  const deny = ["messages.embed", "messages.react"];
  await ask(service, ada, rules, { subject: `user:${nils.userId}`, allow: [], deny });
  // An edit has to be checked like a new post, or a link could be put into a message that had none
  // when it was sent.
  const edit = { type: "edit", target: link, text: "https://example.test", mentions: [] };
  expect((await post(service, nils, general, edit)).code).toBe("links_not_allowed");
  expect((await post(service, nils, general, { type: "reaction", target: first, emoji: "🎉" })).code).toBe(
    "reactions_not_allowed",
  );
  // 👍 is the reaction Nils gave before he lost the right. Sending it again still has to work,
  // while the new 🎉 is refused.
  await say(service, nils, general, { type: "reaction", target: first, emoji: "👍" });
  for (const control of [{ type: "delete" }, { type: "pin", pinned: true }]) {
    const reply = await post(service, nils, general, { ...control, target: first });
    expect(reply.code).toBe("manage_messages_required");
  }
  const moderator = await newRole(service, community, "Moderator", ["messages.manage"], nils);
  await say(service, nils, general, { type: "delete", target: first });
  await ask(service, ada, `PATCH /v1/roles/${moderator.id}`, { baseRev: 1, archived: true });
  // The first message is deleted by now, so he tries to pin his own. Archiving the role has to end
  // its powers, though nobody took it from him.
  expect((await post(service, nils, general, { type: "pin", target: link, pinned: true })).status).toBe(403);

  // Archiving binds the owner too, whom readOnly didn't keep from posting.
  await change({ archived: true });
  expect((await post(service, ada, general, "x")).body.error.message).toBe("This channel is archived");
});

test("a forum's tag that is taken out and put in again keeps its posts, and one renamed to its name gets none", async () => {
  const { orgId } = await newCommunity(service, ada);
  const forum = {
    name: "help",
    kind: "PUBLIC",
    format: "forum",
    forumTags: [{ name: "Bug" }, { name: "Done" }],
  };
  const { channel } = await ask(service, ada, `POST /v1/orgs/${orgId}/channels`, forum);
  const [bug, done] = channel.forumTags;
  // The list that is sent replaces the old one, so a tag that isn't named in it is taken out.
  const save = async (...forumTags: object[]) =>
    (await ask(service, ada, `PATCH /v1/conversations/${channel.id}`, { forumTags })).conversation.forumTags;
  // One save leaves out Bug and puts in bug without an id. It has to get the old id back, though
  // the case differs, because that id is what ties posts to the tag.
  expect(await save(done, { name: "bug" })).toEqual([done, { id: bug.id, name: "bug" }]);
  // Here the old id lives on as Fault, so the new Bug must get one of its own, or it would take
  // over the posts of the renamed tag.
  const [, , another] = await save(done, { id: bug.id, name: "Fault" }, { name: "Bug" });
  expect([bug.id, done.id]).not.toContain(another.id);
});

test("nobody hands on more than they hold, and nobody changes what somebody else has just changed", async () => {
  const community = await newCommunity(service, ada, "Otto", "Olga");
  const [otto, olga] = community.members as [Person, Person];
  const { orgId } = community;
  const helper = await newRole(
    service,
    community,
    "Helper",
    ["roles.manage", "roles.assign", "channels.visibility"],
    otto,
  );
  const god = await newRole(service, community, "God", ["workspace.edit", "messages.manage"]);
  const restricted = await ask(service, ada, `POST /v1/orgs/${orgId}/roles`, {
    name: "Quiet",
    denies: ["messages.post"],
  });
  await ask(service, ada, `PUT /v1/roles/${restricted.role.id}/members/${otto.userId}`, {});

  const self = { subject: `user:${otto.userId}`, allow: ["messages.manage"], deny: [] };
  // Each attempt would give out more than Otto holds, or touch what is above him, such as a
  // stronger role or the owner. He may assign roles, and yet he can't rid himself of Quiet, which
  // restricts him.
  for (const [route, body] of [
    [`POST /v1/orgs/${orgId}/roles`, { name: "Own", permissions: ["workspace.edit"] }],
    [`PATCH /v1/roles/${helper.id}`, { baseRev: 1, permissions: ["roles.manage", "messages.manage"] }],
    [`PATCH /v1/roles/${god.id}`, { baseRev: 1, name: "Mine" }],
    [`PUT /v1/roles/${god.id}/members/${otto.userId}`, {}],
    [`DELETE /v1/roles/${restricted.role.id}/members/${otto.userId}`, {}],
    [`PUT /v1/orgs/${orgId}/roles/everyone`, { permissions: ["messages.manage"] }],
    [`PUT /v1/conversations/${community.channels.general}/overwrites`, self],
    [`PUT /v1/roles/${helper.id}/members/${ada.userId}`, {}],
    [`PATCH /v1/orgs/${orgId}/members/${otto.userId}`, { role: "ADMIN" }],
  ] as const) {
    // The route stands on both sides so that a failure says which attempt got through.
    expect([route, (await send(otto, route, body)).status]).toEqual([route, 403]);
  }
  // A role with no permissions hands on nothing that he lacks, so here the same powers are enough.
  const { role } = await ask(service, otto, `POST /v1/orgs/${orgId}/roles`, {
    name: "Greeter",
    permissions: [],
  });
  await ask(service, otto, `PUT /v1/roles/${role.id}/members/${olga.userId}`, {});
  await ask(service, ada, `PATCH /v1/roles/${role.id}`, { baseRev: 1, name: "Host" });
  // Ada's rename was based on revision 1 and moved the role on, so Otto's baseRev of 1 is out of
  // date. Without the refusal, Usher would silently replace Host.
  expect((await send(otto, `PATCH /v1/roles/${role.id}`, { baseRev: 1, name: "Usher" })).code).toBe(
    "stale_role",
  );
});

const accept = (person: Person, code: string) => send(person, "POST /v1/invites/accept", { code });

/**
 * Good for one use within one hour, unless more says otherwise.
 */
async function invite({ orgId, owner }: TestCommunity, more: object = {}) {
  const body = { role: "MEMBER", branchId: null, teamId: null, maxUses: 1, expiresInHours: 1, ...more };
  return (await ask(service, owner, `POST /v1/orgs/${orgId}/invites`, body)).invite;
}

test("an invitation lets in as many as it says, and its code is told once", async () => {
  const community = await newCommunity(service, ada);
  const [pia, quin] = [await newPerson(service, "Pia"), await newPerson(service, "Quin")];
  const { code } = await invite(community);
  // Three groups of four, without I, L, O, 0 and 1, which are easily mistaken for each other:
  // ABCD-EFGH-2345 would fit.
  expect(code).toMatch(/^[A-HJKMNP-Z2-9]{4}(?:-[A-HJKMNP-Z2-9]{4}){2}$/);
  expect(await ask(service, pia, "POST /v1/invites/preview", { code })).toMatchObject({
    alreadyMember: false,
  });
  // Two people race for an invitation with a single use, so either may win, but exactly one may
  // get 200. The lines below go on with whoever got in and whoever didn't.
  const both = await Promise.all([accept(pia, code), accept(quin, code.toLowerCase())]);
  expect(both.map(({ status }) => status).sort()).toEqual([200, 404]);
  const [inside, outside] = both[0]?.status === 200 ? [pia, quin] : [quin, pia];

  const revoked = await invite(community);
  expect((await send(inside, `DELETE /v1/invites/${revoked.id}`)).status).toBe(403);
  await ask(service, ada, `DELETE /v1/invites/${revoked.id}`);
  expect((await accept(outside, revoked.code)).code).toBe("invalid_invite");

  const { invites } = await ask(service, ada, `GET /v1/orgs/${community.orgId}/invites`);
  // The newest comes first: the revoked one was made after the one that is used up.
  expect(invites.map(({ status }: { status: string }) => status)).toEqual(["revoked", "used_up"]);
  // Four characters are one whole group of the code, so not even a shortened form that shows its
  // beginning may appear in the list.
  expect(JSON.stringify(invites)).not.toContain(code.slice(0, 4));

  const standing = () => ask(service, ada, `POST /v1/orgs/${community.orgId}/invites/standard`);
  const { invite: link } = await standing();
  // The standard invitation is the exception to codes being told once: asking again gives the same
  // one.
  expect((await standing()).invite.code).toBe(link.code);
  expect((await accept(outside, link.code)).status).toBe(200);
});

test("the community's link is nobody's own, whoever was the first to need it", async () => {
  const community = await newCommunity(service, ada, "Ruth");
  const [ruth] = community.members as [Person];
  await newRole(service, community, "Hosts", ["members.invite"], ruth);
  const { invite: link } = await ask(service, ruth, `POST /v1/orgs/${community.orgId}/invites/standard`);
  // The link came at Ruth's request, but that doesn't make it hers to delete, and members.invite
  // isn't enough for it either.
  expect((await send(ruth, `DELETE /v1/invites/${link.id}`)).status).toBe(403);
  await ask(service, ada, `DELETE /v1/invites/${link.id}`);
});

test("a community is handed over, left and ended by whom it belongs to", async () => {
  const community = await newCommunity(service, ada, "Sia", "Tom");
  const [sia, tom] = community.members as [Person, Person];
  const org = `/v1/orgs/${community.orgId}`;
  const pages = [await listen(service, sia), await listen(service, tom)];

  // The owner can't simply leave; the community has to be handed over first.
  expect((await send(ada, `DELETE ${org}/members/${ada.userId}`)).code).toBe("only_owner");
  const hand = (confirmName: string) =>
    send(ada, `POST ${org}/ownership`, { userId: sia.userId, confirmName });
  // The case of the name matters and the spaces around it don't: "makers" gives 400, " Makers "
  // gives 200. The wrong one has to go first, as Ada is no longer the owner after the right one.
  expect([(await hand("makers")).status, (await hand(" Makers ")).status]).toEqual([400, 200]);
  expect((await ask(service, ada, `GET ${org}`)).permissions).toMatchObject({
    isOwner: false,
    canManageOrg: true,
  });

  // An id she has nothing to do with ends up in notMember and doesn't keep her from leaving the
  // other.
  const left = await ask(service, ada, "POST /v2/orgs/leave", { orgIds: [community.orgId, "org_none"] });
  expect(left).toEqual({ left: [community.orgId], skippedOwned: [], notMember: ["org_none"] });
  const { conversations } = await ask(service, ada, "GET /v1/conversations");
  expect(conversations.filter(({ orgId }: { orgId: string }) => orgId === community.orgId)).toEqual([]);

  const end = { confirmName: "Makers", requestId: randomUUID() };
  // Ending is stricter than handing over: here a single space in front of the name is already
  // refused.
  expect((await send(sia, `DELETE ${org}`, { ...end, confirmName: " Makers" })).status).toBe(400);
  // The second request comes when the community is already gone. It carries the same requestId, so
  // it has to be answered as done and not as unknown.
  for (const _ of ["first", "its answer was lost"]) await ask(service, sia, `DELETE ${org}`, end);
  for (const page of pages) {
    expect(await page.next("org.deleted")).toEqual({
      t: "org.deleted",
      orgId: community.orgId,
      reason: "deleted",
    });
    await page.close();
  }
  expect((await ask(service, tom, "GET /v1/conversations")).conversations).toEqual([]);
});

test("a template brings channels, roles and permissions, and no people", async () => {
  const community = await newCommunity(service, ada, "Uma");
  const [uma] = community.members as [Person];
  const org = `/v1/orgs/${community.orgId}`;
  const role = await newRole(service, community, "Crew", ["messages.manage"], uma);
  const rules = `PUT /v1/conversations/${community.channels.general}/overwrites`;
  await ask(service, ada, rules, { subject: role.id, allow: ["messages.announce"], deny: [] });
  // This entry is about a person, so the template has to leave it out: general in the copy may
  // have the role's entry and no other.
  await ask(service, ada, rules, { subject: `user:${uma.userId}`, allow: [], deny: ["messages.post"] });
  const { template } = await ask(service, ada, `POST ${org}/templates`, {});
  expect(template).toMatchObject({
    counts: { categories: 2, channels: 5, roles: 1 },
    outOfDate: false,
    uses: 0,
  });
  await ask(service, ada, `POST ${org}/categories`, { name: "More" });
  expect((await ask(service, ada, `GET ${org}/templates`)).template.outOfDate).toBe(true);

  const body = { name: "Copy", description: null, requestId: randomUUID(), kind: "community" };
  const copy = await ask(service, uma, "POST /v1/orgs", { ...body, templateCode: template.code });
  const { roles } = await ask(service, uma, `GET /v1/orgs/${copy.org.id}/roles`);
  // Uma holds Crew in the original, yet memberCount is 0 in the copy, though she made it herself.
  expect(roles).toMatchObject([{ name: "Crew", permissions: ["messages.manage"], memberCount: 0 }]);
  const channels = await channelsOf(uma, { ...community, orgId: copy.org.id });
  const general = channels.find(({ name }) => name === "general");
  const { overwrites } = await ask(service, uma, `GET /v1/conversations/${general?.id}/overwrites`);
  // The entry has to name the copy's own role. One that still pointed at the old id would do
  // nothing for the holders of the new role.
  expect(overwrites).toMatchObject([{ subject: roles[0].id, allow: ["messages.announce"] }]);
  expect(roles[0].id).not.toBe(role.id);
});

test("channels and categories stand where they are put, and a moved channel takes on its new category's rules", async () => {
  const community = await newCommunity(service, ada, "Vic");
  const [vic] = community.members as [Person];
  const org = `/v1/orgs/${community.orgId}`;
  const { category } = await ask(service, ada, `POST ${org}/categories`, { name: "Staff" });
  const closed = { subject: "everyone", allow: [], deny: ["channels.view"] };
  await ask(service, ada, `PUT /v1/categories/${category.id}/overwrites`, closed);
  // Vic gets 2 of the 3 categories, because Staff is closed to him.
  expect((await ask(service, vic, `GET ${org}/categories`)).categories).toHaveLength(2);

  const { categories } = await ask(service, ada, `GET ${org}/categories`);
  // Staff was made last, so turning the order round puts it first, and welcome, at position 0 in
  // it, becomes the first channel of all.
  const order = categories.map(({ id }: { id: string }) => id).reverse();
  const { welcome, general } = community.channels;
  const moved = [{ id: welcome, categoryId: category.id, position: 0 }];
  // The one person removed is Vic, whom the rules of Staff shut out; Ada stays as the owner.
  const answer = await ask(service, ada, `PUT ${org}/layout`, { categories: order, channels: moved });
  expect(answer).toMatchObject({
    ok: true,
    removed: 1,
    categories: [{ id: category.id, channelCount: 1 }, {}, {}],
  });
  expect(namesOf(await channelsOf(ada, community))[0]).toBe("welcome");
  expect(namesOf(await channelsOf(vic, community))).not.toContain("welcome");

  // What had closed the channel goes with it, or all that was said there would be open to everybody.
  await ask(service, ada, `PUT ${org}/layout`, {
    channels: [{ id: welcome, categoryId: null, position: 0 }],
  });
  expect(namesOf(await channelsOf(vic, community))).not.toContain("welcome");
  await ask(service, ada, `PUT ${org}/layout`, { channels: moved });
  await ask(service, ada, `DELETE /v1/categories/${category.id}`);
  expect(namesOf(await channelsOf(vic, community))).not.toContain("welcome");
  expect((await send(vic, `GET /v2/conversations/${welcome}/messages`)).status).toBe(404);
  // By now welcome has gone into Staff twice and come out twice, the second time because the
  // category was deleted. It still has to hold the entry exactly once.
  const { overwrites } = await ask(service, ada, `GET /v1/conversations/${welcome}/overwrites`);
  expect(overwrites).toMatchObject([closed]);
  expect((await send(ada, `DELETE /v1/conversations/${general}`, { confirmName: "generals" })).status).toBe(
    400,
  );
  // The # and the spaces around the name are ignored, while one letter too many, as in generals,
  // is refused.
  await ask(service, ada, `DELETE /v1/conversations/${general}`, { confirmName: " # general " });
  expect(namesOf(await channelsOf(vic, community))).not.toContain("general");
});

test("members are found by their names and nicknames, unless they have blocked whoever searches", async () => {
  const { orgId, members } = await newCommunity(service, ada, "Lena", "Karl");
  const [lena, karl] = members as [Person, Person];
  await ask(service, ada, `PUT /v1/orgs/${orgId}/members/${lena.userId}/nickname`, { nickname: "Lemon Léa" });
  const found = async (words: string) =>
    (await ask(service, karl, `GET /v1/orgs/${orgId}/members?q=${words}`)).members.map(
      ({ id }: { id: string }) => id,
    );
  // Small letters without the accent find Léa, and as the second word of the nickname at that.
  expect(await found("lea")).toEqual([lena.userId]);
  // Lemon, Léa and Lena all begin with le, and still she may come up only once.
  expect(await found("le")).toEqual([lena.userId]);
  await ask(service, lena, "POST /v1/blocks", { userId: karl.userId });
  // Only the nickname is kept from somebody she has blocked: lea now finds nobody, while her own
  // name still finds her.
  expect([await found("lea"), await found("lena")]).toEqual([[], [lena.userId]]);
});

test("invitations end, and guests see what somebody adds them to until their last day", async () => {
  const community = await newCommunity(service, ada, "Rosa");
  const [rosa] = community.members as [Person];
  const gus = await newPerson(service, "Gus");
  const old = await invite(community);
  const { code } = await invite(community, { role: "GUEST", guestDays: 2, expiresInHours: 72 });
  // 3,600,000 milliseconds are one hour, so the first invitation, good for 1 hour, has just run
  // out, while the second is good for 72.
  await passTime(service, 3_600_000, ada, gus);
  expect((await accept(gus, old.code)).status).toBe(404);
  expect((await accept(gus, code)).status).toBe(200);
  // A guest begins with no channels at all, not even those that are open to members.
  expect(await channelsOf(gus, community)).toEqual([]);

  const { general = "" } = community.channels;
  await ask(service, ada, `PUT /v1/conversations/${general}/members/${gus.userId}`, { role: "MEMBER" });
  expect(namesOf(await channelsOf(gus, community))).toEqual(["general"]);
  // 2 × 24 hours are the 2 guestDays, and Gus accepted just before. Nobody takes him out, so the
  // time alone has to end his stay.
  await passTime(service, 2 * 24 * 3_600_000, gus, rosa);
  const page = await listen(service, gus);
  await say(service, rosa, general, "Is he gone?");
  expect(await page.next("org.updated")).toBeTruthy();
  // After the news about the community nothing more may come, so Rosa's message must not have
  // reached him.
  expect(await page.drain()).toEqual([]);
  expect((await ask(service, gus, "GET /v1/orgs")).orgs).toEqual([]);
  await page.close();
});
