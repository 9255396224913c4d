/**
 * The rules that keep a look in one piece: a worn collectible sets the fields of its kind, and setting such a field by
 * hand takes the collectible off.
 */
import * as v from "valibot";
import type { Collectible, CollectibleCategory } from "./collectible-records";
import { ProfileStyle } from "./people-records";

export const DEFAULT_PROFILE_STYLE: ProfileStyle = {
  decoration: null,
  effect: null,
  accent: null,
  nameFont: null,
  nameColors: null,
  nameEffect: null,
  tagOrgId: null,
  themeColors: null,
  shownBadge: null,
};

type Recipe = Partial<Collectible["recipe"]>;

/** The fields that each kind of collectible drives, with their values; the other kinds are only worn. */
const DRIVEN: Partial<Record<CollectibleCategory, (recipe: Recipe) => Partial<ProfileStyle>>> = {
  "avatar-frame": ({ frame }) => ({ decoration: frame ?? null }),
  "profile-theme": ({ colors }) => ({ themeColors: colors ?? null, accent: colors?.[0] ?? null }),
  "name-effect": ({ colors, nameEffect }) => ({
    nameColors: colors ?? null,
    nameEffect: nameEffect ?? null,
  }),
  particles: ({ effect }) => ({ effect: effect ?? null }),
};

/** Wears a collectible, or with none takes off what is worn of its kind. */
export function equipCollectible(
  style: ProfileStyle,
  collectible: Collectible | null,
  category: CollectibleCategory,
): ProfileStyle {
  const others = (style.collectibles ?? []).filter((worn) => worn.category !== category);
  return {
    ...style,
    ...DRIVEN[category]?.(collectible?.recipe ?? {}),
    collectibles: collectible ? [...others, collectible] : others,
  };
}

/** Sets fields by hand. */
export function mergeStylePatch(style: ProfileStyle, patch: Partial<ProfileStyle>): ProfileStyle {
  const isDisplaced = ({ category }: Collectible) =>
    Object.keys(DRIVEN[category]?.({}) ?? {}).some((field) => field in patch);
  const collectibles = style.collectibles?.filter((worn) => !isDisplaced(worn));
  const merged = v.safeParse(ProfileStyle, { ...style, ...patch, collectibles });
  return merged.success ? merged.output : style;
}
