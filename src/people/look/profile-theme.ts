/** The two colours in which people dip their card. */
import type { ProfileStyle } from "../../../contract/people/people-records";

/**
 * Theme colours win over the accent, which becomes a list of one. Null means neither is set, and
 * the caller picks its own colour.
 */
export function themeColorsOf(style: ProfileStyle | null | undefined): readonly string[] | null {
  return style?.themeColors ?? (style?.accent ? [style.accent] : null);
}

export function themeBackground(colors: readonly string[]): string {
  return colors.length > 1 ? `linear-gradient(135deg, ${colors.join(", ")})` : (colors[0] ?? "");
}

export function themeCssVariables(colors: readonly string[] | null): Record<`--${string}`, string> {
  // A single colour fills both variables; of three, the middle one is left out.
  const [first = "", last = first] = [colors?.[0], colors?.at(-1)];
  return first ? { "--theme-a": first, "--theme-b": last } : {};
}
