/** Colours as "#rrggbb", and how bright they are to the eye. */
import { toHex } from "../../../contract/crypto/bytes";

type Rgb = readonly [red: number, green: number, blue: number];

export function isHexColor(value: unknown): value is string {
  return typeof value === "string" && /^#[0-9a-f]{6}$/i.test(value);
}

export function hexToRgb(color: string): Rgb {
  const value = Number.parseInt(color.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}

export function rgbToHex(channels: readonly number[]): string {
  return `#${toHex(Uint8Array.from(channels, Math.round))}`;
}

/** A channel as an amount of light: half the number is far less than half as bright. */
export function toLight(channel: number): number {
  const share = channel / 255;
  return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
}

export function fromLight(light: number): number {
  return 255 * (light <= 0.0031308 ? light * 12.92 : 1.055 * light ** (1 / 2.4) - 0.055);
}

/** Of the light of the three channels: the eye sees green best. */
export function luminanceOf([red = 0, green = 0, blue = 0]: readonly number[]): number {
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}
