/*
 * Runs the official bots in a real service, through the same requests that people make, and reads
 * their work from the channels. One community serves all tests, which run in order and build on
 * each other: commands, XP and roles from earlier tests are still there in later ones. Time is
 * moved by hand, a second for bots to read the log and a little over a minute for a message to
 * earn XP again. Several tests look at what bots must not tell, such as deleted words, private
 * channels and the ranks of people whom a guest can't see.
 */
import { afterAll, expect, test, vi } from "vitest";
import { checksOf, textsIn, turnOnBot } from "../../testing/bots";
import { request } from "../../testing/client";
import { newPerson, type Person } from "../../testing/people";
import { serviceForFile } from "../../testing/running";
import { listen } from "../../testing/socket";
import { ask, newCommunity, newRole, say } from "../../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada, "Ben", "Cleo");
/**
 * Ben is the plain member in these tests, until a later one gives him a role with rights.
 */
const ben = community.members[0] as Person;
// While nobody is connected, nothing goes by the clock.
let listener = await listen(service, ada);
afterAll(() => listener.close());

const place = () => `/v1/orgs/${community.orgId}`;
const general = () => community.channels.general ?? "";
/** Bots read each second what has happened. */
const seen = async (text: string, channelId = general()) => {
  await service.pass(1000);
  expect((await textsIn(service, ada, channelId)).join("\n")).toContain(text);
};

/**
 * Comes in by an invitation, as a newcomer would, and not by being added.
 */
async function join(name: string): Promise<Person> {
  const person = await newPerson(service, name);
  const { invite } = await ask(service, ada, `POST ${place()}/invites/standard`, {});
  await ask(service, person, "POST /v1/invites/accept", { code: invite.code });
  return person;
}

async function newChannel(name: string, kind = "PUBLIC"): Promise<string> {
  // Only public channels take in members by themselves. Into a private one, people and bots have
  // to be put one by one.
  const body = { name, kind, autoJoin: kind === "PUBLIC" };
  return (await ask(service, ada, `POST ${place()}/channels`, body)).channel.id;
}

test("a bot joins as a member with its tag, under the name that it gets, and leaves when it is turned off", async () => {
  // Sent with request, which hands back the status and the code of a refusal so that the test can
  // look at them.
  const refused = await request(
    service.origin,
    `PUT ${place()}/official-bots/helper`,
    { enabled: true },
    ben.token,
  );
  expect(refused.status).toBe(403);
  const botId = await turnOnBot(service, community, "helper");
  await ask(service, ada, `PUT ${place()}/official-bots/helper`, { look: { name: " Sprout " } });
  const helper = async () => {
    const { bots } = await ask(service, ada, `GET ${place()}/official-bots`);
    return bots.find(({ key }: { key: string }) => key === "helper");
  };
  // Asked as Ben, to see the bot as a plain member does.
  const memberOf = async () => {
    const { members } = await ask(service, ben, `GET ${place()}/members`);
    return members.find(({ id }: { id: string }) => id === botId);
  };
  const member = await memberOf();
  // The name was sent as " Sprout ", so the spaces around it have been cut off.
  expect(member).toMatchObject({ displayName: "Sprout", bot: true, orgRole: "MEMBER" });
  // Everybody sees its standard picture, and whoever sets it up is offered no way back to that.
  expect(member.photoRev).not.toBeNull();
  expect((await helper()).look.photoRev).toBeNull();
  const dm = await request(service.origin, "POST /v1/conversations/dm", { userId: botId }, ben.token);
  // A bot can't be drawn into a private conversation, even by a member of its community.
  expect(dm.status).toBe(403);

  await ask(service, ada, `PUT ${place()}/official-bots/helper`, { enabled: false });
  expect(await memberOf()).toBeUndefined();
  // Whoever removes it turns it off as well.
  await ask(service, ada, `PUT ${place()}/official-bots/helper`, { enabled: true });
  await ask(service, ada, `DELETE ${place()}/members/${botId}`);
  expect(await helper()).toMatchObject({ enabled: false });
});

test("newcomers are greeted once, and not again after a restart", async () => {
  const settings = { messages: ["Welcome to {server}, {user}!"], goodbye: "{user} has left." };
  await turnOnBot(service, community, "welcomer", settings);
  await join("Dora");
  await seen("Welcome to Makers, @dora!");
  // Closed before the restart and opened again after it, since the clock has to be moved by hand
  // on both sides.
  await listener.close();
  await service.restart();
  listener = await listen(service, ada);
  const finn = await join("Finn");
  await seen("@finn!");
  await ask(service, finn, `DELETE ${place()}/members/${finn.userId}`);
  await seen("Finn has left.");
  const texts = await textsIn(service, ada, general());
  // One for Dora and one for Finn. A third would mean that the bot had read the log from the start
  // again and greeted Dora twice.
  expect(texts.filter((text) => text.startsWith("Welcome"))).toHaveLength(2);
});

test("its own check tells of a channel that is gone, closed or not to be posted in", async () => {
  const channelId = await newChannel("hello", "PRIVATE");
  await ask(service, ada, `PUT ${place()}/official-bots/welcomer`, { settings: { channelId } });
  // The second of the bot's checks is the one about its channel.
  const detail = async () => (await checksOf(service, community, "welcomer")).checks[1];
  expect(await detail()).toMatchObject({ ok: true, detail: "#hello can be posted in" });
  const { bots } = await ask(service, ada, `GET ${place()}/official-bots`);
  const { userId } = bots.find(({ key }: { key: string }) => key === "welcomer");
  // The channel is still there, but the bot is no longer in it, which gets an answer of its own.
  await ask(service, ada, `DELETE /v1/conversations/${channelId}/members/${userId}`);
  expect(await detail()).toMatchObject({
    ok: false,
    detail: "The bot isn't in #hello. Add it there like a person.",
  });
  await ask(service, ada, `DELETE /v1/conversations/${channelId}`, { confirmName: "hello" });
  expect(await detail()).toMatchObject({ ok: false });
  // A trial message is refused too, with a code that names the channel as the reason.
  const test = await request(service.origin, `POST ${place()}/official-bots/welcomer/test`, {}, ada.token);
  expect(test.code).toBe("official_bot_channel_invalid");
  // What is left as it was isn't held against other changes.
  await ask(service, ada, `PUT ${place()}/official-bots/welcomer`, { settings: { goodbye: null } });
  // Leaves the bot without a chosen channel, so that the deleted one doesn't trouble the tests
  // after this.
  await ask(service, ada, `PUT ${place()}/official-bots/welcomer`, { settings: { channelId: null } });
});

test("commands are answered for people, and never for bots", async () => {
  // Saved as "!Rules" and called as "!rules" below: neither the mark nor the capital matters.
  const commands = [{ name: "!Rules", response: "Be kind, {user}! !help" }];
  await turnOnBot(service, community, "helper", { commands });
  await say(service, ben, general(), "!rules");
  // The answer has a command in it, which nobody answers.
  expect((await textsIn(service, ada, general())).slice(-2)).toEqual(["!rules", "Be kind, @ben! !help"]);
  await say(service, ben, general(), "!roll 2d6");
  // Two dice with six sides show one digit each, and their sum has one or two.
  expect((await textsIn(service, ada, general())).at(-1)).toMatch(/^🎲 \d \+ \d = \d+$/);
  await say(service, ben, general(), "!afk lunch");
  // The mention is in the list of ids. The text alone wouldn't name Ben.
  await say(service, ada, general(), { type: "text", text: "@ben?", mentions: [ben.userId] });
  await seen("Ben is away: lunch");

  // What he takes out of it isn't said again either.
  const told = await say(service, ben, general(), "!afk seeing Dr Quince");
  const isAway = async (text: string) => {
    // Ben changes the message that told of his absence. An edit doesn't count as writing, so he
    // stays away and only the reason follows.
    await say(service, ben, general(), { type: "edit", target: told, text });
    await say(service, ada, general(), { type: "text", text: "@ben?", mentions: [ben.userId] });
    return (await textsIn(service, ada, general())).at(-1);
  };
  // The new reason replaces the old one, so the name in the first version isn't said again.
  expect(await isAway("!afk out")).toBe("Ben is away: out");
  // With the command gone from the message, the absence is told without a reason.
  expect(await isAway("Bye")).toBe("Ben is away");
});

test("levels are counted, cheered and rewarded, as far as whoever set that up could give the role", async () => {
  const gardener = await newRole(service, community, "Gardener", []);
  const keeper = await newRole(service, community, "Keeper", ["members.ban"]);
  const levels = `PUT ${place()}/official-bots/levels`;
  const reward = (roleId: string) => ({ settings: { boost: 2, roleRewards: [{ level: 1, roleId }] } });
  // Keeper holds a power that a reward may not bring. "constructor" is no role, but a name that
  // every plain object inherits, so it would get through a careless lookup.
  for (const id of [keeper.id, "constructor"]) {
    const refused = await request(service.origin, levels, reward(id), ada.token);
    expect(refused.code).toBe("bot_role_not_givable");
  }
  await ask(service, ada, levels, reward(gardener.id));
  await ask(service, ada, levels, { enabled: true });
  // Three rounds of 40 XP make 120, enough for level 1. The second message of each round falls
  // within the pause and adds nothing.
  for (let count = 0; count < 3; count++) {
    await say(service, ben, general(), `Message ${count}`);
    // More in the same minute counts once.
    await say(service, ben, general(), "And another");
    await service.pass(61_000);
  }
  expect(await textsIn(service, ada, general())).toContain("🎉 @ben just reached level 1!");
  const { members } = await ask(service, ada, `GET ${place()}/members?q=ben`);
  expect(members[0].customRoles).toMatchObject([{ name: "Gardener" }]);
  await say(service, ben, general(), "!rank");
  // The answer is worked out before the message that asks for it earns its own 40 XP.
  expect((await textsIn(service, ada, general())).slice(-1)).toEqual(["Ben: level 1 · 120 XP · #1 here"]);
  await say(service, ben, general(), "!help");
  const help = (await textsIn(service, ada, general())).at(-1);
  // The list starts with the bots' commands and ends with the community's own. "!rules" is still
  // there from the test before.
  expect(help).toMatch(/^Ask me: !help .*!rank !top !rules$/);

  // The count is 160 by now: "!rank" came more than a minute after the last message that earned
  // and brought 40, while "!help" came right after it and brought none.
  const { leaderboards } = await ask(service, ada, `GET ${place()}/lobby`);
  expect(leaderboards.find(({ board }: { board: string }) => board === "levels").entries[0]).toMatchObject({
    user: { id: ben.userId },
    count: 160,
  });
});

test("the log tells what changes to those who read it, and nothing of what was said", async () => {
  const channelId = await newChannel("log", "PRIVATE");
  await turnOnBot(service, community, "logger", { channelId });
  const messageId = await say(service, ben, general(), "A secret");
  // Ada deletes what Ben wrote, so the line has to name them both.
  await say(service, ada, general(), { type: "delete", target: messageId });
  await seen("🗒️ Ada deleted a message by Ben in #general", channelId);
  await ask(service, ada, `PUT ${place()}/members/${ben.userId}/nickname`, { nickname: "Benny" });
  // The line says "Ben" and not "Benny", since the log goes by the name of the account and not by
  // the nickname.
  await seen("🗒️ Ada changed the nickname of Ben", channelId);
  await ask(service, ada, `PUT /v1/conversations/${channelId}/members/${ben.userId}`);
  // Here the person and the channel both have to be named, each in its own place in the sentence.
  await seen("🗒️ Ada added Ben to #log", channelId);
  await ask(service, ada, `DELETE /v1/conversations/${channelId}/members/${ben.userId}`);
  await seen("🗒️ Ada took Ben out of #log", channelId);
  await ask(service, ada, `PUT ${place()}/settings`, { name: "Makers", inviteSlug: null });
  // What was changed comes after the dot, as the detail of the line.
  await seen("🗒️ Ada changed the community · name, custom invitation link", channelId);
  expect((await textsIn(service, ada, channelId)).join()).not.toContain("secret");
});

test("loved messages are kept, but none from behind closed doors", async () => {
  const channelId = await newChannel("stars");
  const hidden = await newChannel("staff", "PRIVATE");
  // With a threshold of 1, a single star is enough, so each star that isn't counted shows in the
  // result.
  await turnOnBot(service, community, "starboard", { channelId, threshold: 1 });
  // A word in the place of an emoji is refused when the settings are saved.
  const settings = { emoji: "star" };
  const refused = await request(
    service.origin,
    `PUT ${place()}/official-bots/starboard`,
    { settings },
    ada.token,
  );
  expect(refused).toMatchObject({ status: 400, code: "invalid_settings" });
  const star = (person: Person, place: string, target: string, emoji = "⭐") =>
    say(service, person, place, { type: "reaction", target, emoji, add: true });
  const secret = await say(service, ada, hidden, "Salaries");
  await ask(service, ada, `PUT /v1/conversations/${hidden}/members/${ben.userId}`, {});
  const { bots } = await ask(service, ada, `GET ${place()}/official-bots`);
  const { userId } = bots.find(({ key }: { key: string }) => key === "starboard");
  // The bot is put into the private channel, so it can hear the star there. That nothing is kept
  // can't be put down to its absence.
  await ask(service, ada, `PUT /v1/conversations/${hidden}/members/${userId}`, {});
  await star(ben, hidden, secret);

  const loved = await say(service, ada, general(), "Tomatoes!");
  await star(ada, general(), loved);
  // Two things are shown at once: the star in the private channel was passed over, and Ada's star
  // on her own message doesn't count.
  expect(await textsIn(service, ada, channelId)).toEqual([]);
  await star(ben, general(), loved);
  // Another emoji than the chosen one, so the count below stays at 1.
  await star(ben, general(), loved, "🌟");
  expect(await textsIn(service, ada, channelId)).toEqual(["⭐ 1 · #general"]);
  await say(service, ada, general(), { type: "delete", target: loved });
  // The entry keeps its place in the channel but has lost its text.
  expect(await textsIn(service, ada, channelId)).toEqual([""]);

  // What was open when it was loved may be closed later.
  const plans = await newChannel("plans");
  await ask(service, ada, `PUT /v1/conversations/${plans}/members/${userId}`, {});
  await star(ben, plans, await say(service, ada, plans, "A party"));
  expect(await textsIn(service, ada, channelId)).toEqual(["", "⭐ 1 · #plans"]);
  // Closing the channel afterwards empties the entry as well, once the bot has had its second to
  // notice.
  await ask(service, ada, `PATCH /v1/conversations/${plans}`, { kind: "PRIVATE" });
  await service.pass(1000);
  expect(await textsIn(service, ada, channelId)).toEqual(["", ""]);
});

test("who looks after the bots, and who is a guest, learn no more by them than by themselves", async () => {
  // The name is so unusual that finding it anywhere in an answer means that the channel was told
  // of.
  const channelId = await newChannel("quincunx", "PRIVATE");
  await turnOnBot(service, community, "welcomer", { channelId });
  // The role lets Ben ask for the checks, but he isn't in the channel. Ada, who is, gets its name
  // from the same request.
  await newRole(service, community, "Deputy", ["workspace.edit"], ben);
  const checks = `GET ${place()}/official-bots/welcomer/diagnostics`;
  expect(JSON.stringify(await ask(service, ada, checks))).toContain("quincunx");
  expect(JSON.stringify(await ask(service, ben, checks))).not.toContain("quincunx");

  // Lets the pause run out first. Otherwise Ben's next message would earn nothing anyway, and the
  // unchanged XP would prove nothing.
  await service.pass(61_000);
  const { userId } = ben;
  const xp = async () => {
    // Ada asks with Ben named, so that asking doesn't earn him any XP.
    await say(service, ada, general(), { type: "text", text: "!rank", mentions: [userId] });
    return (await textsIn(service, ada, general())).at(-1);
  };
  const before = await xp();
  const { bots } = await ask(service, ada, `GET ${place()}/official-bots`);
  const levels = bots.find(({ key }: { key: string }) => key === "levels").userId;
  // Ben and the bot are both let in, so the bot does hear what he writes there.
  for (const id of [userId, levels])
    await ask(service, ada, `PUT /v1/conversations/${channelId}/members/${id}`, {});
  await say(service, ben, channelId, "Between us");
  // The whole answer is compared, so neither his XP nor his level or place may have moved.
  expect(await xp()).toBe(before);

  const gil = await join("Gil");
  await ask(service, ada, `PATCH ${place()}/members/${gil.userId}`, { role: "GUEST" });
  const den = await newChannel("den", "PRIVATE");
  // The den has Gil and the bot in it, but not Ben, who has XP and would otherwise be listed.
  for (const id of [gil.userId, levels])
    await ask(service, ada, `PUT /v1/conversations/${den}/members/${id}`, {});
  await say(service, gil, den, "!top");
  expect((await textsIn(service, ada, den)).at(-1)).not.toContain("Ben");
  // The settings are sent back with the revision that was just read.
  const { rev } = await ask(service, ada, `GET ${place()}/lobby/settings`);
  await ask(service, ada, `PUT ${place()}/lobby/settings`, { rev, enabled: true });
  const { leaderboards } = await ask(service, gil, `GET ${place()}/lobby`);
  // A guest's leaderboards are searched for Ben's id, which would give him away even without his
  // name.
  expect(JSON.stringify(leaderboards)).not.toContain(userId);
});

test("whoever looks at the bots hears of each change that somebody else makes to them", async () => {
  await turnOnBot(service, community, "helper");
  // Ben has the Deputy role from the test before, and listens while Ada makes the changes.
  const other = await listen(service, ben);
  const bot = `${place()}/official-bots/helper`;
  // They are made in this order on one bot: its commands, its name, its picture, and last whether
  // it is on at all.
  const changes: [string, object?][] = [
    [`PUT ${bot}`, { settings: { commands: [{ name: "rules", response: "Be kind" }] } }],
    [`PUT ${bot}`, { look: { name: "Fern" } }],
    [`DELETE ${bot}/avatar`],
    [`PUT ${bot}`, { enabled: false }],
  ];
  for (const [route, body] of changes) {
    // Counted anew before each change, so that word of an earlier one can't pass for this one.
    const before = other.heard("org.updated").length;
    await ask(service, ada, route, body);
    // Word comes over the socket and may arrive after the request has been answered, so this waits
    // for it. The route is given along to show which change went unheard.
    await vi.waitFor(() => expect(other.heard("org.updated").length, route).toBeGreaterThan(before));
  }
  await other.close();
});
