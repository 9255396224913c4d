import { expect, test } from "vitest";
import type { MessagePayload } from "../../contract/messages/message-payload";
import type { Capability } from "./capabilities";
import { brokenRule, nextPostAt, type PostingPlace } from "./posting-rules";
import { STANDARD_PERMISSIONS } from "./rights";

const all = new Set<Capability>(STANDARD_PERMISSIONS);
const without = (...keys: Capability[]) => new Set([...all].filter((key) => !keys.includes(key)));
const withMore = (...keys: Capability[]) => new Set([...all, ...keys]);

const channel: PostingPlace["channel"] = {
  format: "text",
  readOnly: false,
  posterRoleIds: ["poster"],
  textOnly: false,
  noGifs: false,
  slowmodeSec: 0,
};
const place: PostingPlace = {
  orgId: "o1",
  channel,
  rights: all,
  roleIds: [],
  mentionableRoleIds: [],
  isThread: false,
};
const within = (changes: Partial<PostingPlace["channel"]>, more: Partial<PostingPlace> = {}) => {
  return { ...place, ...more, channel: { ...channel, ...changes } };
};

const file = { id: "a", name: "a.png", key: "k", nonce: "n", sha256: "s", mime: "image/png", size: 1 };
const files = { attachments: [file] } as Partial<MessagePayload>;
const gif = {
  gif: { provider: "tenor", id: "1", url: "https://media.tenor.com/1.gif", width: 1, height: 1 },
} as const;
const sticker = { sticker: { pack: "p", id: "1" } };
const emoji = (orgId: string) => ({
  customEmoji: [{ id: "emj_1", orgId, name: "wave", sha256: "s", animated: false }],
});
const withoutLinks = { ...place, rights: without("messages.embed") };
const location = { lat: 1, lon: 2 };
const MAP = "https://www.openstreetmap.org/?mlat=1.000000&mlon=2.000000#map=16/1.000000/2.000000";
const poll = { poll: { question: "?", options: [], multi: false } };

test.each<[string, Partial<MessagePayload>, PostingPlace, string | null]>([
  ["a text", { text: "hi" }, place, null],
  ["a text where few write", { text: "hi" }, within({ readOnly: true }), "read_only_channel"],
  ["a poster's text there", { text: "hi" }, within({ readOnly: true }, { roleIds: ["poster"] }), null],
  [
    "a moderator's text there",
    { text: "hi" },
    within({ readOnly: true }, { rights: withMore("messages.manage") }),
    null,
  ],
  ["a file among texts", files, within({ textOnly: true }), "text_only_channel"],
  ["a sticker among texts", sticker, within({ textOnly: true }), "text_only_channel"],
  ["a GIF", gif, within({ noGifs: true }), "gifs_not_allowed"],
  ["a picture where there are no GIFs", files, within({ noGifs: true }), null],
  ["a GIF's address", { text: "look https://x.test/a.GIF?x" }, within({ noGifs: true }), "gifs_not_allowed"],
  ["a GIF's page", { text: "https://tenor.com/view/1" }, within({ noGifs: true }), "gifs_not_allowed"],
  ["a word like a GIF's", { text: "the .gif file at https://x.test" }, within({ noGifs: true }), null],
  ["a file", files, { ...place, rights: without("messages.attach") }, "files_not_allowed"],
  [
    "a voice message",
    { attachments: [{ ...file, voice: true }] } as Partial<MessagePayload>,
    { ...place, rights: without("messages.voice") },
    "voice_messages_not_allowed",
  ],
  [
    "a voice message where nobody shares files",
    { attachments: [{ ...file, voice: true }] } as Partial<MessagePayload>,
    { ...place, rights: without("messages.attach") },
    "files_not_allowed",
  ],
  ["a link", { text: "see HTTP://x.test" }, withoutLinks, "links_not_allowed"],
  ["a link behind a letter", { text: "seehttps://evil.example/a" }, withoutLinks, "links_not_allowed"],
  ["what nobody could follow", { text: "It begins with https://." }, withoutLinks, null],
  ["a GIF with its address", { ...gif, text: gif.gif.url }, withoutLinks, null],
  ["a link beside a GIF", { ...gif, text: "https://evil.example" }, withoutLinks, "links_not_allowed"],
  ["a place with its map", { location, text: `📍 Home\n${MAP}` }, withoutLinks, null],
  [
    "a link as the name of a place",
    { location, text: `📍 https://evil.example\n${MAP}` },
    withoutLinks,
    "links_not_allowed",
  ],
  ["own emoji", emoji("o1"), place, null],
  ["emoji from elsewhere", emoji("o2"), place, "external_emoji_not_allowed"],
  ["a poll", poll, { ...place, rights: without("messages.polls") }, "polls_not_allowed"],
  [
    "a heading",
    { text: "Hi\n## You" },
    { ...place, rights: without("messages.big_text") },
    "headings_not_allowed",
  ],
  [
    "a first reply",
    { threadRoot: "m" },
    { ...place, rights: without("threads.create") },
    "threads_not_allowed",
  ],
  [
    "a second reply",
    { threadRoot: "m" },
    { ...place, isThread: true, rights: without("threads.create") },
    null,
  ],
  [
    "a first reply in a forum",
    { threadRoot: "m" },
    within({ format: "forum" }, { rights: without("threads.create") }),
    null,
  ],
  [
    "any reply",
    { threadRoot: "m" },
    { ...place, isThread: true, rights: without("threads.post") },
    "thread_replies_not_allowed",
  ],
  ["a role's name", { roleMentions: ["r1"] }, place, "role_mention_not_allowed"],
  ["a role that anyone calls", { roleMentions: ["r1"] }, { ...place, mentionableRoleIds: ["r1"] }, null],
])("%s (%#)", (_, payload, where, code) => {
  expect(brokenRule({ type: "text", ...payload }, where)).toBe(code);
});

test("a text made to be slow to check doesn't keep everybody waiting", () => {
  const text = "https://".repeat(12_000);
  expect(brokenRule({ type: "text", text }, within({ noGifs: true }))).toBeNull();
});

test.each([
  ["nothing said yet", all, null, null],
  ["a moment ago", all, 99_000, 109_000],
  ["long ago", all, 50_000, null],
  ["by a clock that was ahead", all, 999_000, null],
  ["by somebody who needn't wait", withMore("messages.bypass_slowmode"), 99_000, null],
])("slow mode after a message, %s", (_, rights, last, next) => {
  expect(nextPostAt({ slowmodeSec: 10 }, rights, last, 100_000)).toBe(next);
});
