/*
 * Checks that the catalogue's reader passes the bundled JSON through unchanged, drops or mends
 * faulty entries, and that references resolve to stickers or to null.
 */
import { expect, test } from "vitest";
import {
  BUILT_IN_STICKER_PACKS,
  findSticker,
  readStickerCatalogue,
  stickerFallbackText,
  validStickerRef,
} from "./sticker-catalogue";
import catalogue from "./sticker-catalogue.json";

test("every sticker that comes with the app can be drawn and found", () => {
  expect(BUILT_IN_STICKER_PACKS).toEqual(catalogue.packs);
  for (const pack of BUILT_IN_STICKER_PACKS) {
    // Identity, not mere equality: the lookup hands out the catalogue's own object.
    for (const sticker of pack.stickers) expect(findSticker({ pack: pack.id, id: sticker.id })).toBe(sticker);
  }
});

test("a sticker that can't be drawn costs only itself", () => {
  const sticker = { id: "a", emoji: "👍", caption: "Yes", tone: "gold", motion: "fly" };
  // Only the first survives: 33 characters exceed the caption's limit of 32, ids allow no
  // capitals, and null is no record.
  const stickers = [sticker, { ...sticker, caption: "x".repeat(33) }, { ...sticker, id: "A" }, null];
  // An unknown tone or motion falls back instead of costing the sticker, and missing keywords
  // become an empty list.
  expect(readStickerCatalogue({ packs: [{ id: "p", name: "Pack", stickers }] })).toEqual([
    { id: "p", name: "Pack", stickers: [{ ...sticker, tone: "slate", motion: "pop", keywords: [] }] },
  ]);
  expect(readStickerCatalogue({ packs: {} })).toEqual([]);
});

test("messages name stickers, also some that this version lacks", () => {
  const ref = { pack: "feels", id: "love" };
  expect(validStickerRef(ref)).toEqual(ref);
  expect(validStickerRef({ pack: "Feels", id: "love" })).toBeNull();
  const love = findSticker(ref);
  expect(love && stickerFallbackText(love)).toBe("❤️ Love it");
  // A well-formed reference can still find nothing.
  expect(findSticker({ pack: "feels", id: "new" })).toBeNull();
  expect(findSticker(null)).toBeNull();
});
