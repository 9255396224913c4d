import { expect, test } from "vitest";
import {
  botRichFields,
  buttonDisplayLabel,
  cleanEmbedText,
  embedColorHex,
  giveawayCountdown,
  giveawayTickMs,
  mergeBotEdit,
  parseWebhookAvatarRevision,
  sanitizeButtons,
  sanitizeEmbeds,
  sanitizeGiveaway,
} from "./bot-fields";

const SECOND = 1000;
const HOUR = 3600 * SECOND;
const link = "https://a.example/";

test("a box keeps what can be shown and opened", () => {
  const full = {
    title: " News ",
    description: "x".repeat(5000),
    url: link,
    color: 255,
    author: { name: "Bot" },
    image: { url: link },
    thumbnail: { url: "http://a.example/" },
    footer: { text: 5 },
    fields: [],
  };
  const read = {
    title: "News",
    description: "x".repeat(4096),
    url: link,
    color: 255,
    author: "Bot",
    image: link,
  };
  expect(sanitizeEmbeds([full, { url: link, color: 1 }, null, { title: "T", color: 1.5 }])).toEqual([
    read,
    { title: "T" },
  ]);
  expect(sanitizeEmbeds({ 0: full })).toEqual([]);
  expect(sanitizeEmbeds(Array.from({ length: 12 }, (_, index) => (index === 2 ? {} : full)))).toHaveLength(9);
});

test("a text loses what can't be seen or turns its direction, and is cut between characters", () => {
  expect(cleanEmbedText(" a\u0007\tb\n\u202Ec\u2066 ", 10)).toBe("a\tb\nc");
  expect(cleanEmbedText("🐑".repeat(300), 256)).toBe("🐑".repeat(256));
  expect(cleanEmbedText("\u0000 \u202D", 10)).toBeUndefined();
});

test("buttons open safe pages or tickets, and nothing else", () => {
  const buttons = sanitizeButtons([
    { kind: "link", label: "Read", emoji: "📖", url: link },
    { kind: "link", label: "Run", url: "javascript:alert(1)" },
    { kind: "action", emoji: "🎫", action: "open_ticket", panelId: "../p" },
    { kind: "action", label: "Ban", action: "ban" },
    { kind: "link", url: link },
    { kind: "link", label: "Sixth", url: link },
  ]);
  expect(buttons).toEqual([
    { kind: "link", label: "Read", emoji: "📖", url: link },
    { kind: "action", emoji: "🎫", action: "open_ticket", panelId: null },
  ]);
  expect(buttons.map(buttonDisplayLabel)).toEqual(["📖 Read", "🎫"]);
  expect(buttonDisplayLabel({ kind: "action", action: "close_ticket", panelId: null })).toBe("Close ticket");
});

test.each([
  ["/v1/webhooks/w1/avatar?rev=12", 12],
  ["/v1/webhooks/w2/avatar?rev=12", null],
  ["/v1/webhooks/w1/avatar?rev=0", null],
  ["/v1/webhooks/w1/avatar?rev=12&x=1", null],
  ["https://a.example/v1/webhooks/w1/avatar?rev=12", null],
  [undefined, null],
])("the picture at %s has the revision %s", (url, revision) => {
  expect(parseWebhookAvatarRevision(url, "w1")).toBe(revision);
});

test("a giveaway has at least one winner and at most 50", () => {
  const winnerIds = Array.from({ length: 500 }, (_, index) => `u${index}`);
  const giveaway = { id: "g1", endsAt: 500, winners: 0, winnerIds: [5, "no id", ...winnerIds], ended: "yes" };
  expect(sanitizeGiveaway(giveaway)).toEqual({
    id: "g1",
    endsAt: 500,
    winners: 1,
    ended: false,
    winnerIds: winnerIds.slice(0, 50),
  });
  expect(sanitizeGiveaway({ ...giveaway, winners: 99 })?.winners).toBe(50);
  expect(sanitizeGiveaway({ ...giveaway, endsAt: "soon" })).toBeNull();
});

test.each([
  [0, "any moment"],
  [59 * SECOND, "59s"],
  [61 * SECOND, "1m 1s"],
  [2 * HOUR, "2h 0m"],
  [24 * HOUR + 5 * 60 * SECOND, "1d 0h"],
  [90_061 * SECOND, "1d 1h"],
])("%i ms left read %s", (left, text) => {
  expect(giveawayCountdown(1_000 + left, 1_000)).toBe(text);
});

test("a countdown in hours needs no second hand", () => {
  expect(giveawayTickMs(HOUR, 0)).toBe(SECOND);
  expect(giveawayTickMs(HOUR + 1, 0)).toBe(60 * SECOND);
});

test("colours are those of the screen", () => {
  expect([255, 0x1000000, -1, 1.5, undefined].map(embedColorHex)).toEqual([
    "#0000ff",
    null,
    null,
    null,
    null,
  ]);
});

test("an edit replaces a post's boxes and buttons together, or leaves them alone", () => {
  const post = {
    type: "text",
    embeds: [{ title: "News" }],
    buttons: [{ kind: "link", label: "Read", url: link }],
    textFromEmbeds: true,
    webhook: { id: "w1", name: "Bot" },
  };
  const rich = { title: "Post", ...botRichFields(post) };
  expect(rich).toMatchObject({ textFromEmbeds: true, webhook: { id: "w1", name: "Bot", avatarRev: null } });
  expect(mergeBotEdit(rich, { type: "edit", buttons: [] })).toBe(rich);
  expect(mergeBotEdit(rich, { type: "edit", embeds: [] })).toEqual({ title: "Post", webhook: rich.webhook });
  expect(mergeBotEdit({ embeds: [{ title: "News" }] }, { type: "edit", embeds: [] })).toBeNull();
  expect(mergeBotEdit(null, { type: "edit", embeds: [{ title: "New" }] })).toEqual({
    embeds: [{ title: "New" }],
  });
});
