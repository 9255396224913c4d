/*
 * Pins down how a draft is tidied, checked, previewed, copied and read back from JSON. The
 * functions are called directly, with no rendering, on small drafts built from blank pieces, so
 * that a case names just the fields it is about. Keys come from a running counter and differ from
 * box to box, which is why drafts are compared through their payloads or by partial matches.
 */
import { expect, test } from "vitest";
import { validatePostDraft } from "./post-checks";
import {
  buildPostPayload,
  defaultPostDraft,
  newPostBox,
  newPostButton,
  type PostBoxDraft,
  type PostButtonDraft,
  type PostDraft,
  parseBoxColor,
  postDraftToJson,
  previewPostContent,
} from "./post-draft";
import { importedColorText, importPostJson } from "./post-import";

const EMPTY: PostDraft = { content: "", boxes: [], buttons: [], threadName: "" };
/**
 * The colour is blank unless given, so a bare box({}) counts as not filled in.
 */
const box = (given: Partial<PostBoxDraft>) => ({ ...newPostBox(), ...given });
const button = (given: Partial<PostButtonDraft>) => ({ ...newPostButton(), ...given });

test("what is posted is tidied up, in the order of its names, without what is blank", () => {
  // The second box and second button are wholly blank and disappear. The third button has a label,
  // so it stays, with an empty url because postedButton writes that member in any case.
  const draft: PostDraft = {
    content: "  Hi ",
    boxes: [
      box({ footer: " f ", color: "5865F2", title: " T ", author: "a", image: "https://i", url: " " }),
      box({}),
    ],
    buttons: [button({ emoji: " 📜 ", url: " https://b " }), button({}), button({ label: "No address" })],
    threadName: " ",
  };
  // Compared as text because toEqual ignores the order of members. The box above names its footer
  // first, yet the title has to come out first.
  const text = JSON.stringify(buildPostPayload(draft));
  expect(text).toBe(
    JSON.stringify({
      content: "Hi",
      embeds: [
        {
          title: "T",
          color: 5793266,
          author: { name: "a" },
          image: { url: "https://i" },
          footer: { text: "f" },
        },
      ],
      buttons: [
        { emoji: "📜", url: "https://b" },
        { label: "No address", url: "" },
      ],
    }),
  );
});

test("a copied post comes back as it was", () => {
  const draft = { ...defaultPostDraft("Club"), content: "Hi", threadName: "News" };
  const imported = importPostJson(postDraftToJson(draft));
  // Compares payloads, since the imported boxes have new keys. Should the import fail, the left
  // side is false and the test fails with it.
  expect("draft" in imported && buildPostPayload(imported.draft)).toEqual(buildPostPayload(draft));
});

// The first text is one unit over the limit. It isn't JSON either, so its message also shows that
// the length is checked before parsing.
test.each([
  ["x".repeat(100_001), "That JSON is too long."],
  ["{", "That isn't valid JSON."],
  ["[]", 'The JSON should be an object, like { "content": "Hi" }.'],
  ["null", 'The JSON should be an object, like { "content": "Hi" }.'],
])("%.6s can't be imported", (json, problem) => {
  expect(importPostJson(json)).toEqual({ problem });
});

test("an import takes what it can read, and no more than a post holds", () => {
  // In this form the emoji is an object with a name; in the plain buttons list below it is text.
  const link = { style: 5, label: "Link", url: "https://l", emoji: { name: "🌱" } };
  // There are 1 + 1 + 12 = 14 embeds, cut to 10, and "odd" becomes a blank box instead of being
  // dropped. The buttons are 1 + 5 = 6, cut to 5, as the one with style 1 and the null row give
  // none. The content is a number, so it is read as blank.
  const imported = importPostJson(
    JSON.stringify({
      content: 5,
      embeds: [{ color: 16711680 }, "odd", ...Array.from({ length: 12 }, () => ({ title: "x" }))],
      buttons: [{ label: "Own", emoji: "📜", url: "https://o" }],
      components: [{ components: [{ style: 1, label: "Not a link" }, link, link, link, link, link] }, null],
    }),
  );
  // Narrows the type for the lines below, and shows the problem's own words if there is one.
  if ("problem" in imported) throw new Error(imported.problem);
  const { content, boxes, buttons } = imported.draft;
  expect([content, boxes.length, buttons.length]).toEqual(["", 10, 5]);
  // 16711680 is 0xff0000, so the number comes back as "#ff0000".
  expect(boxes[0]).toMatchObject({ color: "#ff0000", title: "" });
  // The post's own buttons come before those found in rows.
  expect(buttons.slice(0, 2)).toMatchObject([
    { label: "Own", emoji: "📜" },
    { label: "Link", emoji: "🌱" },
  ]);
});

// Each row has the text, its number and what the import shows for it. Case, spaces and a missing
// "#" are evened out, while five digits or a "g" give null and a blank.
test.each([
  ["5865F2", 5793266, "#5865f2"],
  [" #5865f2 ", 5793266, "#5865f2"],
  ["#5865f", null, ""],
  ["#5865fg", null, ""],
])("the colour %s", (text, value, shown) => {
  expect([parseBoxColor(text), importedColorText(text)]).toEqual([value, shown]);
});

// Each row has a name, the fields laid over EMPTY, whether it is a forum, and the sentences
// expected, in full and in order.
test.each<[string, Partial<PostDraft>, boolean, string[]]>([
  ["nothing", {}, false, ["Write some text or fill in a box."]],
  ["only a title in a forum", { threadName: "News" }, true, ["Write some text or fill in a box."]],
  ["a forum post without a title", { content: "Hi" }, true, ["A forum post needs a title."]],
  ["a box with only its colour", { boxes: [box({ color: "#5865f2" })] }, false, []],
  [
    "a button with only an emoji",
    { content: "Hi", buttons: [button({ emoji: "🌱", url: "https://b" })] },
    false,
    [],
  ],
  ["emoji up to the limit", { content: "🙂".repeat(2000) }, false, []],
  [
    "a text over it",
    { content: "x".repeat(2001) },
    false,
    ["The text above the boxes is over 2000 characters."],
  ],
  [
    "bad boxes, numbered as they stand",
    { boxes: [box({ title: "x" }), box({ title: "x", color: "#12345", url: "http://x", thumbnail: "x" })] },
    false,
    [
      "Box 2: the colour should look like #5865f2.",
      "Box 2: the title link needs an https:// address.",
      "Box 2: the small picture needs an https:// address.",
    ],
  ],
  [
    "boxes that are too long together",
    { boxes: [box({ description: "x".repeat(3001) }), box({ description: "x".repeat(3000) })] },
    false,
    ["All the boxes together are over 6000 characters."],
  ],
  [
    "an empty button",
    { content: "Hi", buttons: [button({})] },
    false,
    ["Button 1: give it a label or an emoji.", "Button 1: it needs an https:// address."],
  ],
])("before posting %s", (_, given, isForum, problems) => {
  expect(validatePostDraft({ ...EMPTY, ...given }, isForum)).toEqual(problems);
});

test("the preview leaves out what the message would", () => {
  // buildPostPayload keeps both boxes and both buttons, so it is the sanitizing in
  // previewPostContent that is tested: the box with only a colour goes, the javascript: address
  // goes while its title stays, and the button without an address goes.
  const boxes = [box({ color: "#5865f2" }), box({ title: "Shown", url: "javascript:alert(1)" })];
  const buttons = [button({ label: "No address" }), button({ label: "Shown", url: "https://b" })];
  expect(previewPostContent({ ...EMPTY, boxes, buttons })).toEqual({
    embeds: [{ title: "Shown" }],
    buttons: [{ kind: "link", label: "Shown", url: "https://b" }],
  });
});
