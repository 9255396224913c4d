/**
 * The stickers that come with the app. Each is drawn from its emoji, caption, tone and motion, so that a message only
 * has to name it.
 */
import * as v from "valibot";
import type { StickerRef } from "../../contract/messages/message-payload";
import { lenient, record, text } from "../../contract/reading/record";
import catalogue from "./sticker-catalogue.json";

const STICKER_TONES = ["indigo", "violet", "rose", "amber", "green", "teal", "sky", "slate"] as const;

const STICKER_MOTIONS = [
  "stamp",
  "rise",
  "bounce",
  "pulse",
  "wiggle",
  "pop",
  "float",
  "sway",
  "shake",
  "spin",
  "confetti",
  "burst",
] as const;

const stickerId = v.pipe(v.string(), v.regex(/^[a-z0-9-]{1,32}$/));

const Sticker = record({
  id: stickerId,
  emoji: v.pipe(text(16), v.minLength(1)),
  caption: v.pipe(text(32), v.minLength(1)),
  tone: lenient(v.picklist(STICKER_TONES), "slate"),
  motion: lenient(v.picklist(STICKER_MOTIONS), "pop"),
  /** What the picker finds it by, beside its caption. */
  keywords: v.optional(v.array(v.string()), []),
});
export type Sticker = v.InferOutput<typeof Sticker>;

const Catalogue = record({
  packs: v.array(record({ id: stickerId, name: v.string(), stickers: v.array(v.unknown()) })),
});

export interface StickerPack {
  id: string;
  name: string;
  stickers: readonly Sticker[];
}

/** A sticker that can't be drawn is missing from its pack; the others stay. */
export function readStickerCatalogue(value: unknown): StickerPack[] {
  const read = v.safeParse(Catalogue, value);
  if (!read.success) return [];
  return read.output.packs.map((pack) => ({ ...pack, stickers: pack.stickers.flatMap(readSticker) }));
}

function readSticker(value: unknown): Sticker[] {
  const sticker = v.safeParse(Sticker, value);
  return sticker.success ? [sticker.output] : [];
}

export const BUILT_IN_STICKER_PACKS: readonly StickerPack[] = readStickerCatalogue(catalogue);

export function validStickerRef({ pack, id }: StickerRef): StickerRef | null {
  return v.is(stickerId, pack) && v.is(stickerId, id) ? { pack, id } : null;
}

/** Null for one that only a newer version of the app has. */
export function findSticker(ref: StickerRef | null | undefined): Sticker | null {
  const pack = BUILT_IN_STICKER_PACKS.find(({ id }) => id === ref?.pack);
  return pack?.stickers.find(({ id }) => id === ref?.id) ?? null;
}

/** What the message says to those who can't show stickers. */
export function stickerFallbackText({ emoji, caption }: Sticker): string {
  return `${emoji} ${caption}`;
}
