import { expect, it } from "vitest";
import { ACCENT_PALETTE, accentColorSet, computeAccentStyle, contrastRatio, mixColors } from "./accent";

it("keeps words readable on every accent, and every accent readable as words", () => {
  for (const color of [...ACCENT_PALETTE.map((entry) => entry.color), "#ffffff", "#000000", "#777777"]) {
    const { fill, on, textLight, textDark } = accentColorSet(color);
    expect.soft(contrastRatio(on, fill), color).toBeGreaterThanOrEqual(4.5);
    expect.soft(contrastRatio(textLight, "#ffffff"), color).toBeGreaterThanOrEqual(4.5);
    expect.soft(contrastRatio(textDark, "#10172b"), color).toBeGreaterThanOrEqual(4.5);
  }
});

it("leaves a colour as it is where it stands out enough", () => {
  expect(accentColorSet("#3B82F6")).toMatchObject({ fill: "#3b82f6", on: "#0b1020" });
  expect(accentColorSet("#ffffff")).toMatchObject({ fill: "#ffffff", on: "#0b1020" });
  expect(mixColors("#000000", "#ffffff", 0.5)).toBe("#808080");
});

it.each([null, "auto", "#fff"])("has no style for %s", (value) => {
  expect(computeAccentStyle(value)).toEqual({});
});
