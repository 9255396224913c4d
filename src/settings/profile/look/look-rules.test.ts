/*
 * Checks small pure rules of the look settings without rendering anything: how a name style is
 * described, which colours a mode keeps, how a file name becomes a decoration's name, how large
 * avatar files may be, and how an item can be obtained. Each takes plain values and returns a text
 * or a list, so the cases are mostly tables of input and expected result.
 */
import { expect, it } from "vitest";
import { DEFAULT_PROFILE_STYLE } from "../../../../contract/people/profile-style";
import { wayToOwn } from "../collectibles/collectible-terms";
import { decorationNameOf } from "./make-decoration-dialog";
import { checkAvatarMedia } from "./media-files";
import { colorsForMode, describeNameStyle } from "./name-style";

it.each([
  [{}, "Default font · no colour"],
  [
    { nameFont: "pixel", nameColors: ["#000000", "#ffffff"], nameEffect: "glow" },
    "Pixel font · gradient · Glow",
  ],
  [{ nameFont: "mono", nameColors: ["#000000"] }, "Code font · one colour"],
] as const)("describes the name style %j", (style, text) => {
  const { nameFont, nameColors, nameEffect } = { ...DEFAULT_PROFILE_STYLE, ...style };
  // The table is read-only through `as const`, so the colours are copied into a fresh array; null
  // passes through unchanged.
  expect(describeNameStyle({ nameFont, nameColors: nameColors && [...nameColors], nameEffect })).toBe(text);
});

it("keeps the colours that a mode has room for", () => {
  const three = ["#111111", "#222222", "#333333"];
  expect(colorsForMode(three, "gradient")).toEqual(three);
  expect(colorsForMode(three, "solid")).toEqual(["#111111"]);
  // One colour is too few for a gradient, so the default pair takes over instead of the given
  // colour being filled up.
  expect(colorsForMode(["#111111"], "gradient")).toEqual(["#22d3ee", "#a855f7"]);
  expect(colorsForMode(null, "solid")).toEqual(["#a855f7"]);
});

// Only the last extension is cut off, and runs of dashes or underscores become a single space.
// Forty seedlings shrink to sixteen whole ones; a seedling takes two UTF-16 units, so a careless
// cut could split one.
it.each([
  ["my-ring__of--leaves.final.png", "my ring of leaves.final"],
  [`${"🌱".repeat(40)}.gif`, "🌱".repeat(16)],
])("names a decoration after its file %j", (file, name) => expect(decorationNameOf(file)).toBe(name));

it.each([
  ["image/gif", 5, "Animated avatars can be up to 4 MB."],
  ["video/mp4", 5, null],
  ["video/mp4", 13, "Video clips can be up to 12 MB."],
])("minds the size of an avatar: %s of %i MB", (type, megabytes, problem) => {
  // Megabytes count as 1024 × 1024 bytes. Five of them are too many for a GIF but fine for a
  // video, and null means no objection.
  expect(checkAvatarMedia({ type, size: megabytes * 1024 * 1024 })).toBe(problem);
});

// A free item has no line at all, and a premium one doesn't mention its price of 299.
it.each([
  ["free", "EMBERS", 0, undefined],
  ["event", "EMBERS", 0, "Event reward"],
  ["purchase", "EMBERS", 40, "40 Embers"],
  ["premium", "USD", 299, "Not available yet"],
] as const)("says how to own what is %s for %s", (acquisitionType, currency, price, line) => {
  expect(wayToOwn({ acquisitionType, currency, price })?.line).toBe(line);
});
