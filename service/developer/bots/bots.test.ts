/** The road of people's own bots: made, added, asked, and gone. */
import { expect, onTestFinished, test } from "vitest";
import { textsIn } from "../../testing/bots";
import { request } from "../../testing/client";
import { asBot, newBot, nextInteraction, type TestBot } from "../../testing/own-bots";
import { newPerson, type Person } from "../../testing/people";
import { serviceForFile } from "../../testing/running";
import { listen } from "../../testing/socket";
import { ask, newCommunity } from "../../testing/talk";

/**
 * All tests share this service, Ada, Ben and the community, so whatever a test changes about them
 * has to be undone before the next one starts.
 */
const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const club = await newCommunity(service, ada, "Ben");
const [ben] = club.members as [Person];
const general = club.channels.general ?? "";

/**
 * The capital is on purpose: names are put in lower case when they are registered, so the tests
 * call this one "roll".
 */
const ROLL = { name: "Roll", description: "Rolls dice", options: [{ name: "sides", type: "number" }] };

/** A bot with a command, in the community. Its program has just asked for work. */
async function installed(name: string, commands: object[] = [ROLL]): Promise<TestBot> {
  // Ada makes the bot and adds it to her own community, so it needn't be public.
  const bot = await newBot(service, ada, name);
  // Without this, later tests would find the bot among the offered commands and the members.
  onTestFinished(() => ask(service, ada, `DELETE /v2/developer/bots/${bot.id}`));
  expect((await asBot(service, bot, "PUT /v2/bot/commands", { commands })).status).toBe(200);
  await ask(service, ada, `POST /v1/orgs/${club.orgId}/bots`, { botId: bot.id });
  // A bot whose program hasn't asked for work lately counts as away, and a command for it would be
  // refused with bot_away.
  await asBot(service, bot, "GET /v2/bot/interactions");
  return bot;
}
/**
 * The answer is handed back unchecked, since many tests want a refusal. What is in more replaces
 * the usual fields.
 */
const run = (person: Person, bot: TestBot, more: object = {}) => {
  const body = { channelId: general, botId: bot.id, command: "roll", options: {}, ...more };
  return request(service.origin, "POST /v2/interactions", body, person.token);
};
/**
 * One bot id for each command, so a bot with a single command shows up once.
 */
const offered = async (person: Person) => {
  const { commands } = await ask(service, person, `GET /v1/orgs/${club.orgId}/commands?channelId=${general}`);
  return commands.map((command: { botId: string }) => command.botId);
};

test("a bot answers one person or everybody, once, and only while it belongs there", async () => {
  const bot = await installed("Dice");
  // Both listen before anything is run, so that no event can slip by.
  const [hers, his] = [await listen(service, ada), await listen(service, ben)];
  // Not awaited yet: the bot is already asking when Ben runs the command.
  const waiting = nextInteraction(service, bot);
  expect(await run(ben, bot, { options: { sides: 6 } })).toMatchObject({ status: 200 });
  const first = await waiting;
  expect(first).toMatchObject({
    command: "roll",
    options: { sides: 6 },
    channelId: general,
    user: { id: ben.userId, username: "ben" },
  });
  const place = `POST /v2/bot/interactions/${first.id}/reply`;
  const whispered = { content: "You rolled 4", private: true };
  // A program that never got its answer sends the same reply again. That has to succeed, while
  // other words for the same interaction are refused below.
  for (const _ of ["first", "its answer was lost"]) {
    expect(await asBot(service, bot, place, whispered)).toMatchObject({ status: 200 });
  }
  expect(await asBot(service, bot, place, { content: "No, 5" })).toMatchObject({ code: "already_answered" });
  expect(await his.next("interaction.reply")).toMatchObject({ botId: bot.id, content: "You rolled 4" });

  await run(ben, bot);
  const second = await nextInteraction(service, bot);
  // Without private the reply becomes a message in the channel, which is why Ada can read it
  // there.
  const said = { content: "4", embeds: [{ title: "Dice" }] };
  await asBot(service, bot, `POST /v2/bot/interactions/${second.id}/reply`, said);
  expect((await textsIn(service, ada, general)).at(-1)).toBe("4");
  // toMatchObject compares the lengths of arrays too: Ada has heard no private reply and Ben
  // exactly one, so neither the repetition nor the public answer made another.
  expect([hers.heard("interaction.reply"), his.heard("interaction.reply")]).toMatchObject([[], [{}]]);

  await run(ben, bot);
  const third = await nextInteraction(service, bot);
  // Two interactions are open when the bot is removed: the third, which its program has already
  // fetched, and this one, which still waits. The waiting one must not be handed out, and the
  // fetched one can't be answered.
  await run(ben, bot);
  await ask(service, ada, `DELETE /v1/orgs/${club.orgId}/bots/${bot.id}`);
  expect((await asBot(service, bot, "GET /v2/bot/interactions")).body).toEqual({ interactions: [] });
  const late = await asBot(service, bot, `POST /v2/bot/interactions/${third.id}/reply`, { content: "5" });
  expect(late.status).toBe(404);
  expect(await offered(ben)).toEqual([]);
  expect(await run(ben, bot)).toMatchObject({ code: "command_gone" });
});

test("people hear when a bot is away, or doesn't answer in time", async () => {
  const bot = await installed("Sleepy");
  const page = await listen(service, ben);
  await run(ben, bot);
  const { id } = await nextInteraction(service, bot);
  // Long enough for two things: the interaction runs out, and the bot, which has not asked for
  // work since, counts as away.
  await service.pass(4 * 60_000);
  const told = { interactionId: id, content: "No answer came. Try again later." };
  // The notice comes over the socket in its own time, so the test polls for it.
  await expect.poll(() => page.heard("interaction.reply")).toContainEqual(expect.objectContaining(told));
  const place = `POST /v2/bot/interactions/${id}/reply`;
  expect(await asBot(service, bot, place, { content: "Sorry" })).toMatchObject({ code: "interaction_over" });
  // The late reply just before doesn't count as asking for work, or the bot would be back.
  expect(await run(ben, bot)).toMatchObject({ code: "bot_away" });
});

test("a command takes what it was registered with, from people who may write there", async () => {
  const options = [
    { name: "who", type: "user", required: true },
    { name: "loud", type: "boolean" },
  ];
  const bot = await installed("Greeter", [{ name: "roll", options }]);
  // One for each way to fail: the required option is missing, a number stands where a user's id
  // belongs, the id is no member's, a text stands for a boolean, and an option is unknown.
  const answers = [
    {},
    { who: 5 },
    { who: "usr_nobody" },
    { who: ben.userId, loud: "yes" },
    { who: ben.userId, odd: "x" },
  ];
  for (const given of answers) expect(await run(ben, bot, { options: given })).toMatchObject({ status: 400 });
  // The first that is accepted. The bot's next interaction has to be this one, so the refused ones
  // never reached it.
  expect(await run(ben, bot, { options: { who: ada.userId } })).toMatchObject({ status: 200 });
  // The program gets an ID, and whose it is.
  expect(await nextInteraction(service, bot)).toMatchObject({
    options: { who: ada.userId },
    user: { id: ben.userId },
    people: [{ id: ada.userId, displayName: "Ada" }],
  });

  const timeout = (until: number | null) =>
    ask(service, ada, `PUT /v1/orgs/${club.orgId}/members/${ben.userId}/timeout`, { until, reason: null });
  // Ben's right to write is checked when he runs the command: the same options were accepted a
  // moment ago.
  await timeout(Date.now() + 60 * 60_000);
  expect(await run(ben, bot, { options: { who: ada.userId } })).toMatchObject({ code: "timed_out" });
  // Ben is in the tests that follow too, and has to be able to write again.
  await timeout(null);
});

test("a refusal tells whoever writes a bot how much there may be", async () => {
  const bot = await installed("Chatty");
  await run(ben, bot);
  const { id } = await nextInteraction(service, bot);
  const reply = `POST /v2/bot/interactions/${id}/reply`;
  // Each is one above its limit. The 51 commands also share a name, yet the answer has to speak of
  // their number. Both replies go to the same interaction, which a refused reply leaves open.
  const refused: [string, object, string][] = [
    ["PUT /v2/bot/commands", { commands: Array(51).fill(ROLL) }, "commands (at most 50 entries)"],
    [reply, { content: "x".repeat(4001) }, "content (at most 4000 characters)"],
    [reply, { embeds: [{ title: "x".repeat(257) }] }, "256 characters"],
  ];
  for (const [route, body, limit] of refused) {
    const { status, body: answer } = await asBot(service, bot, route, body);
    expect([status, answer.error.message]).toEqual([400, expect.stringContaining(limit)]);
  }
});

test("a bot holds the rights of its roles, and is offered where it can be", async () => {
  const bot = await installed("Quiet");
  const other = await installed("Second");
  // The order counts here: the bot that was installed first comes first.
  expect(await offered(ben)).toEqual([bot.id, other.id]);
  const place = `PUT /v1/conversations/${general}/overwrites`;
  const rule = (subject: string, deny: string[]) => ask(service, ada, place, { subject, allow: [], deny });
  await rule(`user:${bot.id}`, ["messages.post"]);
  await run(ben, bot);
  const { id } = await nextInteraction(service, bot);
  const reply = (body: object) => asBot(service, bot, `POST /v2/bot/interactions/${id}/reply`, body);
  // Without the right to post, the bot can't answer for everybody, but it may still answer the one
  // who asked. The refusal doesn't use up the interaction, so the private reply goes to the same
  // one.
  expect(await reply({ content: "Hello all" })).toMatchObject({ status: 403 });
  expect(await reply({ content: "Hello you", private: true })).toMatchObject({ status: 200 });
  // A bot that can't see the channel isn't offered there, and running its command by hand fails as
  // if there were none.
  await rule(`user:${bot.id}`, ["channels.view"]);
  expect(await offered(ben)).toEqual([other.id]);
  expect(await run(ben, bot)).toMatchObject({ code: "command_gone" });
});

test("only whom it is for can add a bot, and its token works until there is a newer one", async () => {
  const bot = await newBot(service, ben, "Wren");
  const install = (person: Person) =>
    request(service.origin, `POST /v1/orgs/${club.orgId}/bots`, { botId: bot.id }, person.token);
  // Ada runs the community, but a bot that isn't public looks to her as if it didn't exist. Ben
  // may use his own bot, but has no right to add one here.
  expect(await install(ada)).toMatchObject({ status: 404 });
  expect(await install(ben)).toMatchObject({ status: 403 });
  await ask(service, ben, `PATCH /v2/developer/bots/${bot.id}`, { public: true, name: "Wren the bot" });
  expect(await install(ada)).toMatchObject({
    body: { installed: true, bot: { displayName: "Wren the bot" } },
  });
  // Adding it again is no error. It only says that nothing was installed this time.
  expect(await install(ada)).toMatchObject({ body: { installed: false } });

  await asBot(service, bot, "PUT /v2/bot/commands", { commands: [ROLL] });
  // This request is left open while the token is replaced. The command that Ben runs afterwards
  // must not be handed to it: it ends with 401, although its token was good when it began.
  const waiting = asBot(service, bot, "GET /v2/bot/interactions?wait=20");
  const { token } = await ask(service, ben, `POST /v2/developer/bots/${bot.id}/token`);
  await run(ben, bot);
  expect((await waiting).status).toBe(401);
  expect((await asBot(service, bot, "PUT /v2/bot/commands", { commands: [] })).status).toBe(401);
  expect((await asBot(service, { token }, "PUT /v2/bot/commands", { commands: [] })).status).toBe(200);

  await ask(service, ben, `DELETE /v2/developer/bots/${bot.id}`);
  const { members } = await ask(service, ada, `GET /v1/orgs/${club.orgId}/members`);
  // Ada and Ben. The bot's membership went with it, and the bots of earlier tests were deleted
  // when those ended.
  expect(members).toHaveLength(2);
  expect((await asBot(service, { token }, "GET /v2/bot/interactions")).status).toBe(401);
});

test("a bot posts by itself where it may, as slowly as people have to", async () => {
  const bot = await installed("News");
  const { channel } = await ask(service, ada, `POST /v1/orgs/${club.orgId}/channels`, {
    name: "news",
    kind: "PUBLIC",
  });
  const say = (body: object) =>
    asBot(service, bot, "POST /v2/bot/messages", { channelId: channel.id, ...body });
  // Being in the community isn't enough: the bot has to be a member of the channel, and Ada adds
  // it there.
  expect((await say({ content: "Too early" })).code).toBe("not_joined");
  await ask(service, ada, `PUT /v1/conversations/${channel.id}/members/${bot.id}`);
  const page = await listen(service, ben);
  const buttons = [{ label: "More", url: "https://example.test" }];
  const { body } = await say({ content: "Rain at four", embeds: [{ title: "Weather" }], buttons });
  await ask(service, ben, `POST /v1/conversations/${channel.id}/join`);
  const { messages } = await ask(service, ben, `GET /v2/conversations/${channel.id}/messages`);
  // The button is matched by its label alone, as toMatchObject passes over fields that aren't
  // named.
  const payload = { text: "Rain at four", embeds: [{ title: "Weather" }], buttons: [{ label: "More" }] };
  expect(messages[0]).toMatchObject({ id: body.messageId, senderUserId: bot.id, payload });

  await ask(service, ada, `PATCH /v1/conversations/${channel.id}`, { slowmodeSec: 10 });
  expect((await say({ content: "Snow at five" })).code).toBe("slowmode");
  // Nobody reads it there, and it would stay unread for everybody.
  const toVoice = { channelId: club.channels.Lounge, content: "Sun at six" };
  expect((await say(toVoice)).code).toBe("voice_channel");
  // One second more than the slow mode, so that the refusals from here on have other causes.
  await service.pass(11_000);
  const lock = (duration: string | null) =>
    ask(service, ada, `PUT /v1/orgs/${club.orgId}/lock`, { duration });
  await lock("15m");
  expect((await say({ content: "Snow at five" })).code).toBe("community_locked_posting");
  await lock(null);
  expect((await say({ content: " " })).code).toBe("empty_message");
  // The refusals since the wait haven't started a new one, so this goes through at once.
  expect((await say({ content: "Snow at five" })).status).toBe(200);
  const rule = { subject: `user:${bot.id}`, allow: [], deny: ["messages.post"] };
  await ask(service, ada, `PUT /v1/conversations/${channel.id}/overwrites`, rule);
  // The message just sent started the slow mode again. Once that is over, only the missing right
  // can be the cause of the 403.
  await service.pass(11_000);
  expect((await say({ content: "Hail at six" })).status).toBe(403);
  await page.close();
});

// This one has to stay last: it ends with Ben banned from the community that all tests share.
test("whoever is kept quiet isn't heard through a bot of theirs either", async () => {
  const bot = await newBot(service, ben, "Parrot");
  await ask(service, ben, `PATCH /v2/developer/bots/${bot.id}`, { public: true });
  await asBot(service, bot, "PUT /v2/bot/commands", { commands: [ROLL] });
  await ask(service, ada, `POST /v1/orgs/${club.orgId}/bots`, { botId: bot.id });
  const place = `/v1/orgs/${club.orgId}/members/${ben.userId}`;
  const until = Date.now() + 60 * 60_000;
  const holds: [string, () => Promise<unknown>][] = [
    ["timed_out", () => ask(service, ada, `PUT ${place}/timeout`, { until, reason: null })],
    ["banned", () => ask(service, ada, `POST /v1/orgs/${club.orgId}/bans`, { userId: ben.userId })],
  ];
  for (const [code, hold] of holds) {
    // The bot asks for work in each round, so that it isn't away when Ada runs its command.
    await asBot(service, bot, "GET /v2/bot/interactions");
    await run(ada, bot);
    const { id } = await nextInteraction(service, bot);
    // The hold comes after the bot has fetched the interaction, so it has to be checked again at
    // the reply and not only when the command is run.
    await hold();
    const answers = [
      await asBot(service, bot, `POST /v2/bot/interactions/${id}/reply`, { content: "Hello" }),
      await asBot(service, bot, `POST /v2/bot/interactions/${id}/reply`, { content: "Psst", private: true }),
      await asBot(service, bot, "POST /v2/bot/messages", { channelId: general, content: "News" }),
    ];
    expect(answers.map((answer) => answer.code)).toEqual([code, code, code]);
    // The program asked for work a moment ago, so it is the hold on Ben that makes his bot count
    // as away here.
    expect((await run(ada, bot)).code).toBe("bot_away");
    // Anybody can keep him quiet in a community of theirs, so the bot stays his everywhere else.
    const commands = [{ ...ROLL, description: "What I wanted to say" }];
    expect((await asBot(service, bot, "PUT /v2/bot/commands", { commands })).status).toBe(200);
    await ask(service, ben, `PATCH /v2/developer/bots/${bot.id}`, { name: "Parrot" });
    const list = `GET /v1/orgs/${club.orgId}/commands?channelId=${club.channels.general}`;
    const shown = (await ask(service, ada, list)).commands.filter(
      (one: { botId: string }) => one.botId === bot.id,
    );
    // The command keeps its name, but the description is Ben's own words and is left empty in this
    // community.
    expect(shown).toMatchObject([{ name: "roll", description: "" }]);
    // The timeout is lifted so that the second round tests the ban alone.
    if (code === "timed_out") await ask(service, ada, `PUT ${place}/timeout`, { until: null, reason: null });
  }
});
