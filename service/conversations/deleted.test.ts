/** Deleted means deleted, whoever deletes what, and wherever else the words and files have got to. */
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { textsIn, turnOnBot } from "../testing/bots";
import { request } from "../testing/client";
import { filesWith } from "../testing/files-with";
import { newPerson } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, say, secondDevice } from "../testing/talk";

/**
 * All tests here share this service and Ada, so what one leaves behind is there for the next.
 */
const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada, "Ben");
/**
 * Ben has to be someone other than Ada: he writes the messages, and she deletes them as moderator.
 * The fallback would make the first two roads the same.
 */
const [ben = ada] = community.members;
const place = `/v1/orgs/${community.orgId}`;
const stars = await newChannel("stars");
/**
 * With a threshold of 1, Ada's single star is enough for a copy to be posted.
 */
const starboard = { channelId: stars, threshold: 1 };

/**
 * Called further up, which works because function declarations are hoisted; `ada` and `place` must
 * be set before that call, though.
 */
async function newChannel(name: string): Promise<string> {
  const body = { name, kind: "PUBLIC", autoJoin: true };
  return (await ask(service, ada, `POST ${place}/channels`, body)).channel.id;
}

/**
 * Ben is the one who uploads, whoever the conversation is with. The body "sealed" is six bytes
 * long, the `size: 6` that the messages state for it.
 */
async function send(conversationId: string): Promise<string> {
  const response = await fetch(`${service.origin}/v1/attachments?conversationId=${conversationId}`, {
    method: "POST",
    headers: { authorization: `Bearer ${ben.token}` },
    body: "sealed",
  });
  return (await response.json()).id;
}

/**
 * The entry "arriving" is left out, so an empty list means that no stored file remains.
 */
const bytesOnDisk = async () =>
  (await readdir(join(service.data, "files"))).filter((id) => id !== "arriving");

/**
 * Each road gets the channel and the message and uses what it needs. The community has to go last:
 * the other rows make their channels in it. The confirmName "talk" is the name that the test gives
 * its channel.
 */
const ROADS: [string, (channelId: string, messageId: string) => Promise<unknown>][] = [
  ["its writer deletes it", (channelId, target) => say(service, ben, channelId, { type: "delete", target })],
  ["a moderator deletes it", (channelId, target) => say(service, ada, channelId, { type: "delete", target })],
  [
    "the channel is deleted",
    (channelId) => ask(service, ada, `DELETE /v1/conversations/${channelId}`, { confirmName: "talk" }),
  ],
  [
    "the community is deleted",
    () => ask(service, ada, `DELETE ${place}`, { confirmName: "Makers", requestId: "end-of-makers" }),
  ],
];

// Spreads a message over as many places as it can reach, removes it by one road, and then looks
// for it through the API, in a device's queue, among the stored files and in the data on disk.
test.each(ROADS)("nothing of a message stays when %s", async (_, remove) => {
  const away = await secondDevice(service, ada);
  const channelId = await newChannel("talk");
  await turnOnBot(service, community, "starboard", starboard);
  const file = { name: "kumquats.txt", mime: "text/plain", size: 6, key: "k", nonce: "n", sha256: "s" };
  // The file and its thumbnail are two separate uploads, and both have to leave the disk.
  const [id, preview] = [await send(channelId), await send(channelId)];
  const attachments = [{ ...file, id, thumbnail: { ...file, id: preview, mime: "image/png" } }];
  const messageId = await say(service, ben, channelId, { type: "text", text: "pineapples", attachments });
  // Ada keeps the file before it is deleted; the 404 further down shows that this doesn't hold it
  // back.
  await ask(service, ada, `POST /v1/attachments/${id}/keep`, {});
  // Now there are two wordings, the first and the edited one, and neither may survive.
  await say(service, ben, channelId, { type: "edit", target: messageId, text: "persimmons" });
  await say(service, ada, channelId, { type: "reaction", target: messageId, emoji: "⭐", add: true });
  // Makes sure that the copy in the other channel exists; otherwise its absence at the end would
  // prove nothing.
  expect(await textsIn(service, ada, stars)).toContain("⭐ 1 · #talk");
  // The bot is off by the time of the deletion, so its copy has to disappear without it being
  // enabled.
  await ask(service, ada, `PUT ${place}/official-bots/starboard`, { enabled: false });

  const words = ["ineapples", "ersimmons", "umquats"];
  // The search has to find the words while they are there. If it couldn't, the empty result at the
  // end would mean nothing.
  expect(await filesWith(service.data, words)).not.toEqual([]);
  await remove(channelId, messageId);
  const { status } = await request(service.origin, `GET /v1/attachments/${id}`, null, ada.token);
  expect(status).toBe(404);
  const page = await listen(service, away);
  expect(JSON.stringify(await page.drain())).not.toMatch(/pineapples|persimmons|kumquats/);
  await page.close();
  // Polled because the files may leave the disk a little after the deletion has been answered.
  // Nothing from earlier rows may be left either, as all rows share the directory.
  await expect.poll(bytesOnDisk).toEqual([]);
  await service.restart();
  expect(await filesWith(service.data, words)).toEqual([]);
});

// Three messages name one upload: Ben's and Cleo's in their direct conversation, and Cleo's in a
// community of her own.
test("a file stays for another message that names it in its conversation, and for none elsewhere", async () => {
  const cleo = await newPerson(service, "Cleo");
  const { conversation } = await ask(service, ben, "POST /v1/conversations/dm", { userId: cleo.userId });
  const id = await send(conversation.id);
  const file = { id, name: "a", mime: "text/plain", size: 6, key: "k", nonce: "n", sha256: "s" };
  const said = { type: "text", attachments: [file] };
  const messages = [
    await say(service, ben, conversation.id, said),
    await say(service, cleo, conversation.id, said),
  ];
  const { channels } = await newCommunity(service, cleo);
  await say(service, cleo, channels.general ?? "", said);
  const statuses: number[] = [];
  // Index 0 is Ben's message and 1 is Cleo's, so each is deleted by its writer. Cleo asks for the
  // file after each deletion.
  for (const [place, target] of messages.entries()) {
    await say(service, place === 0 ? ben : cleo, conversation.id, { type: "delete", target });
    const headers = { authorization: `Bearer ${cleo.token}` };
    statuses.push((await fetch(`${service.origin}/v1/attachments/${id}`, { headers })).status);
  }
  // After the first deletion Cleo's message still holds the file; after the second nothing in its
  // conversation does, and the message in the community doesn't count.
  expect(statuses).toEqual([200, 404]);
});

test("bots neither show nor tell any more what was deleted", async () => {
  const club = await newCommunity(service, ada, "Dora");
  const [dora = ada] = club.members;
  const general = club.channels.general ?? "";
  for (const key of ["helper", "giveaways"]) await turnOnBot(service, club, key);
  const shownGiveaways = async () => (await ask(service, ada, `GET /v1/orgs/${club.orgId}/lobby`)).giveaways;
  await say(service, ada, general, "!giveaway 2d Quinces");
  const [{ id }] = await shownGiveaways();
  const note = await say(service, dora, general, "!afk among the quinces");
  // The giveaway's id is also the id of the message that started it, so it can be the target of a
  // deletion. Ada removes her own message and Dora's.
  for (const target of [id, note]) await say(service, ada, general, { type: "delete", target });
  expect(await shownGiveaways()).toEqual([]);
  await say(service, ada, general, { type: "text", text: "@dora?", mentions: [dora.userId] });
  // If the bot still knew Dora's note, its answer to the mention would be the last text instead of
  // the mention itself.
  expect((await textsIn(service, ada, general)).at(-1)).toBe("@dora?");
});
