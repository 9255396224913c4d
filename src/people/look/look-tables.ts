/** What a person can choose for their look, with the words and colours that go with each choice. */
import type { AvatarEffect, AvatarFrame, NameEffect } from "../../../contract/people/collectible-records";
import type { NameFont } from "../../../contract/people/people-records";

interface FrameLook {
  label: string;
  /** From the start over the middle to the end. */
  colors: readonly [string, string, string];
}

/**
 * The Record type asks for an entry for each AvatarFrame of the contract, so a frame added there
 * doesn't compile until it has a label and its three colours here.
 */
export const BUILT_IN_FRAMES: Readonly<Record<AvatarFrame, FrameLook>> = {
  aurora: { label: "Aurora", colors: ["#67e8f9", "#a78bfa", "#f0abfc"] },
  ember: { label: "Ember", colors: ["#fde68a", "#fb923c", "#ef4444"] },
  frost: { label: "Frost", colors: ["#f0f9ff", "#7dd3fc", "#818cf8"] },
  neon: { label: "Neon", colors: ["#f0abfc", "#c084fc", "#22d3ee"] },
  sakura: { label: "Sakura", colors: ["#fff1f2", "#f9a8d4", "#fb7185"] },
  pixel: { label: "Pixel", colors: ["#d9f99d", "#34d399", "#22d3ee"] },
};

export const EFFECT_LABELS: Readonly<Record<AvatarEffect, string>> = {
  sparkles: "Sparkles",
  glow: "Glow",
  stars: "Stars",
  bubbles: "Bubbles",
};

/**
 * The label need not match the key: `mono` is shown as "Code".
 */
export const NAME_FONT_LABELS: Readonly<Record<NameFont, string>> = {
  pixel: "Pixel",
  arcade: "Arcade",
  script: "Script",
  block: "Block",
  tech: "Tech",
  mono: "Code",
};

export const NAME_EFFECT_LABELS: Readonly<Record<NameEffect, string>> = { glow: "Glow", shimmer: "Shimmer" };

/**
 * One entry of the preset list. The number of colours decides how namePaintStyle draws them: one
 * becomes a plain tone, two or more a gradient in this order.
 */
interface NamePaint {
  id: string;
  label: string;
  colors: readonly string[];
}

/**
 * An id is unique only within this list: "ember" is also a frame and "arcade" also a font, so an
 * id alone doesn't tell which table it belongs to.
 */
export const NAME_PAINT_PRESETS: readonly NamePaint[] = [
  { id: "lagoon", label: "Lagoon", colors: ["#22d3ee", "#3b82f6"] },
  { id: "blaze", label: "Blaze", colors: ["#f97316", "#ef4444"] },
  { id: "orchid", label: "Orchid", colors: ["#c084fc", "#ec4899"] },
  { id: "matcha", label: "Matcha", colors: ["#a3e635", "#22c55e"] },
  { id: "sunrise", label: "Sunrise", colors: ["#fbbf24", "#f472b6"] },
  { id: "glacier", label: "Glacier", colors: ["#a5f3fc", "#818cf8"] },
  { id: "candy", label: "Candy", colors: ["#f9a8d4", "#a78bfa", "#67e8f9"] },
  { id: "toxic", label: "Toxic", colors: ["#bef264", "#10b981", "#0ea5e9"] },
  { id: "royal", label: "Royal", colors: ["#6366f1", "#a855f7"] },
  { id: "ember", label: "Ember", colors: ["#fde047", "#f97316", "#dc2626"] },
  { id: "gold", label: "Gold", colors: ["#fde68a", "#f59e0b"] },
  { id: "arcade", label: "Arcade", colors: ["#f0abfc", "#22d3ee", "#a3e635"] },
];

/** A badge that may stand beside a name. */
export type NameBadge = "bug-hunter" | "artist";

export const NAME_BADGE_LABELS: Readonly<Record<NameBadge, string>> = {
  "bug-hunter": "Bug Hunter",
  artist: "Artist",
};

/**
 * Like the labels, this must hold a text for each NameBadge, which the compiler checks.
 */
export const NAME_BADGE_DESCRIPTIONS: Readonly<Record<NameBadge, string>> = {
  "bug-hunter": "Bug Hunter: found a bug Vantro confirmed",
  artist: "Artist: made a profile decoration Vantro approved",
};

/**
 * Narrows a loose string to a badge that the tables above know. Null, undefined and unknown words
 * give null, so a name with such a value stands without a mark. The comparison is written by hand:
 * a badge added to NameBadge has to be added here too, and the compiler doesn't notice if it is
 * left out.
 */
export function chooseNameBadge(shownBadge: string | null | undefined): NameBadge | null {
  return shownBadge === "bug-hunter" || shownBadge === "artist" ? shownBadge : null;
}
