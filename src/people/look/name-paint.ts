/**
 * The colours in which people paint their names. Everybody may choose any colour, and everybody can read it: a colour
 * that would drown in the theme is darkened or lightened just as far as needed, and keeps its hue.
 */
import type { CSSProperties } from "react";

/** The darkest ground of light themes that a name stands on, and the lightest of dark ones (a pressed row). */
const LIGHT_GROUND = 0.64;
const DARK_GROUND = 0.055;
/** A little more than needed, because the result is rounded. */
const CONTRAST = 4.55;

const MOST_LIGHT = (LIGHT_GROUND + 0.05) / CONTRAST - 0.05;
const LEAST_LIGHT = (DARK_GROUND + 0.05) * CONTRAST - 0.05;

const readable = new Map<string, string>();

/** One colour for light themes and one for dark ones. */
export function readableColour(colour: string): string {
  const known = readable.get(colour);
  if (known) return known;
  const channels = /^#([0-9a-f]{2})([0-9a-f]{2})([0-9a-f]{2})$/i.exec(colour)?.slice(1);
  if (!channels) return colour;
  const light = channels.map((channel) => toLinear(Number.parseInt(channel, 16) / 255));
  const luminance = luminanceOf(light);
  const darker = Math.min(1, MOST_LIGHT / luminance);
  const whiter = Math.max(0, (LEAST_LIGHT - luminance) / (1 - luminance));
  const onLight = toHex(light.map((value) => value * darker));
  const onDark = toHex(light.map((value) => value + whiter * (1 - value)));
  const both = `light-dark(${onLight}, ${onDark})`;
  readable.set(colour, both);
  return both;
}

function toLinear(value: number): number {
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
}

function fromLinear(value: number): number {
  return value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055;
}

function luminanceOf([red = 0, green = 0, blue = 0]: readonly number[]): number {
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function toHex(light: readonly number[]): string {
  const channels = light.map((value) => Math.round(fromLinear(value) * 255));
  return `#${channels.map((channel) => channel.toString(16).padStart(2, "0")).join("")}`;
}

/** One colour becomes the tone of the text, of which lists take only a part; several run through it from start to end. */
export function namePaintStyle(colors: readonly string[] | null | undefined): CSSProperties | undefined {
  const [first, ...more] = (colors ?? []).map(readableColour);
  if (first === undefined) return undefined;
  const gradient = `linear-gradient(90deg, ${[first, ...more].join(", ")})`;
  const paint: Record<`--${string}`, string> =
    more.length === 0 ? { "--tone": first } : { "--name-paint": gradient };
  return paint;
}
