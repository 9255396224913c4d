import { expect, test } from "vitest";
import { isEmoji } from "../../../contract/text/emoji";
import { emojiData } from "../../../scripts/emoji-data.mjs";
import { newPerson, type Person } from "../../testing/people";
import { serviceForFile } from "../../testing/running";
import { ask, newCommunity, post, say } from "../../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

test("every emoji of the picker is one, also as other keyboards write it", () => {
  type Item = [emoji: string, label: string, words: string, version: number, tones?: string[]];
  const { groups }: { groups: { items: Item[] }[] } = JSON.parse(emojiData());
  const offered = groups.flatMap(({ items }) =>
    items.flatMap(([emoji, , , , tones = []]) => [emoji, ...tones]),
  );
  expect(offered.length).toBeGreaterThan(3000);
  const forms = offered.flatMap((emoji) => [emoji, emoji.replaceAll("\uFE0F", "")]);
  expect(forms.filter((emoji) => !isEmoji(emoji))).toEqual([]);
});

test.each(["", "a", "7", "!", "\u200B", "\uFE0F", "\u200D", "\u2800", "\u3164", "👍👍", "👍\u200D👍", "🇽🇽"])(
  "%j is none",
  (text) => expect(isEmoji(text)).toBe(false),
);

test("a message takes emoji that exist, and not without end from one person", async () => {
  const community = await newCommunity(service, ada, "Ben");
  const [ben] = community.members as [Person];
  const { general = "" } = community.channels;
  const target = await say(service, ada, general, "Hello");
  const react = (emoji: string, add = true) =>
    post(service, ben, general, { type: "reaction", target, emoji, add });
  expect((await react(":anna_is_silly_17:")).status).toBe(400);
  expect((await react("\u200B")).status).toBe(400);

  const picture = Buffer.from("R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==", "base64");
  const address = `${service.origin}/v1/orgs/${community.orgId}/expressions?kind=emoji&name=sprout`;
  const headers = { authorization: `Bearer ${ada.token}` };
  const { expression } = await (await fetch(address, { method: "POST", headers, body: picture })).json();
  expect((await react(":sprout:")).status).toBe(200);
  await ask(service, ada, `DELETE /v1/expressions/${expression.id}`);
  expect((await react(":sprout:", false)).status).toBe(200);

  const faces = Array.from({ length: 21 }, (_, number) => String.fromCodePoint(0x1f600 + number));
  const statuses: number[] = [];
  for (const face of faces) statuses.push((await react(face)).status);
  expect(statuses).toEqual([...faces.slice(1).map(() => 200), 403]);
  expect((await post(service, ada, general, { type: "reaction", target, emoji: "👍" })).status).toBe(200);
});

test("an emoji is the same with and without the mark for its picture", async () => {
  const community = await newCommunity(service, ada, "Cleo");
  const [cleo] = community.members as [Person];
  const { general = "" } = community.channels;
  const target = await say(service, ada, general, "Hello");
  const react = (emoji: string, add = true) =>
    say(service, cleo, general, { type: "reaction", target, emoji, add });
  const reactions = async () => {
    const { changes } = await ask(service, ada, `GET /v2/conversations/${general}/messages`);
    return changes.map(({ payload }: { payload: { emoji: string } }) => payload.emoji);
  };
  await react("❤️");
  await react("❤");
  expect(await reactions()).toHaveLength(1);
  await react("❤️", false);
  expect(await reactions()).toEqual([]);
});

test("a large emoji is one emoji, and anything else a text", async () => {
  const { channels } = await newCommunity(service, ada);
  const { general = "" } = channels;
  const text = "AAA\nAAA";
  await say(service, ada, general, { type: "text", text: "❤️", animoji: "❤️" });
  await say(service, ada, general, { type: "text", text, animoji: text });
  const { messages } = await ask(service, ada, `GET /v2/conversations/${general}/messages`);
  const payloads = messages.map(({ payload }: { payload: object }) => payload);
  expect(payloads).toEqual(
    expect.arrayContaining([
      { type: "text", text: "❤️", animoji: "❤️" },
      { type: "text", text },
    ]),
  );
});
