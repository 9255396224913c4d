/** What bots do when its time has come. */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, expect, test } from "vitest";
import { checksOf, textsIn, turnOnBot } from "../../testing/bots";
import { request } from "../../testing/client";
import { newPerson, type Person, passTime } from "../../testing/people";
import { serviceForFile } from "../../testing/running";
import { listen } from "../../testing/socket";
import { ask, newCommunity, newRole, post, say } from "../../testing/talk";
import { videoSite } from "./video-site";
import { marksOf } from "./wordy-game";

/**
 * Runs a whole service, moves its clock and checks what bots then do: draw giveaways, tell
 * yesterday's word, post new videos, and look after tickets. The tests share one service, one
 * community with Ada, Ben and Cleo, and its #general, so they depend on their order: messages,
 * settings and passed time carry over from one to the next. Most of them therefore filter the
 * channel's texts for the lines they mean. A small local server plays the video site, and the
 * tests decide what it lists.
 */
const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

const site = newVideoSite();
afterAll(() => site.close());
/**
 * The site has to be open first, because its address holds a port that is known only once it
 * listens.
 */
const service = await serviceForFile({ videoSite: videoSite({ address: await site.open(), key: "a key" }) });
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada, "Ben", "Cleo");
const [ben, cleo] = community.members as [Person, Person];
/**
 * Can be replaced, since the giveaway test closes it around a restart and opens another.
 */
let listener = await listen(service, ada);
afterAll(() => listener.close());

const place = () => `/v1/orgs/${community.orgId}`;
const general = () => community.channels.general ?? "";

const pass = (milliseconds: number) => passTime(service, milliseconds, ada, ben, cleo);

/** What the video site answers, for one channel with these uploads. */
function newVideoSite() {
  // The handler and the tests share this one array, so a push shows in the very next answer.
  const uploads: { title: string; at: number }[] = [];
  const server = createServer((asked, answer) => {
    const { pathname, searchParams } = new URL(asked.url ?? "", "http://site");
    // Any other key gets a 403, so the alerts test also shows that the service sends its key in
    // this header.
    const isKnown = asked.headers["x-goog-api-key"] === "a key";
    const channel = {
      id: "UCshed",
      snippet: { title: "The Potting Shed" },
      contentDetails: { relatedPlaylists: { uploads: "UUshed" } },
    };
    // The id comes from the place in the list. Add uploads at the end: one put in front would
    // shift the ids of those already posted.
    const items = uploads.map(({ title, at }, index) => ({
      snippet: { title },
      contentDetails: { videoId: `video${index}`, videoPublishedAt: new Date(at).toISOString() },
    }));
    const found = pathname === "/channels" && searchParams.get("forHandle") === "@shed" ? [channel] : [];
    const body = pathname === "/playlistItems" ? { items } : { items: found };
    answer.writeHead(isKnown ? 200 : 403).end(JSON.stringify(body));
  });
  return {
    uploads,
    open: async () => {
      // Port 0 lets the system pick a free one, so files that run side by side don't collide.
      await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
      return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    },
    close: () => server.close(),
  };
}

test("a giveaway ends in time, draws among those who may win, and does so once", async () => {
  const role = await newRole(service, community, "Gardener", [], cleo);
  // Cleo alone holds the role, so she is the only one who can win, whoever else reacts.
  await turnOnBot(service, community, "giveaways", { requiredRoleId: role.id });
  await say(service, ben, general(), "!giveaway 10m Seeds");
  expect((await textsIn(service, ada, general())).at(-1)).toContain(
    "Only people who look after this channel",
  );
  await say(service, ada, general(), "!giveaway 10m 2 A bag of seeds");
  // Asks anew each time, because the message is edited when the giveaway ends.
  const newest = async () => {
    const { messages } = await ask(service, ada, `GET /v2/conversations/${general()}/messages?limit=60`);
    return messages.find(({ payload }: { payload: object }) => "giveaway" in payload && payload.giveaway);
  };
  const { id, payload } = await newest();
  expect(payload).toMatchObject({
    text: "🎁 A bag of seeds\nOnly people with the role Gardener can win.",
    giveaway: { id, winners: 2, ended: false },
  });
  for (const person of [ada, ben, cleo]) {
    await say(service, person, general(), { type: "reaction", target: id, emoji: "🎉", add: true });
  }
  const { giveaways } = await ask(service, ada, `GET ${place()}/lobby`);
  // Four, not three: the bot puts the first reaction itself. The count takes in everyone who
  // reacted, while the draw leaves out the bot and those without the role.
  expect(giveaways).toMatchObject([{ title: "A bag of seeds", entrants: 4 }]);

  // Whoever leads another community has no say here.
  const elsewhere = await newCommunity(service, ben);
  await turnOnBot(service, elsewhere, "giveaways");
  // Ben may run giveaways in his own community, but his reply points at a message in another
  // channel. The check below still counts one running.
  await say(service, ben, elsewhere.channels.general ?? "", { type: "text", text: "!gend", replyTo: id });
  const { checks } = await checksOf(service, community, "giveaways");
  expect(checks.at(-1).detail).toBe("1 giveaway");

  // With a restart between start and end, the draw has to come from what is stored; a timer in
  // memory would be lost.
  await listener.close();
  await service.restart();
  await pass(11 * MINUTE);
  listener = await listen(service, ada);
  // Two winners were asked for, but one name is all there is, as nobody else who entered holds the
  // role.
  const news = "🎉 @cleo won: A bag of seeds";
  expect(await textsIn(service, ada, general())).toContain(news);
  expect((await newest()).payload.giveaway).toMatchObject({ ended: true, winnerIds: [cleo.userId] });
  // Gives the service another chance to draw, so a giveaway that was still marked as running would
  // be announced twice.
  await service.pass(1000);
  expect((await textsIn(service, ada, general())).filter((text) => text === news)).toHaveLength(1);
  // The last winners are left out of a new draw. Without Cleo nobody remains, and the old result
  // has to stand.
  await say(service, ada, general(), "!greroll");
  expect((await textsIn(service, ada, general())).at(-1)).toBe(
    "Nobody else has entered, so it stays as it was drawn.",
  );
  expect((await newest()).payload.giveaway.winnerIds).toEqual([cleo.userId]);
});

test("a giveaway whose bot is off at its end is drawn once the bot is on again", async () => {
  // Setting the role to null undoes what the test before left behind; otherwise Ben couldn't win.
  const keep = (enabled: boolean) =>
    ask(service, ada, `PUT ${place()}/official-bots/giveaways`, {
      enabled,
      settings: { requiredRoleId: null },
    });
  await keep(true);
  await say(service, ada, general(), "!giveaway 1m A watering can");
  // Taken while the giveaway runs, to show later that nothing was posted while the bot was off.
  const texts = await textsIn(service, ada, general());
  const { messages } = await ask(service, ada, `GET /v2/conversations/${general()}/messages?limit=60`);
  const { id } = messages.find(
    ({ payload }: { payload: { text?: string } }) => payload.text === "🎁 A watering can",
  );
  await say(service, ben, general(), { type: "reaction", target: id, emoji: "🎉", add: true });
  await keep(false);
  // Longer than the giveaway's one minute, so its end falls into the time when the bot is off.
  await pass(2 * MINUTE);
  expect(await textsIn(service, ada, general())).toEqual(texts);
  await keep(true);
  await service.pass(1000);
  expect(await textsIn(service, ada, general())).toContain("🎉 @ben won: A watering can");
});

// Exact places are marked first, and each letter of the word serves one mark. In "eerie" against
// "enter" the first e is in place, the second takes the other e, the r stands elsewhere, and the
// last e finds none left. In "allay" the a that is in place uses up the only a of "loyal", so the
// first one stays white.
test.each([
  ["crane", "crane", "🟩🟩🟩🟩🟩"],
  // The word has one "e", and that stands elsewhere.
  ["geese", "crane", "⬜⬜⬜⬜🟩"],
  ["eerie", "enter", "🟩🟨🟨⬜⬜"],
  ["allay", "loyal", "⬜🟨🟨🟩🟨"],
])("%s against %s gives %s", (guess, word, marks) => {
  expect(marksOf(guess, word)).toBe(marks);
});

test("two people play the same word alone, and the next day tells how it went", async () => {
  await turnOnBot(service, community, "wordy", { channelId: general() });
  const game = `${place()}/official-bots/wordy/game`;
  const play = (person: Person, guess: string) =>
    request(service.origin, `POST ${game}`, { guess }, person.token);
  // A guess that isn't a word takes no row: after the five below, Ben has five.
  expect((await play(ben, "qqqqq")).code).toBe("wordy_not_a_word");
  for (const guess of ["about", "crane", "dingy", "stool", "lemon"]) await play(ben, guess);
  await play(cleo, "about");
  const [bens, cleos] = [await ask(service, ben, `GET ${game}`), await ask(service, cleo, `GET ${game}`)];
  expect([bens.rows.length, cleos.rows.length]).toEqual([5, 1]);
  // The same guess gets the same marks, so both have the same word, while the numbers of rows show
  // that they play apart.
  expect(bens.rows[0].marks).toBe(cleos.rows[0].marks);
  const last = await play(ben, "flush");
  expect(last.body).toMatchObject({ finished: true, stats: { played: 1 } });
  expect((await play(ben, "flush")).code).toBe("wordy_finished");
  // Cleo finishes as well, so that only the hidden channel can be why the announcement leaves her
  // out.
  for (const guess of ["crane", "dingy", "stool", "lemon", "flush"]) await play(cleo, guess);
  // Nobody is named where they aren't.
  const rule = { subject: `user:${cleo.userId}`, allow: [], deny: ["channels.view"] };
  await ask(service, ada, `PUT /v1/conversations/${general()}/overwrites`, rule);

  await pass(DAY);
  const announced = async () =>
    (await textsIn(service, ada, general())).filter((text) => text.startsWith("🔤"));
  // The test doesn't know the word, so any five capitals will do, and any score. The end of the
  // pattern makes sure that no name follows Ben's.
  expect(await announced()).toEqual([
    expect.stringMatching(/Yesterday's word was [A-Z]{5}: Ben (?:[1-6]|X)\/6$/),
  ]);
  await ask(service, ada, `PUT /v1/conversations/${general()}/overwrites`, { ...rule, deny: [] });
  // A new day begins with an empty board, although Ben finished the day before.
  expect(await ask(service, ben, `GET ${game}`)).toMatchObject({ rows: [], finished: false });
  // Three more days add one line, not three.
  await pass(3 * DAY);
  expect(await announced()).toHaveLength(2);
});

test("new videos are posted in their order, each once, and older ones never", async () => {
  await turnOnBot(service, community, "alerts");
  const role = await newRole(service, community, "Viewers", [], cleo);
  const watches = `${place()}/official-bots/alerts/watches`;
  const body = {
    source: "https://www.youtube.com/@shed",
    channelId: general(),
    roleId: role.id,
    message: null,
  };
  const follow = (changes = {}) =>
    request(service.origin, `POST ${watches}`, { ...body, ...changes }, ada.token);
  expect((await follow({ source: "@nobody" })).code).toBe("alerts_source_unknown");
  expect((await follow({ channelId: "gone" })).code).toBe("official_bot_channel_invalid");
  // Where the service's clock stands by now: the giveaway tests passed 11 and 2 minutes, the word
  // game 1 and 3 days. Change the time that passes in a test above, and this sum has to follow.
  const now = Date.now() + 4 * DAY + 13 * MINUTE;
  // Published before the watch begins, so it must not be posted.
  site.uploads.push({ title: "Old", at: now - DAY });
  expect((await follow()).body.watch).toMatchObject({ creator: "The Potting Shed", active: true });
  expect((await follow()).code).toBe("conflict");
  // Listed with the later one first, so the expected order has to come from the times and not from
  // the list.
  site.uploads.push({ title: "Second", at: now + 2 * MINUTE }, { title: "First", at: now + MINUTE });
  // Texts that tell of no video give an empty list, which flatMap drops.
  const videos = async () =>
    (await textsIn(service, ada, general())).flatMap((text) => /new video: (\w+)/.exec(text)?.[1] ?? []);
  await pass(11 * MINUTE);
  expect(await videos()).toEqual(["First", "Second"]);
  // The role isn't open to all, but whoever has chosen it here may call it.
  const { conversations } = await ask(service, cleo, "GET /v2/messages/summary");
  expect(
    conversations.find((entry: { conversationId: string }) => entry.conversationId === general()).last.payload
      .roleMentions,
  ).toEqual([role.id]);
  // The site still lists the same videos, so a second look must not post them again.
  await pass(11 * MINUTE);
  expect(await videos()).toHaveLength(2);
  expect(await checksOf(service, community, "alerts")).toMatchObject({
    checks: [{ ok: true }, { ok: true }, { label: "The Potting Shed", ok: true }],
  });
});

test("a ticket is private, is answered and closed once, and outlives whoever opened it", async () => {
  const support = await newRole(service, community, "Support", [], cleo);
  const log = (await ask(service, ada, `POST ${place()}/channels`, { name: "log", kind: "PRIVATE" })).channel
    .id;
  const panel = {
    name: "Help",
    postChannelId: general(),
    categoryId: null,
    logChannelId: log,
    supportRoleId: support.id,
    welcomeMessage: "Hi {user}, this is {panel}.",
  };
  // Has to come before the bot is turned on, as it shows the refusal while tickets are off.
  const off = await request(
    service.origin,
    `POST ${place()}/tickets`,
    { about: "x", notABugReport: true },
    ben.token,
  );
  expect(off.code).toBe("tickets_off");
  await turnOnBot(service, community, "tickets", { panels: [panel], transcripts: true });
  const { tickets: known } = (await ask(service, ben, "GET /v1/orgs")).orgs[0];
  const panelId = known.panels[0].id;
  await ask(service, ada, `POST ${place()}/tickets/panels/${panelId}/post`, {});
  // Older apps know nothing of the welcome line, and leave it as it is.
  const { enabled, maxOpenPerPerson, panels } = await ask(service, ada, `GET ${place()}/tickets/config`);
  // The support role is left out along with the welcome line. The ticket's first message, checked
  // below, shows that both are still kept.
  const older = panels.map(({ supportRoleId, welcomeMessage, ...rest }: typeof panel) => rest);
  await ask(service, ada, `PUT ${place()}/tickets/config`, { enabled, maxOpenPerPerson, panels: older });

  const open = (person: Person) => {
    const body = { panelId, about: "My role is gone!", notABugReport: true };
    return request(service.origin, `POST ${place()}/tickets`, body, person.token);
  };
  const { ticket } = (await open(ben)).body;
  // The name is made of the ticket's number and of what it is about, in lower case with hyphens.
  expect(ticket).toMatchObject({ name: "ticket-1-my-role-is-gone", joined: true });
  expect((await open(ben)).body.error).toMatchObject({ code: "ticket_limit", details: { max: 1 } });
  const [first] = await textsIn(service, cleo, ticket.channelId);
  // Both placeholders are filled in: {user} with a mention of Ben and {panel} with the panel's
  // name.
  expect(first).toBe("🎫 @ben: My role is gone!\n@Support\nHi @ben, this is Help.");
  const dora = await newPerson(service, "Dora");
  await ask(service, ada, `POST ${place()}/members`, { userIds: [dora.userId] });
  // Dora belongs to the community but not to the ticket, and gets the answer for something that
  // isn't found.
  expect((await post(service, dora, ticket.channelId, "Hello")).status).toBe(404);
  await say(service, ada, ticket.channelId, "Here it is again.");

  await ask(service, ben, `DELETE ${place()}/members/${ben.userId}`);
  const { tickets } = await ask(service, ada, `GET ${place()}/tickets`);
  // The ticket stays in the list after Ben has left, but without an opener.
  expect(tickets).toMatchObject([{ number: 1, opener: null }]);
  const close = (person: Person) =>
    request(service.origin, `POST ${place()}/tickets/${ticket.channelId}/close`, {}, person.token);
  // Holding the support role lets Cleo read the ticket, but not close it.
  expect((await close(cleo)).status).toBe(403);
  // Two at the same time: one succeeds with no code, the other finds it closed. Sorting makes it
  // irrelevant which came first.
  const both = await Promise.all([close(ada), close(ada)]);
  expect(both.map(({ code }) => code).sort()).toEqual([null, "ticket_closed"].sort());
  expect((await post(service, ada, ticket.channelId, "More")).status).toBe(403);
  const transcript = (await textsIn(service, ada, log)).at(-1);
  expect(transcript).toMatch(/Ada: Here it is again\.\n.*closed this ticket/);
});
