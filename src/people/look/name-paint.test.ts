/*
 * Checks the painted names against a luminance and contrast worked out here, apart from the colour
 * helpers that the code itself uses, so that an error in those helpers shows up.
 */
import { expect, test } from "vitest";
import { namePaintStyle, readableColour } from "./name-paint";

function luminance(colour: string): number {
  const light = [1, 3, 5].map((start) => {
    const value = Number.parseInt(colour.slice(start, start + 2), 16) / 255;
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * (light[0] ?? 0) + 0.7152 * (light[1] ?? 0) + 0.0722 * (light[2] ?? 0);
}

/**
 * Sorted first, so the order of the two colours doesn't matter; the result runs from 1 for equal
 * colours to 21 for black and white.
 */
function contrast(one: string, other: string): number {
  const [darker = 0, lighter = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b);
  return (lighter + 0.05) / (darker + 0.05);
}

/**
 * Five values for each of three channels make 125 colours, from black to white.
 */
const STEPS = ["00", "33", "80", "cc", "ff"];
const COLOURS = STEPS.flatMap((red) =>
  STEPS.flatMap((green) => STEPS.map((blue) => `#${red}${green}${blue}`)),
);

test("any colour can be read on a pressed row of a light and of a dark theme", () => {
  for (const colour of COLOURS) {
    // The first colour inside `light-dark()` is for light themes, the second for dark ones. If one
    // is missing, its contrast is NaN and the expectation fails.
    const [onLight = "", onDark = ""] = readableColour(colour).match(/#\w{6}/g) ?? [];
    // The two grounds are about as light as LIGHT_GROUND and DARK_GROUND: a luminance near 0.64
    // here and near 0.053 below.
    expect(contrast(onLight, "#d2d2cf"), `${colour} as ${onLight}`).toBeGreaterThan(4.5);
    expect(contrast(onDark, "#41413e"), `${colour} as ${onDark}`).toBeGreaterThan(4.5);
  }
});

test("a colour that can be read stays as it was chosen", () => {
  // Only the half that could be read already is kept, and it comes back in lower case.
  expect(readableColour("#7E22CE")).toMatch(/^light-dark\(#7e22ce, /);
  expect(readableColour("#F0ABFC")).toMatch(/, #f0abfc\)$/);
});

test("one colour is the tone of the text, several become a gradient with as many stops", () => {
  expect(namePaintStyle(null)).toBeUndefined();
  expect(Object.keys(namePaintStyle(["#ff0000"]) ?? {})).toEqual(["--tone"]);
  const paint = Object.entries(namePaintStyle(["#ff0000", "#00ff00", "#0000ff"]) ?? {});
  expect(paint).toEqual([
    ["--name-paint", expect.stringMatching(/^linear-gradient\(90deg(, light-dark\(.+?\)){3}\)$/)],
  ]);
});
