/*
 * Plays moderation through against a running service, by requests and by the events that people
 * hear over their sockets: bans, timeouts, voice bans, locks, pauses and slowed channels. The
 * service and Ada, who owns the communities, are shared by all tests, while beforeEach makes a
 * fresh community with a moderator and an ordinary member and puts them into the variables the
 * tests read. Within a test the order of steps matters, since later steps rely on sanctions set or
 * lifted earlier. Where a sanction has to run out, the test moves the service's time on instead of
 * waiting.
 */
import { beforeEach, expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, newRole, openDirect, post, say, type TestCommunity } from "../testing/talk";

const MINUTE = 60_000;

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
let mod: Person;
let ben: Person;
let community: TestCommunity;
let place: string;
let general: string;

/**
 * Goes into people's names, because the service keeps everybody from earlier tests: the first test
 * has Mod1 and Ben1, the second Mod2 and Ben2.
 */
let round = 0;

beforeEach(async () => {
  round += 1;
  community = await newCommunity(service, ada, `Mod${round}`, `Ben${round}`);
  // Relies on the members coming back in the order in which their names were given above.
  [mod, ben] = community.members as [Person, Person];
  // Leaves out workspace.edit on purpose. The moderator therefore reaches the lock through
  // members.ban, but is refused when changing the safety settings.
  const powers = ["members.ban", "members.timeout", "members.remove", "members.approve", "reports.view"];
  await newRole(service, community, "Moderators", powers, mod);
  place = `/v1/orgs/${community.orgId}`;
  general = community.channels.general ?? "";
});

/**
 * For requests that are meant to fail: hands back just the error code, so a test can compare the
 * reason and not merely the failure.
 */
const refused = async (person: Person, route: string, body?: object) =>
  (await request(service.origin, route, body, person.token)).code;

test("who is banned is gone at once, and comes back by no way until the ban is lifted", async () => {
  // Made before the ban, so that one and the same code can be tried while Ben is banned and again
  // afterwards.
  const { invite } = await ask(service, ada, `POST ${place}/invites/standard`, {});
  // Ben has to be listening before the ban, because the news goes out at that moment.
  const page = await listen(service, ben);
  // The spaces around the reason are there to be trimmed; the list of bans below has to show plain
  // "spam".
  await ask(service, mod, `POST ${place}/bans`, { userId: ben.userId, reason: " spam " });
  expect(await page.next("org.deleted")).toMatchObject({ orgId: community.orgId, reason: "banned" });
  await page.close();
  // The channel answers as if it didn't exist, rather than saying that Ben may not write in it.
  expect((await post(service, ben, general, "Still here?")).code).toBe("not_found");

  const code = { code: invite.code };
  const preview = await ask(service, ben, "POST /v1/invites/preview", code);
  expect(preview).toMatchObject({ banned: true, alreadyMember: false });
  expect(await refused(ben, "POST /v1/invites/accept", code)).toBe("banned");
  const added = await ask(service, ada, `POST ${place}/members`, { userIds: [ben.userId] });
  // Adding a banned person doesn't fail the whole request. The refusal stands in the result for
  // that one person, without naming the ban.
  expect(added.results).toEqual([{ userId: ben.userId, outcome: "not_available" }]);

  const { bans } = await ask(service, ada, `GET ${place}/bans`);
  expect(bans).toMatchObject([{ userId: ben.userId, reason: "spam", bannedByName: mod.name }]);
  const { activity } = await ask(service, mod, `GET ${place}/activity`);
  expect(activity.map(({ action }: { action: string }) => action)).not.toContain("member.ban");
  await ask(service, ada, `DELETE ${place}/bans/${ben.userId}`);
  // The code that was refused above has to work now, which shows that the ban alone stood in the
  // way.
  await ask(service, ben, "POST /v1/invites/accept", code);
});

test("who is timed out reads on and says nothing, also after leaving and coming back, until the time is over", async () => {
  const id = await say(service, ada, general, "Be kind");
  const reaction = { type: "reaction", target: id, emoji: "👍", add: true };
  // Ada reacts first, so Ben's attempt below would only join a reaction that is already there.
  // Even that counts as saying something.
  await say(service, ada, general, reaction);
  const timeout = `PUT ${place}/members/${ben.userId}/timeout`;
  // Five minutes, so that moving the time on by six further down is sure to end it.
  await ask(service, mod, timeout, { until: Date.now() + 5 * MINUTE, reason: null });
  // Run twice, before and after Ben leaves and returns, so both times the same things have to be
  // refused: a message, a reaction and joining a call.
  const isQuiet = async () => {
    expect((await post(service, ben, general, "But I")).code).toBe("timed_out");
    expect((await post(service, ben, general, reaction)).code).toBe("timed_out");
    const { conversation } = await ask(service, ben, `GET /v1/conversations/${general}`);
    expect(conversation).toMatchObject({ canPost: false, canConnect: false });
    expect(conversation.timedOutUntil).toBeGreaterThan(Date.now());
  };
  await isQuiet();
  const { messages } = await ask(service, ben, `GET /v2/conversations/${general}/messages`);
  expect(messages[0].id).toBe(id);

  // Ben leaves by himself and Ada adds him again. The timeout must not vanish along with his
  // membership.
  await ask(service, ben, `DELETE ${place}/members/${ben.userId}`);
  await ask(service, ada, `POST ${place}/members`, { userIds: [ben.userId] });
  await isQuiet();

  const page = await listen(service, ben);
  await service.pass(6 * MINUTE);
  // This is the news freeTimedOut sends to those whose time is over. Waiting for it makes sure the
  // timeout has ended before Ben writes.
  await page.next("org.updated");
  await say(service, ben, general, "Sorry");
  await page.close();
});

test("nobody acts on those above them, nor on themselves", async () => {
  // Makes Ben an admin, so that the moderator has two people above her to try: him and the owner.
  await ask(service, ada, `PATCH ${place}/members/${ben.userId}`, { role: "ADMIN" });
  const until = Date.now() + 60 * MINUTE;
  for (const userId of [ada.userId, ben.userId]) {
    expect(await refused(mod, `POST ${place}/bans`, { userId })).toBe("forbidden");
    expect(await refused(mod, `POST ${place}/voice-bans`, { userId })).toBe("forbidden");
    expect(await refused(mod, `PUT ${place}/members/${userId}/timeout`, { until })).toBe("forbidden");
    expect(await refused(mod, `DELETE ${place}/members/${userId}`)).toBe("forbidden");
  }
  // Acting on oneself gives another code than acting on somebody higher, so the two refusals can
  // be told apart.
  expect(await refused(mod, `POST ${place}/bans`, { userId: mod.userId })).toBe("invalid_request");
  await ask(service, ben, `PUT ${place}/members/${mod.userId}/timeout`, { until });
  // Ben has just timed the moderator out, and null would lift that. checkSubject turns away
  // anybody who names themselves before ranks are compared, so she can't free herself.
  expect(await refused(mod, `PUT ${place}/members/${mod.userId}/timeout`, { until: null })).toBe(
    "invalid_request",
  );
});

test("a ban from voice channels takes somebody out of them, and out of nothing else", async () => {
  const lounge = Object.entries(community.channels).find(([name]) => /lounge/i.test(name))?.[1] ?? "";
  const page = await listen(service, ben);
  await ask(service, ben, "POST /v1/calls", { conversationId: lounge, video: false });
  const { voiceBans } = await ask(service, mod, `POST ${place}/voice-bans`, {
    userId: ben.userId,
    reason: "",
  });
  expect(voiceBans).toMatchObject([{ userId: ben.userId, reason: null }]);
  // Moves the service on by a second. The end of the call then reaches the socket in its own time,
  // which is why the last event is polled for instead of read once.
  await service.pass(1000);
  await expect.poll(() => page.heard("call").at(-1)?.event).toBe("ended");
  await page.close();
  const start = { conversationId: lounge, video: false };
  expect(await refused(ben, "POST /v1/calls", start)).toBe("voice_banned");
  await say(service, ben, general, "I can still write");
  await ask(service, ada, `DELETE ${place}/voice-bans/${ben.userId}`);
  // The same request that was refused as voice_banned has to succeed once the ban is lifted.
  await ask(service, ben, "POST /v1/calls", start);
});

test("a locked community hears moderators alone, and nobody new", async () => {
  const { invite } = await ask(service, ada, `POST ${place}/invites/standard`, {});
  const { lockedUntil } = await ask(service, mod, `PUT ${place}/lock`, { duration: "15m" });
  const answer = await post(service, ben, general, "Hello?");
  expect(answer).toMatchObject({ code: "community_locked_posting" });
  // Compares the whole details, so the refusal has to carry exactly the time that the lock
  // answered with, and nothing else.
  expect(answer.body.error.details).toEqual({ until: lockedUntil });
  await say(service, ada, general, "Back soon");
  // Cleo never gets in during this test. She meets three barriers in turn, the lock, the pause and
  // the gate for new accounts, and each is lifted before the next is set, so that every code can
  // have only one cause.
  const cleo = await newPerson(service, `Cleo${round}`);
  expect(await refused(cleo, "POST /v1/invites/accept", { code: invite.code })).toBe("community_locked");
  await ask(service, mod, `PUT ${place}/lock`, { duration: null });
  await say(service, ben, general, "Hello!");

  await ask(service, ada, `PUT ${place}/security`, { invitesPausedUntil: Date.now() + 60 * MINUTE });
  expect(await refused(cleo, "POST /v1/invites/accept", { code: invite.code })).toBe("joining_paused");
  await ask(service, ada, `PUT ${place}/security`, { invitesPausedUntil: null });
  await ask(service, ada, `PUT ${place}/safety`, { newAccountGate: "7d" });
  // Her account is only moments old, far short of the seven days the gate asks for.
  expect(await refused(cleo, "POST /v1/invites/accept", { code: invite.code })).toBe("account_too_new");
  expect(await refused(mod, `PUT ${place}/safety`, { newAccountGate: "off" })).toBe("forbidden");
});

test("newcomers wait until they may write, unless somebody has given them a role", async () => {
  await ask(service, ada, `PUT ${place}/safety`, { verificationLevel: "high" });
  const { code, body } = await post(service, ben, general, "Hi all");
  expect(code).toBe("verification_required");
  expect(body.error.details.allowedAt).toBeGreaterThan(Date.now());
  await say(service, mod, general, "Welcome");
  // The role carries no powers at all. It is having a role that frees Ben from waiting, not what
  // the role allows.
  await newRole(service, community, "Friends", [], ben);
  await say(service, ben, general, "Hi all");
});

test("while direct messages are paused, members turn to moderators, but not to each other", async () => {
  await ask(service, ada, `PUT ${place}/security`, { dmsPausedUntil: Date.now() + 60 * MINUTE });
  // Cleo comes from another community, which Ben isn't in. The one they share is the one with the
  // pause, so that pause decides whether he may write to her.
  const [cleo] = (await newCommunity(service, ada, `Dana${round}`)).members as [Person];
  await ask(service, ada, `POST ${place}/members`, { userIds: [cleo.userId] });
  expect(await refused(ben, "POST /v1/conversations/dm", { userId: cleo.userId })).toBe("dms_paused");
  // Works during the same pause that has just kept Ben from Cleo, because the other person is a
  // moderator.
  await openDirect(service, ben, mod);
  await ask(service, ada, `PUT ${place}/security`, { dmsPausedUntil: null });
  await openDirect(service, ben, cleo);
});

test("a channel that many people flood becomes slow", async () => {
  const names = ["Fay", "Gus", "Hal", "Ivy"].map((name) => name + round);
  const crowd = (await newCommunity(service, ada, ...names)).members;
  await ask(service, ada, `POST ${place}/members`, { userIds: crowd.map(({ userId }) => userId) });
  const slowness = async () =>
    (await ask(service, ada, `GET /v1/conversations/${general}`)).conversation.slowmodeSec;
  // Six people write once in each wave. The channel still has to be at 0 after four waves, or 24
  // messages, and at 5 seconds after the fifth, or 30.
  for (let number = 0; number < 5; number++) {
    expect(await slowness()).toBe(0);
    await Promise.all([mod, ben, ...crowd].map((person) => say(service, person, general, `Wave ${number}`)));
  }
  expect(await slowness()).toBe(5);
  // Ben wrote in the last wave, so his next message falls within the five seconds.
  expect((await post(service, ben, general, "More")).code).toBe("slowmode");
});
