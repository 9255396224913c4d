/**
 * The colours in which people paint their names. Everybody may choose any colour, and everybody can read it: a colour
 * that would drown in the theme is darkened or lightened just as far as needed, and keeps its hue.
 */
import type { CSSProperties } from "react";
import { fromLight, hexToRgb, isHexColor, luminanceOf, rgbToHex, toLight } from "../../application/ui/colors";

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
  if (!isHexColor(colour)) return colour;
  const light = hexToRgb(colour).map(toLight);
  const luminance = luminanceOf(light);
  const darker = Math.min(1, MOST_LIGHT / luminance);
  const whiter = Math.max(0, (LEAST_LIGHT - luminance) / (1 - luminance));
  const onLight = rgbToHex(light.map((value) => fromLight(value * darker)));
  const onDark = rgbToHex(light.map((value) => fromLight(value + whiter * (1 - value))));
  const both = `light-dark(${onLight}, ${onDark})`;
  readable.set(colour, both);
  return both;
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
