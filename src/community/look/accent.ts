/** A community's colour, made so that words stay readable on it, and it as a colour of words. */
import type { CSSProperties } from "react";
import { hexToRgb, isHexColor, luminanceOf, rgbToHex, toLight } from "../../application/ui/colors";
import "./accent.css";

export const ACCENT_PALETTE: readonly { name: string; color: string }[] = [
  { name: "Cyan", color: "#22d3ee" },
  { name: "Blue", color: "#3b82f6" },
  { name: "Indigo", color: "#6366f1" },
  { name: "Violet", color: "#8b5cf6" },
  { name: "Pink", color: "#ec4899" },
  { name: "Rose", color: "#f43f5e" },
  { name: "Orange", color: "#f97316" },
  { name: "Yellow", color: "#facc15" },
  { name: "Green", color: "#22c55e" },
  { name: "Teal", color: "#14b8a6" },
];

const WHITE = "#ffffff";
const BLACK = "#000000";
const DARK_SURFACE = "#10172b";
const DARK_TEXT = "#0b1020";
const LEAST_CONTRAST = 4.5;
const MIX_STEPS = 20;

export function contrastRatio(one: string, other: string): number {
  const luminances = [one, other].map((color) => luminanceOf(hexToRgb(color).map(toLight)));
  const [darker = 0, lighter = 0] = luminances.sort((a, b) => a - b);
  return (lighter + 0.05) / (darker + 0.05);
}

export function mixColors(from: string, to: string, share: number): string {
  const target = hexToRgb(to);
  return rgbToHex(hexToRgb(from).map((channel, at) => channel + ((target[at] ?? 0) - channel) * share));
}

/** The colour itself where it stands out enough, else the nearest step towards the other that does. */
function ensureContrast(color: string, against: string, towards: string, least = LEAST_CONTRAST): string {
  for (let step = 0; step < MIX_STEPS; step++) {
    const mixed = mixColors(color, towards, step / MIX_STEPS);
    if (contrastRatio(mixed, against) >= least) return mixed;
  }
  return towards;
}

function pickOnColor(color: string): string {
  return contrastRatio(color, WHITE) >= contrastRatio(color, DARK_TEXT) ? WHITE : DARK_TEXT;
}

interface AccentColors {
  /** The accent as a surface. */
  fill: string;
  /** Words on it. */
  on: string;
  /** The accent as a colour of words, on light and on dark surfaces. */
  textLight: string;
  textDark: string;
}

export function accentColorSet(accent: string): AccentColors {
  const color = accent.toLowerCase();
  const on = pickOnColor(color);
  const fill = ensureContrast(color, on, on === WHITE ? BLACK : WHITE);
  return {
    fill,
    on,
    textLight: ensureContrast(fill, WHITE, BLACK),
    textDark: ensureContrast(fill, DARK_SURFACE, WHITE),
  };
}

function faded(color: string, alpha: number): string {
  return `rgba(${hexToRgb(color).join(", ")}, ${alpha})`;
}

/** For an element of the class `c-accent`; empty without a colour. */
export function computeAccentStyle(accent: unknown): Record<`--${string}`, string> {
  if (!isHexColor(accent)) return {};
  const { fill, on, textLight, textDark } = accentColorSet(accent);
  return {
    "--c-accent": fill,
    "--c-on-accent": on,
    "--c-accent-text-l": textLight,
    "--c-accent-text-d": textDark,
    "--c-accent-soft": faded(fill, 0.18),
  };
}

/** A breath of the colour over whatever lies below. */
export function accentTintStyle(color: unknown): CSSProperties {
  if (!isHexColor(color)) return {};
  const tint = faded(color.toLowerCase(), 0.12);
  return { backgroundImage: `linear-gradient(${tint}, ${tint})` };
}

/** The picture of a banner, else the colour's; nothing without either. */
export function bannerImage(url: string | null, accent: string | null): string | undefined {
  if (url) return `url("${url}")`;
  return accent ? makeAccentBannerGradient(accent) : undefined;
}

export function makeAccentBannerGradient(accent: string): string {
  return `linear-gradient(120deg, ${accent}, ${mixColors(accent, "#8b5cf6", 0.55)})`;
}
