/** Whoever is shut out of a place hears nothing more of it, also not through what they had done there before. */
import { expect, test } from "vitest";
import { turnOnBot } from "../testing/bots";
import { request } from "../testing/client";
import { newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, newRole, say } from "../testing/talk";

const MINUTE = 60_000;
const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
/**
 * All tests here share this community and run in order, so rules set on its channels and people
 * added by one test are still there in the next.
 */
const community = await newCommunity(service, ada, "Ben", "Cleo");
const [ben, cleo] = community.members as [Person, Person];
const org = `/v1/orgs/${community.orgId}`;
const { general = "" } = community.channels;
// Ben needs this to make channels himself in the first test.
await newRole(service, community, "Makers", ["channels.create"], ben);

const send = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);
const CLOSED = { subject: "everyone", allow: [], deny: ["channels.view"] };
/**
 * Shuts out one person by name, while `CLOSED` does so for everyone.
 */
const out = ({ userId }: Person) => ({ subject: `user:${userId}`, allow: [], deny: ["channels.view"] });

/**
 * Public and joined automatically, so that Ben has a place in the room before a test shuts him
 * out.
 */
async function newRoom(): Promise<string> {
  const room = { name: "room", kind: "PUBLIC", voice: true, autoJoin: true };
  return (await ask(service, ada, `POST ${org}/channels`, room)).channel.id;
}

/**
 * The default start is worked out at each call, an hour ahead, and the meeting lasts one minute.
 */
const meetingIn = (roomId: string, startsAt = Date.now() + 60 * MINUTE) => {
  const times = { startsAt, endsAt: startsAt + MINUTE, timeZone: "UTC" };
  return { roomId, title: "Meeting", description: null, participantIds: [], ...times };
};

test.each(["channels", "categories", "meetings"])(
  "a request for %s that comes again tells no secret",
  async (kind) => {
    const bodies = {
      channels: { name: "plain", kind: "PUBLIC" },
      categories: { name: "plain" },
      meetings: meetingIn(await newRoom()),
    };
    // The `requestId` is the same each time for one kind, which makes the second call a repeat of
    // the first.
    const again = () =>
      send(ben, `POST ${org}/${kind}`, {
        ...bodies[kind as keyof typeof bodies],
        requestId: `again ${kind}`,
      });
    // The answer holds what was made under a key that differs by kind, so its first value is taken
    // whatever the key.
    const [made] = Object.values((await again()).body) as [{ id: string; room?: { id: string } }];
    // Before Ben is shut out a repeat is answered normally, so the 404 further down comes from the
    // rule.
    expect((await again()).status).toBe(200);
    // A meeting is hidden by closing its room, so the rule and the new name go there and not to
    // the meeting.
    const place =
      kind === "categories" ? `/v1/categories/${made.id}` : `/v1/conversations/${made.room?.id ?? made.id}`;
    await ask(service, ada, `PUT ${place}/overwrites`, out(ben));
    // Renamed after Ben was shut out, so he can't know this word from before, and finding it in an
    // answer proves a leak.
    await ask(service, ada, `PATCH ${place}`, { name: "Quincunx" });
    const answer = await again();
    expect([answer.status, JSON.stringify(answer.body).includes("Quincunx")]).toEqual([404, false]);
  },
);

test("what somebody opened or could join once tells them nothing more of itself", async () => {
  await turnOnBot(service, community, "tickets");
  const { ticket } = await ask(service, ben, `POST ${org}/tickets`, { about: "Help", notABugReport: true });
  // The ticket is a place Ben opened, the room one he could join; both are closed to him and
  // renamed in the same way.
  for (const id of [ticket.channelId, await newRoom()]) {
    await ask(service, ada, `PUT /v1/conversations/${id}/overwrites`, out(ben));
    await ask(service, ada, `PATCH /v1/conversations/${id}`, { name: "Quincunx" });
  }
  const isTold = async (person: Person, path: string) =>
    JSON.stringify(await ask(service, person, `GET ${path}`)).includes("Quincunx");
  for (const path of [`${org}/tickets`, `/v1/communities/${community.orgId}/preview`])
    expect([path, await isTold(ada, path), await isTold(ben, path)]).toEqual([path, true, false]);
  // Having opened the ticket doesn't let Ben close it once he is shut out of its channel.
  expect((await send(ben, `POST ${org}/tickets/${ticket.channelId}/close`)).status).toBe(403);
});

test("an organiser who was shut out of the room isn't called to it", async () => {
  const roomId = await newRoom();
  // Ben organises the meeting while he still sees the room, and loses sight of it afterwards.
  await ask(service, ben, `POST ${org}/meetings`, meetingIn(roomId, Date.now() + 30 * MINUTE));
  await ask(service, ada, `PUT /v1/conversations/${roomId}/overwrites`, out(ben));
  const pages = [await listen(service, ada), await listen(service, ben)];
  // The meeting starts in 30 minutes, so this leaves 5 to go, when the notice is due.
  await passTime(service, 25 * MINUTE, ada, ben, cleo);
  // Ada's notice shows that the call went out at all.
  await pages[0]?.next("meeting.soon");
  // Messages on one socket keep their order, so once the pong is here a notice sent to Ben earlier
  // would have arrived too. That makes the empty list below meaningful without a fixed wait.
  pages[1]?.send({ t: "ping" });
  await pages[1]?.next("pong");
  expect(pages[1]?.heard("meeting.soon")).toEqual([]);
  for (const page of pages) await page.close();
});

test("the words of an old message reach nobody by an edit who can't read it", async () => {
  const old = await say(service, ada, general, "Before");
  const rule = { subject: "everyone", allow: [], deny: ["messages.history"] };
  // Dan joins after this rule and after the first message, so he can't read that message. Cleo was
  // there when it was written.
  await ask(service, ada, `PUT /v1/conversations/${general}/overwrites`, rule);
  const dan = await newPerson(service, "Dan");
  await ask(service, ada, `POST ${org}/members`, { userIds: [dan.userId] });
  const pages = [await listen(service, cleo), await listen(service, dan)];
  for (const page of pages) await page.drain();
  const heard = () => pages.map((page) => JSON.stringify(page.heard("queue")));
  await say(service, ada, general, { type: "edit", target: old, text: "Quincunx", mentions: [] });
  // Written after Dan joined, so its correction has to reach him as well.
  const recent = await say(service, ada, general, "Since then");
  await say(service, ada, general, { type: "edit", target: recent, text: "Corrected", mentions: [] });
  // Waits for the later edit on both pages. The edit of the old message was sent before it, so by
  // then its absence on Dan's page is no matter of timing.
  await expect.poll(() => heard().map((text) => text.includes("Corrected"))).toEqual([true, true]);
  expect(heard().map((text) => text.includes("Quincunx"))).toEqual([true, false]);
  for (const page of pages) await page.close();
});

test("a template names no channel that is only for some", async () => {
  // The category and the channel share a word, so one search finds either name in the template.
  const { category } = await ask(service, ada, `POST ${org}/categories`, { name: "Alembic rooms" });
  const body = { name: "alembic", kind: "PUBLIC", categoryId: category.id };
  const { channel } = await ask(service, ada, `POST ${org}/channels`, body);
  const { template } = await ask(service, ada, `POST ${org}/templates`, {});
  const plan = async () => JSON.stringify(await ask(service, cleo, `GET /v1/templates/${template.code}`));
  // The lower-case word is the channel's name, as the category's begins with a capital. The
  // template does name the channel while it is open.
  expect(await plan()).toContain("alembic");
  // Both are closed, since the category's name would give the word away as well.
  await ask(service, ada, `PUT /v1/categories/${category.id}/overwrites`, CLOSED);
  await ask(service, ada, `PUT /v1/conversations/${channel.id}/overwrites`, CLOSED);
  // The template is brought up to date with the new rules before Cleo reads it again.
  await ask(service, ada, `POST ${org}/templates/sync`);
  // Lowercased so that "Alembic rooms" would be found too.
  expect((await plan()).toLowerCase()).not.toContain("alembic");
});
