/** Who is in a private channel, for how long, and on which roads it shows. */
import { expect, test } from "vitest";
import { turnOnBot } from "../testing/bots";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, newRole, post, say, type TestCommunity } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

const send = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);

const community = await newCommunity(service, ada, "Ben");
const [ben] = community.members as [Person];
/**
 * Goes into each message that roadsTo has the owner send, so that the search road has a word to
 * find the channel by.
 */
const SECRET = "quincunx";
const OPENING = { allow: ["channels.view"], deny: [] };

async function newDen(community: TestCommunity, more: object = {}): Promise<string> {
  const body = { name: "den", kind: "PRIVATE", ...more };
  return (await ask(service, community.owner, `POST /v1/orgs/${community.orgId}/channels`, body)).channel.id;
}

/** What somebody finds of a channel, by the road on which they find it. */
async function roadsTo(person: Person, { orgId, owner }: TestCommunity, channelId: string) {
  const place = `/v1/conversations/${channelId}`;
  // The socket is opened and emptied before the owner speaks, so that only this new message can
  // count as heard. The pong answers a ping sent after the message; without waiting for it, an
  // empty queue could just mean that nothing had arrived yet.
  const page = await listen(service, person);
  await page.drain();
  const messageId = await say(service, owner, channelId, `The ${SECRET} again`);
  page.send({ t: "ping" });
  await page.next("pong");
  const isIn = (answer: object, text: string) => JSON.stringify(answer).includes(text);
  // Only a 404 counts as closed, since a 403 still tells that the channel exists. A badly formed
  // body would be refused with 400 and so pass for an open road, which is why that answer fails
  // the test at once.
  const opened = async (route: string, body?: object) => {
    const { status, code } = await send(person, route, body);
    expect([route, status, code]).not.toEqual([route, 400, "invalid_request"]);
    return status !== 404;
  };
  const listed = async (route: string) => isIn((await send(person, route)).body, channelId);
  // 43 letters and one = make 44 characters, the length of 32 bytes in Base64, so the answer can
  // turn on the channel and not on the form of the request.
  const file = { conversationId: channelId, size: 10, sha256: `${"A".repeat(43)}=` };
  // The roads are tried one after another as written, and joining comes early: whoever may still
  // join is a member on the roads after it. The last one is asked as the owner, since it is about
  // what others see of the person.
  const roads = {
    "the channel": await opened(`GET ${place}`),
    joining: await opened(`POST ${place}/join`),
    history: await opened(`GET /v2/conversations/${channelId}/messages`),
    threads: await opened(`GET /v2/conversations/${channelId}/message-collections?kind=threads`),
    posting: (await post(service, person, channelId, "Hello")).status !== 404,
    calls: await opened("POST /v1/calls", { conversationId: channelId, video: false }),
    people: await opened(`GET ${place}/members`),
    files: await opened("POST /v1/attachments/uploads", file),
    commands: await opened(`GET /v1/orgs/${orgId}/commands?channelId=${channelId}`),
    rules: await opened(`GET ${place}/overwrites`),
    "own conversations": await listed("GET /v1/conversations"),
    "the community's channels": await listed(`GET /v1/orgs/${orgId}/channels`),
    search: await listed(`GET /v2/messages/search?q=${SECRET}`),
    summary: await listed("GET /v2/messages/summary"),
    "the queue": isIn(page.heard("queue"), messageId),
    "the list of its people": isIn(await ask(service, owner, `GET ${place}/members`), person.userId),
  };
  await page.close();
  // Gives the names of the open roads, so that a failed comparison with [] says which ones they
  // are.
  return Object.entries(roads).flatMap(([road, isOpen]) => (isOpen ? [road] : []));
}

/**
 * The end step takes away what lets Ben in, and has to leave him an ordinary member again, because
 * all cases share him and the community.
 */
interface Reason {
  channelId: string;
  end: () => Promise<unknown>;
}

/** Open to Ben by his role alone. */
async function openByRole(end: (roleId: string) => Promise<unknown>): Promise<Reason> {
  // The role carries no permissions of its own, so nothing but the channel's entry for it lets Ben
  // in.
  const { id: subject } = await newRole(service, community, "Crew", [], ben);
  const channelId = await newDen(community);
  await ask(service, ada, `PUT /v1/conversations/${channelId}/overwrites`, { subject, ...OPENING });
  return { channelId, end: () => end(subject) };
}

const REASONS: Record<string, () => Promise<Reason>> = {
  "a role is taken away": () =>
    openByRole((id) => ask(service, ada, `DELETE /v1/roles/${id}/members/${ben.userId}`)),
  "a role is archived": () =>
    openByRole((id) => ask(service, ada, `PATCH /v1/roles/${id}`, { baseRev: 1, archived: true })),
  "an entry under the permissions is removed": async () => {
    const channelId = await newDen(community);
    const rule = `PUT /v1/conversations/${channelId}/overwrites`;
    const subject = `user:${ben.userId}`;
    await ask(service, ada, rule, { subject, ...OPENING });
    return { channelId, end: () => ask(service, ada, rule, { subject, allow: [], deny: [] }) };
  },
  "somebody whom an entry lets in is taken out": async () => {
    const channelId = await newDen(community);
    const rule = { subject: `user:${ben.userId}`, ...OPENING };
    await ask(service, ada, `PUT /v1/conversations/${channelId}/overwrites`, rule);
    const member = `/v1/conversations/${channelId}/members/${ben.userId}`;
    // The entry that allows him stays, so being taken out has to outweigh it: roadsTo tries to
    // join again afterwards.
    return { channelId, end: () => ask(service, ada, `DELETE ${member}`) };
  },
  "a manager who has closed it isn't one any more": async () => {
    const role = await newRole(service, community, "Manager", ["channels.visibility"], ben);
    const channelId = await newDen(community, { kind: "PUBLIC" });
    const rule = { subject: "everyone", allow: [], deny: ["channels.view"] };
    // Ben shuts out everyone himself and still has to find all roads open. Once his role is
    // emptied, having closed the channel no longer helps him, unlike a change of kind to PRIVATE,
    // which keeps whoever made it inside.
    await ask(service, ben, `PUT /v1/conversations/${channelId}/overwrites`, rule);
    const powers = { baseRev: 1, permissions: [] };
    return { channelId, end: () => ask(service, ada, `PATCH /v1/roles/${role.id}`, powers) };
  },
  "an admin becomes a member": async () => {
    const member = `PATCH /v1/orgs/${community.orgId}/members/${ben.userId}`;
    await ask(service, ada, member, { role: "ADMIN" });
    const channelId = await newDen(community);
    return { channelId, end: () => ask(service, ada, member, { role: "MEMBER" }) };
  },
  "a moderator of tickets isn't one any more": async () => {
    // Ada opens the ticket, so Ben sees it by reports.view alone.
    const role = await newRole(service, community, "Moderator", ["reports.view"], ben);
    return {
      channelId: await newTicket(),
      end: () => ask(service, ada, `DELETE /v1/roles/${role.id}/members/${ben.userId}`),
    };
  },
  "moderators lose their powers": async () => {
    const role = await newRole(service, community, "Moderator", ["reports.view"], ben);
    return {
      channelId: await newTicket(),
      end: () => ask(service, ada, `PATCH /v1/roles/${role.id}`, { baseRev: 1, permissions: [] }),
    };
  },
};

async function newTicket(): Promise<string> {
  // Ada opens a ticket in two of the cases and closes neither, so a limit of 1 would leave no room
  // for the second.
  await turnOnBot(service, community, "tickets", { maxOpenPerPerson: 5 });
  const body = { about: "Help", notABugReport: true };
  return (await ask(service, ada, `POST /v1/orgs/${community.orgId}/tickets`, body)).ticket.channelId;
}

test.each(Object.entries(REASONS))("when %s, the channel closes on all roads", async (_, prepare) => {
  const { channelId, end } = await prepare();
  // Joining first gives him a membership that has to be undone too, not only a right to look.
  await ask(service, ben, `POST /v1/conversations/${channelId}/join`);
  // 16 is the number of entries in roads, so a new road has to raise it. Without this check, an
  // empty list after the end step would prove little, as the channel might never have been open.
  expect(await roadsTo(ben, community, channelId)).toHaveLength(16);
  await end();
  expect(await roadsTo(ben, community, channelId)).toEqual([]);
});

test("who was added by name stays, whatever becomes of their roles", async () => {
  const community = await newCommunity(service, ada, "Cleo", "Dan");
  const [cleo, dan] = community.members as [Person, Person];
  const role = await newRole(service, community, "Makers", ["channels.create"], cleo, dan);
  const body = { name: "own", kind: "PRIVATE" };
  const { channel } = await ask(service, cleo, `POST /v1/orgs/${community.orgId}/channels`, body);
  const place = `/v1/conversations/${channel.id}`;
  await ask(service, ada, `PUT ${place}/overwrites`, { subject: role.id, ...OPENING });
  // He is in it by his role first.
  await ask(service, dan, `POST ${place}/join`);
  // Adding him by name has to turn the membership he got through the role into one that outlasts
  // it. Cleo needs no such step, since she made the channel.
  await ask(service, ada, `PUT ${place}/members/${dan.userId}`, {});
  for (const { userId } of [cleo, dan])
    await ask(service, ada, `DELETE /v1/roles/${role.id}/members/${userId}`);
  for (const person of [cleo, dan]) await say(service, person, channel.id, "Still here");
});

test("whoever is in a channel stays when it becomes private, with who has closed it", async () => {
  const community = await newCommunity(service, ada, "Eli", "Fay", "Gus");
  const [eli, fay, gus] = community.members as [Person, Person, Person];
  const role = await newRole(service, community, "Keeper", ["channels.manage", "channels.visibility"], eli);
  // Without autoJoin nobody is put in unasked: Fay joins, Gus doesn't, and Eli never asks to, so
  // it is closing the channel that has to keep him in.
  const channelId = await newDen(community, { kind: "PUBLIC", autoJoin: false });
  await ask(service, fay, `POST /v1/conversations/${channelId}/join`);
  await ask(service, eli, `PATCH /v1/conversations/${channelId}`, { kind: "PRIVATE" });
  await ask(service, ada, `DELETE /v1/roles/${role.id}/members/${eli.userId}`);
  for (const person of [eli, fay]) await say(service, person, channelId, "Still here");
  expect((await send(gus, `GET /v1/conversations/${channelId}`)).status).toBe(404);
});
