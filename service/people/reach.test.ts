/*
 * Tries each way in which one person's doings can get to another, and checks that it arrives, and
 * that it doesn't once the receiver has blocked the doer. ROADS describes the ways as an optional
 * preparation, the deed, and a question about what Ada notices; one test runs each of them in two
 * new scenes, without and with a block. Two more tests cover moderation between people who have
 * blocked each other and the counting of replies in threads. The service and its clock are shared
 * by the file, so moved time has to be carried along.
 */
import { expect, test } from "vitest";
import { textsIn, turnOnBot } from "../testing/bots";
import { startCall } from "../testing/calls";
import { request } from "../testing/client";
import { asBot, newBot, nextInteraction } from "../testing/own-bots";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { type Listener, listen } from "../testing/socket";
import { ask, newCommunity, openDirect, say, type TestCommunity } from "../testing/talk";

const MINUTE = 60_000;
/**
 * The mark that is searched for in whole JSON answers. It mustn't turn up in a name or text that
 * Ada may see in spite of the block.
 */
const WORD = "quince";

/** How far the service's clock is ahead. */
let passed = 0;

const service = await serviceForFile();

/** Eve looks after the community in which both are, and Ada may have blocked her. */
interface Scene {
  /**
   * The owner of the community, and the one whose deeds are to reach Ada or not.
   */
  eve: Person;
  ada: Person;
  /**
   * A third member whom Ada doesn't block on any of the roads, for deeds that need somebody
   * neutral.
   */
  cem: Person;
  community: TestCommunity;
  /**
   * The start of the community's routes, without a method, so that callers put GET, PUT or POST
   * before it.
   */
  place: string;
  general: string;
  /** What Ada's page hears. */
  page: Listener;
}

/**
 * The order is before, then the block if there is one, then go, then reaches. What must already
 * exist when Ada blocks Eve belongs in before.
 */
interface Road {
  /** Before the block. */
  before?(scene: Scene): Promise<unknown>;
  /**
   * Runs in both scenes, so it must not throw when the service refuses Eve; roads where that can
   * happen use attempt.
   */
  go(scene: Scene): Promise<unknown>;
  /**
   * Has to answer false, not fail, when nothing came, since the test compares it with the absence
   * of a block.
   */
  reaches(scene: Scene): Promise<boolean>;
}

/** What may be refused. */
const attempt = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);

/**
 * Looks in both places where words can show up: the conversation's messages as Ada loads them, and
 * the frames her page was sent. A leak through either of them counts as hearing.
 */
async function hears({ ada, page }: Scene, channelId: string): Promise<boolean> {
  // The pong answers a ping sent after the deed, so frames sent before it have come in. Without
  // this wait, silence could merely mean that it was too early.
  page.send({ t: "ping" });
  await page.next("pong");
  const { messages } = await ask(service, ada, `GET /v2/conversations/${channelId}/messages`);
  return JSON.stringify([messages, page.heard("queue")]).includes(WORD);
}

const hearsInGeneral = (scene: Scene) => hears(scene, scene.general);

async function newChannel({ eve, place }: Scene, name: string, more: object): Promise<string> {
  return (await ask(service, eve, `POST ${place}/channels`, { name, ...more })).channel.id;
}

/**
 * Plans a meeting that starts 11 minutes from now by the service's clock. isCalledToMeeting then
 * lets 2 minutes pass, which leaves 9, and the call is expected to fall due in between.
 */
async function planMeeting(scene: Scene, participantIds: readonly string[]): Promise<string> {
  const roomId = await newChannel(scene, "shed", { kind: "PUBLIC", voice: true, autoJoin: true });
  // The service's clock runs ahead of the real one by what earlier roads let pass. After one such
  // road passed is 120000, so the start lies 13 real minutes away.
  const startsAt = Date.now() + passed + 11 * MINUTE;
  const times = { startsAt, endsAt: startsAt + MINUTE, timeZone: "UTC" };
  const body = { roomId, title: "Repotting", description: null, participantIds, ...times };
  return (await ask(service, scene.eve, `POST ${scene.place}/meetings`, body)).meeting.id;
}

async function isCalledToMeeting({ page }: Scene): Promise<boolean> {
  // Kept in step with the service's clock; if it fell behind, later meetings would be planned too
  // early.
  passed += 2 * MINUTE;
  await service.pass(2 * MINUTE);
  page.send({ t: "ping" });
  await page.next("pong");
  return page.heard("meeting.soon").length > 0;
}

const isFriend = async ({ ada }: Scene) =>
  (await ask(service, ada, "GET /v1/connections")).connected.length > 0;

/**
 * Each key is the start of a test's title, which the test completes with "reaches somebody".
 */
const ROADS: Readonly<Record<string, Road>> = {
  "a direct message": {
    go: async ({ eve, ada }) => say(service, eve, await openDirect(service, eve, ada), WORD),
    // Asks whether the conversation is listed at all. With a block even the empty talk has to stay
    // away from Ada's list.
    reaches: async (scene) => {
      const { conversations } = await ask(service, scene.ada, "GET /v1/conversations");
      return conversations.some(({ type }: { type: string }) => type === "DM");
    },
  },
  "a message in a channel": {
    go: ({ eve, general }) => say(service, eve, general, WORD),
    reaches: hearsInGeneral,
  },
  "a reaction to what the other has said": {
    go: async ({ eve, ada, general }) => {
      // Ada needs a message of her own for Eve to react to. It lacks the word, and so does the
      // reaction, which is why reaches looks at the changes.
      const target = await say(service, ada, general, "Hello");
      await say(service, eve, general, { type: "reaction", target, emoji: "🍐" });
    },
    reaches: async ({ ada, general }) => {
      const { changes } = await ask(service, ada, `GET /v2/conversations/${general}/messages`);
      return changes.length > 0;
    },
  },
  "calling the other by name": {
    go: ({ eve, ada, general }) =>
      say(service, eve, general, { type: "text", text: "You!", mentions: [ada.userId] }),
    // The text says nothing that could be searched for; what matters is whether the mention is
    // counted for Ada in this channel.
    reaches: async ({ ada, general }) => {
      const { conversations } = await ask(service, ada, "GET /v2/messages/summary");
      const summary = conversations.find((one: { conversationId: string }) => one.conversationId === general);
      return summary.mentions > 0;
    },
  },
  "a call": {
    go: async ({ eve, ada }) => startCall(service, eve, await openDirect(service, eve, ada)),
    reaches: async ({ ada }) => (await ask(service, ada, "GET /v1/calls/active")).calls.length > 0,
  },
  "asking for friendship": {
    go: ({ eve, ada }) => ask(service, eve, "POST /v1/connections", { userId: ada.userId }),
    reaches: async ({ ada }) => (await ask(service, ada, "GET /v1/connections")).incoming.length > 0,
  },
  "accepting an old friend request": {
    // Ada asks while nothing stands between them and blocks Eve only later. An old request must
    // not become a friendship after that.
    before: ({ eve, ada }) => ask(service, ada, "POST /v1/connections", { userId: eve.userId }),
    go: ({ eve, ada }) => attempt(eve, `POST /v1/connections/${ada.userId}/accept`),
    reaches: isFriend,
  },
  "asking for friendship after the other had asked": {
    before: ({ eve, ada }) => ask(service, ada, "POST /v1/connections", { userId: eve.userId }),
    // Both have asked by now, which makes them friends without anybody accepting. The block has to
    // stop this way round as well.
    go: ({ eve, ada }) => ask(service, eve, "POST /v1/connections", { userId: ada.userId }),
    reaches: isFriend,
  },
  "accepting an old wish to write": {
    before: async ({ eve, ada }) => {
      // With this policy Ada's message arrives as a request that waits for Eve's consent.
      await ask(service, eve, "PUT /v1/users/me/messaging", { dmPolicy: "connections" });
      await say(service, ada, await openDirect(service, ada, eve), "May I?");
    },
    go: async ({ eve, ada }) => {
      const id = await openDirect(service, eve, ada);
      await attempt(eve, `POST /v1/conversations/${id}/request`, { action: "accept" });
      await say(service, eve, id, "You may");
    },
    // Ada opened the talk herself, so it is in her list in both scenes. Only the request tells
    // them apart: null once it was accepted, still there if the acceptance didn't count.
    reaches: async ({ ada }) => {
      const { conversations } = await ask(service, ada, "GET /v1/conversations");
      const talk = conversations.find(({ type }: { type: string }) => type === "DM");
      return talk.request === null;
    },
  },
  "a new group": {
    // The word is the group's name, so finding it in Ada's list means that she was put into the
    // group.
    go: ({ eve, ada }) =>
      attempt(eve, "POST /v1/conversations/group", { name: WORD, memberIds: [ada.userId] }),
    reaches: async ({ ada }) =>
      JSON.stringify(await ask(service, ada, "GET /v1/conversations")).includes(WORD),
  },
  "being added to a community": {
    go: async ({ eve, ada }) => {
      const { orgId } = await newCommunity(service, eve);
      await ask(service, eve, `POST /v1/orgs/${orgId}/members`, { userIds: [ada.userId] });
    },
    // Ada is in the scene's community already, so only a second one shows that she was added.
    reaches: async ({ ada }) => (await ask(service, ada, "GET /v1/orgs")).orgs.length > 1,
  },
  "being added to a private channel": {
    go: async (scene) => {
      const id = await newChannel(scene, WORD, { kind: "PRIVATE" });
      await attempt(scene.eve, `PUT /v1/conversations/${id}/members/${scene.ada.userId}`, {});
    },
    reaches: async ({ ada }) =>
      JSON.stringify(await ask(service, ada, "GET /v1/conversations")).includes(WORD),
  },
  "an invitation to a meeting": {
    go: (scene) => planMeeting(scene, [scene.ada.userId]),
    // Reads the invitation from the list first and moves the clock afterwards. The call to the
    // meeting has to agree with the list: who isn't invited isn't called either.
    reaches: async (scene) => {
      const { meetings } = await ask(service, scene.ada, `GET ${scene.place}/meetings`);
      const [{ myResponse, participants }] = meetings;
      const isInvited = myResponse !== null && participants.length === 1;
      expect(await isCalledToMeeting(scene)).toBe(isInvited);
      return isInvited;
    },
  },
  "the call to a meeting for everybody": {
    // Nobody is named as a participant, so the call goes to the members at large, and Ada must be
    // left out of it when she has blocked the one who planned it.
    go: (scene) => planMeeting(scene, []),
    reaches: isCalledToMeeting,
  },
  "a bot's answer": {
    before: ({ community }) => turnOnBot(service, community, "helper"),
    // Both choices are the same, so the answer holds the word whichever is picked. Eve's own
    // message holds it too, so after a block both have to be missing.
    go: ({ eve, general }) => say(service, eve, general, `!choose ${WORD}, ${WORD}`),
    reaches: hearsInGeneral,
  },
  "a note about being away": {
    before: ({ community }) => turnOnBot(service, community, "helper"),
    // Cem isn't blocked and draws the note out by naming Eve, but the words in it are hers. It
    // must therefore be judged by Eve and not by Cem.
    go: async ({ eve, cem, general }) => {
      await say(service, eve, general, `!afk ${WORD}`);
      await say(service, cem, general, { type: "text", text: "Where is she?", mentions: [eve.userId] });
    },
    reaches: hearsInGeneral,
  },
  "a message that others like": {
    before: async (scene) => {
      const channelId = await newChannel(scene, "stars", { kind: "PUBLIC", autoJoin: true });
      // A threshold of 1 lets Cem's single star bring the message onto the board.
      await turnOnBot(service, scene.community, "starboard", { channelId, threshold: 1 });
    },
    go: async ({ eve, cem, general }) => {
      const target = await say(service, eve, general, WORD);
      await say(service, cem, general, { type: "reaction", target, emoji: "⭐" });
    },
    reaches: async (scene) => {
      const { channels } = await ask(service, scene.cem, `GET ${scene.place}/channels`);
      const { id } = channels.find(({ name }: { name: string }) => name === "stars");
      // Cem sees the copy in both scenes. This proves that it was made, so that Ada's silence
      // comes from the block and not from a bot that did nothing.
      expect(await textsIn(service, scene.cem, id)).toHaveLength(1);
      return hears(scene, id);
    },
  },
  "a giveaway on the front page": {
    before: async ({ eve, community, place }) => {
      await turnOnBot(service, community, "giveaways");
      // The settings are written back with the revision just read.
      const { rev } = await ask(service, eve, `GET ${place}/lobby/settings`);
      await ask(service, eve, `PUT ${place}/lobby/settings`, { rev, enabled: true });
    },
    go: ({ eve, general }) => say(service, eve, general, `!giveaway 2d ${WORD}`),
    // Looks at the front page and not at the channel, where the command itself was written.
    reaches: async ({ ada, place }) => (await ask(service, ada, `GET ${place}/lobby`)).giveaways.length > 0,
  },
  "a webhook": {
    // Posts the same words in two ways, once as Eve and once with only the webhook's token. If
    // either got through to Ada, the word would be found.
    go: async ({ eve, place, general }) => {
      const hooks = `${place}/channels/${general}/webhooks`;
      const { webhook, token } = await ask(service, eve, `POST ${hooks}`, {});
      const body = { content: WORD };
      await ask(service, eve, `POST ${hooks}/${webhook.id}/post`, body);
      await ask(service, eve, `POST /v1/webhooks/${webhook.id}/${token}`, body);
    },
    reaches: hearsInGeneral,
  },
  "a bot of one's own": {
    go: async ({ eve, place, general }) => {
      const bot = await newBot(service, eve, "Parrot");
      await asBot(service, bot, "PUT /v2/bot/commands", {
        commands: [{ name: "say", description: "Says it", options: [] }],
      });
      await ask(service, eve, `POST ${place}/bots`, { botId: bot.id });
      // Started before Eve gives the command, and awaited only after it, so that the bot is
      // already asking when the interaction comes.
      const polling = nextInteraction(service, bot);
      await expect
        .poll(() =>
          attempt(eve, "POST /v2/interactions", { channelId: general, botId: bot.id, command: "say" }),
        )
        .toMatchObject({ status: 200 });
      const { id } = await polling;
      const reply = await asBot(service, bot, `POST /v2/bot/interactions/${id}/reply`, { content: WORD });
      // The bot's reply is accepted in both scenes; the block shows only in what Ada hears.
      expect(reply.status).toBe(200);
    },
    reaches: hearsInGeneral,
  },
};

/**
 * Numbers the names, so that people of different scenes in the one service don't share any: Eve1
 * and Ada1, then Eve2 and Ada2.
 */
let scenes = 0;

/**
 * Builds a community of its own for each run, so that no block, friendship or message from an
 * earlier one can colour the result. Ada's page listens before any deed is done.
 */
async function newScene(): Promise<Scene> {
  const number = ++scenes;
  const eve = await newPerson(service, `Eve${number}`);
  const community = await newCommunity(service, eve, `Ada${number}`, `Cem${number}`);
  const [ada, cem] = community.members as [Person, Person];
  const page = await listen(service, ada);
  await page.drain();
  const place = `/v1/orgs/${community.orgId}`;
  return { eve, ada, cem, community, place, general: community.channels.general ?? "", page };
}

test.each(Object.entries(ROADS))(
  "%s reaches somebody, unless they have blocked who comes",
  async (_, road) => {
    // The run without a block shows that the road works at all. Without it, the blocked run would
    // also pass for a deed that never reaches anybody.
    for (const isBlocked of [false, true]) {
      const scene = await newScene();
      await road.before?.(scene);
      if (isBlocked) await ask(service, scene.ada, "POST /v1/blocks", { userId: scene.eve.userId });
      await road.go(scene);
      expect(await road.reaches(scene)).toBe(!isBlocked);
      await scene.page.close();
    }
  },
);

test("who keeps order does so for people who have blocked them, or whom they have blocked", async () => {
  const { eve, ada, cem, place, general, page } = await newScene();
  await ask(service, ada, "PATCH /v1/users/me", { pronouns: "she/her" });
  await ask(service, ada, `PUT ${place}/members/${ada.userId}/nickname`, { nickname: "Gardener" });
  const target = await say(service, ada, general, "Buy my coins");
  for (const person of [eve, cem]) await ask(service, ada, "POST /v1/blocks", { userId: person.userId });
  // Now the block stands in both directions between Ada and Eve, and in one between Ada and Cem.
  await ask(service, eve, "POST /v1/blocks", { userId: ada.userId });
  const nicknameFor = async (viewer: Person) => {
    const { members } = await ask(service, viewer, `GET ${place}/members`);
    return members.find(({ id }: { id: string }) => id === ada.userId).nickname;
  };
  // Ada has blocked both viewers, yet Eve still sees the nickname because she has to look after
  // it. Cem, a plain member, gets null.
  expect([await nicknameFor(eve), await nicknameFor(cem)]).toEqual(["Gardener", null]);
  await say(service, eve, general, { type: "delete", target });
  // Cem's view shows that Eve's deletion took effect: the message keeps its place, but its text is
  // gone.
  expect(await textsIn(service, cem, general)).toEqual([""]);
  await ask(service, eve, `PUT ${place}/members/${ada.userId}/nickname`, { nickname: null });
  await page.close();
});

test("of a thread those replies count that somebody sees", async () => {
  const { eve, ada, cem, general, page } = await newScene();
  const [one = "", other = ""] = [
    await say(service, ada, general, "One"),
    await say(service, ada, general, "Two"),
  ];
  await say(service, cem, general, { type: "text", text: "Yes", threadRoot: one });
  // "One" now has two replies, from Cem and from Eve, and "Two" has a single one, from Eve.
  for (const threadRoot of [one, other])
    await say(service, eve, general, { type: "text", text: "No", threadRoot });
  const countsFor = async (viewer: Person) => {
    const place = `GET /v2/conversations/${general}/message-collections?kind=threads`;
    const { threads } = await ask(service, viewer, place);
    return threads.map(({ replyCount }: { replyCount: number }) => replyCount);
  };
  // The thread of "Two" comes first with 1, then that of "One" with 2.
  expect(await countsFor(ada)).toEqual([1, 2]);
  await ask(service, ada, "POST /v1/blocks", { userId: eve.userId });
  // Without Eve's replies "One" falls from 2 to 1 for Ada, and "Two" has none left and drops out
  // of her list. Cem has blocked nobody and keeps the full counts.
  expect([await countsFor(ada), await countsFor(cem)]).toEqual([[1], [1, 2]]);
  await page.close();
});
