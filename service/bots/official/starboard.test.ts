import { afterAll, expect, test } from "vitest";
import { turnOnBot } from "../../testing/bots";
import { request } from "../../testing/client";
import { newPerson, type Person } from "../../testing/people";
import { serviceForFile } from "../../testing/running";
import { listen } from "../../testing/socket";
import { ask, newCommunity, say } from "../../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const club = await newCommunity(service, ada, "Ben");
const [ben] = club.members as [Person];
const place = `/v1/orgs/${club.orgId}`;
const general = club.channels.general ?? "";
// While nobody is connected, nothing goes by the clock.
const listener = await listen(service, ada);
afterAll(() => listener.close());

const newChannel = async (name: string) =>
  (await ask(service, ada, `POST ${place}/channels`, { name, kind: "PUBLIC", autoJoin: true })).channel.id;
const board = await newChannel("stars");
const settings = { channelId: board, threshold: 1 };
const botId = await turnOnBot(service, club, "starboard", settings);
const change = (changes: object) => ask(service, ada, `PUT ${place}/official-bots/starboard`, changes);
const star = (target: string, channelId = general) =>
  say(service, ben, channelId, { type: "reaction", target, emoji: "⭐", add: true });
/** All that the newest page tells, with its changes. */
const onBoard = async (): Promise<string> =>
  JSON.stringify(await ask(service, ada, `GET /v2/conversations/${board}/messages?limit=1`));

const edit = (target: string) => say(service, ada, general, { type: "edit", target, text: "New words" });

const EDITS: Record<string, (messageId: string) => Promise<unknown>> = {
  "while the bot listens": edit,
  "while the bot is off": async (target) => {
    await change({ enabled: false });
    await edit(target);
    await change({ enabled: true });
  },
  "once its channel is left out": async (target) => {
    await change({ settings: { excludeChannelIds: [general] } });
    await edit(target);
    await change({ settings: { excludeChannelIds: [] } });
  },
  "once new ones go elsewhere": async (target) => {
    await change({ settings: { channelId: general } });
    await edit(target);
    await change({ settings: { channelId: board } });
  },
};

test.each(Object.entries(EDITS))("the starboard says what a message says after an edit %s", async (_, go) => {
  const loved = await say(service, ada, general, "Old words");
  await star(loved);
  expect(await onBoard()).toContain("Old words");
  await go(loved);
  const shown = await onBoard();
  expect(shown).toContain("New words");
  expect(shown).not.toContain("Old words");
  // It is still the same post, with its stars and the way to the message.
  expect(shown).toContain("⭐ 1 · #general");
  expect(shown).toContain(loved);
});

test("what a webhook takes out of its boxes leaves the starboard as well", async () => {
  const webhooks = `POST ${place}/channels/${general}/webhooks`;
  const { webhook, token } = await ask(service, ada, webhooks, {});
  const address = `/v1/webhooks/${webhook.id}/${token}`;
  const boxes = (description: string) => ({ embeds: [{ title: "Harvest", description }] });
  const { body } = await request(service.origin, `POST ${address}`, boxes("Old words"));
  await star(body.id);
  expect(await onBoard()).toContain("Old words");
  await request(service.origin, `PATCH ${address}/messages/${body.id}`, boxes("New words"));
  expect(await onBoard()).toContain("New words");
  expect(await onBoard()).not.toContain("Old words");
});

const OFF = { subject: "everyone", allow: [], deny: ["channels.view"] };
const CLOSINGS: Record<string, (channelId: string) => Promise<unknown>> = {
  "becomes private": (id) => ask(service, ada, `PATCH /v1/conversations/${id}`, { kind: "PRIVATE" }),
  "becomes private and is archived": (id) =>
    ask(service, ada, `PATCH /v1/conversations/${id}`, { kind: "PRIVATE", archived: true }),
  "is closed by a rule": (id) => ask(service, ada, `PUT /v1/conversations/${id}/overwrites`, OFF),
  "is deleted": (id) => ask(service, ada, `DELETE /v1/conversations/${id}`, { confirmName: "plans" }),
};

test.each(Object.entries(CLOSINGS))(
  "nothing stays on the starboard of a channel that %s",
  async (_, close) => {
    const channelId = await newChannel("plans");
    await ask(service, ada, `PUT /v1/conversations/${channelId}/members/${botId}`, {});
    await star(await say(service, ada, channelId, "A party"), channelId);
    expect(await onBoard()).toContain("A party");
    await close(channelId);
    await service.pass(1000);
    expect(await onBoard()).not.toContain("A party");
  },
);

test("what is written anew behind a door that has just closed doesn't come out", async () => {
  const channelId = await newChannel("den");
  const loved = await say(service, ada, channelId, "A party");
  await ask(service, ada, `PUT /v1/conversations/${channelId}/members/${botId}`, {});
  await star(loved, channelId);
  await ask(service, ada, `PATCH /v1/conversations/${channelId}`, { kind: "PRIVATE" });
  await say(service, ada, channelId, { type: "edit", target: loved, text: "A party for Ben" });
  expect(await onBoard()).not.toContain("A party");
});
