/** What a name can be drawn in, and how that is told in one line. */
import { NAME_FONTS, type NameFont, type ProfileStyle } from "../../../../contract/people/people-records";
import { NAME_EFFECT_LABELS, NAME_FONT_LABELS } from "../../../people/look/look-tables";

/**
 * Picked from the profile style, so a whole ProfileStyle can be passed wherever a NameStyle is
 * wanted, as the dialog does when it compares its edits with the saved style.
 */
export type NameStyle = Pick<ProfileStyle, "nameFont" | "nameColors" | "nameEffect">;

/** Null is the app's own font. */
export const NAME_FONT_CHOICES: readonly (NameFont | null)[] = [null, ...NAME_FONTS];

/**
 * Written as lower-case hex, the form that a colour input reports. A swatch is matched by plain
 * string comparison, so upper case here would keep a hand-picked equal colour from pressing it.
 */
export const NAME_COLOR_SWATCHES = [
  ["Rose", "#f43f5e"],
  ["Orange", "#f97316"],
  ["Yellow", "#facc15"],
  ["Green", "#22c55e"],
  ["Teal", "#14b8a6"],
  ["Blue", "#3b82f6"],
  ["Purple", "#a855f7"],
  ["Pink", "#ec4899"],
] as const;

export const MAX_NAME_COLORS = 3;
const SOLID = "#a855f7";
const GRADIENT = ["#22d3ee", "#a855f7"];

type NameColorMode = "none" | "solid" | "gradient";

/**
 * Null and an empty list both mean no colour; two colours or more make a gradient.
 */
export function nameColorMode(colors: readonly string[] | null): NameColorMode {
  if (!colors?.length) return "none";
  return colors.length === 1 ? "solid" : "gradient";
}

/** Keeps as much of the present colours as the mode has room for. */
export function colorsForMode(colors: readonly string[] | null, mode: NameColorMode): string[] | null {
  // Three colours cut down to solid keep the first. The other way round, a single colour is too
  // few for a gradient, so ["#f43f5e"] gives way to the default pair.
  if (mode === "none") return null;
  if (mode === "solid") return [colors?.[0] ?? SOLID];
  return colors && colors.length > 1 ? [...colors] : GRADIENT;
}

export function describeNameStyle({ nameFont, nameColors, nameEffect }: NameStyle): string {
  const font = nameFont ? `${NAME_FONT_LABELS[nameFont]} font` : "Default font";
  const colour = { none: "no colour", solid: "one colour", gradient: "gradient" }[nameColorMode(nameColors)];
  // Filtering drops a null effect together with its separator, giving "Default font · gradient".
  return [font, colour, nameEffect && NAME_EFFECT_LABELS[nameEffect]].filter(Boolean).join(" · ");
}

/**
 * Colours are compared in order, so a reversed gradient counts as different, while null and an
 * empty list count as the same.
 */
export function sameNameStyle(one: NameStyle, other: NameStyle): boolean {
  return (
    one.nameFont === other.nameFont &&
    one.nameEffect === other.nameEffect &&
    (one.nameColors ?? []).join() === (other.nameColors ?? []).join()
  );
}
