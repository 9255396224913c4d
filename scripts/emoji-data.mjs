// @ts-check
/**
 * The emoji with their names and search words, in the short form that the picker loads. The data come from a package that
 * keeps up with Unicode.
 */
import { createRequire } from "node:module";

/** The picker's categories by the groups of the package. What has no group is a part of other emoji. */
const CATEGORIES = new Map([
  [0, "smileys"],
  [1, "people"],
  [3, "nature"],
  [4, "food"],
  [5, "travel"],
  [6, "activities"],
  [7, "objects"],
  [8, "symbols"],
  [9, "flags"],
]);

export function emojiData() {
  const require = createRequire(import.meta.url);
  /** @type {import("emojibase-data/en/data.json").default} */
  const emoji = require("emojibase-data/en/data.json");
  const ordered = emoji.toSorted((one, other) => (one.order ?? 0) - (other.order ?? 0));
  const groups = Array.from(CATEGORIES, ([group, id]) => {
    return { id, items: ordered.filter((item) => item.group === group).map(shortForm) };
  });
  return JSON.stringify({ groups });
}

/** @param {import("emojibase").Emoji} item */
function shortForm({ emoji, label, tags = [], version, skins = [] }) {
  const named = new Set(label.split(/[\s:,]+/));
  const keywords = tags.filter((tag) => !named.has(tag)).join(" ");
  // Two people may differ; the picker offers one tone for all.
  const tones = skins.filter(({ tone }) => typeof tone === "number").map((skin) => usual(skin.emoji));
  return [usual(emoji), label, keywords, version, ...(tones.length > 0 ? [tones] : [])];
}

/**
 * The form that keyboards type. The package marks every emoji as a picture, also the many that never are anything else, and
 * a reaction in that form would stand beside the same one from elsewhere.
 *
 * @param {string} emoji
 */
function usual(emoji) {
  return emoji.replace(/(\p{Emoji_Presentation})\uFE0F/gu, "$1");
}
