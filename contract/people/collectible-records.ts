/** Collectibles that people wear on their profile, what they are made of, and who has which. */
import * as v from "valibot";
import { colour, integer, record, text } from "../reading/record";

export const COLLECTIBLE_CATEGORIES = [
  "avatar-frame",
  "avatar-effect",
  "background",
  "banner",
  "profile-theme",
  "name-effect",
  "badge",
  "particles",
] as const;
export type CollectibleCategory = (typeof COLLECTIBLE_CATEGORIES)[number];

export const AVATAR_FRAMES = ["aurora", "ember", "frost", "neon", "sakura", "pixel"] as const;
export type AvatarFrame = (typeof AVATAR_FRAMES)[number];

export function isAvatarFrame(value: unknown): value is AvatarFrame {
  return AVATAR_FRAMES.some((frame) => frame === value);
}

export const AVATAR_EFFECTS = ["sparkles", "glow", "stars", "bubbles"] as const;
export type AvatarEffect = (typeof AVATAR_EFFECTS)[number];

export const NAME_EFFECTS = ["glow", "shimmer"] as const;
export type NameEffect = (typeof NAME_EFFECTS)[number];

export const Collectible = record({
  id: v.pipe(v.string(), v.regex(/^[a-z][a-z0-9-]{2,63}$/)),
  name: text(80),
  category: v.picklist(COLLECTIBLE_CATEGORIES),
  version: v.pipe(integer, v.minValue(1)),
  recipe: record({
    colors: v.pipe(v.array(colour), v.length(2)),
    pattern: v.picklist(["solid", "lyrax", "grid", "prism"]),
    frame: v.optional(v.picklist(AVATAR_FRAMES)),
    effect: v.optional(v.picklist(AVATAR_EFFECTS)),
    nameEffect: v.optional(v.picklist(NAME_EFFECTS)),
    assetId: v.optional(v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/))),
  }),
});
export type Collectible = v.InferOutput<typeof Collectible>;

export const CollectibleCatalogItem = record({
  ...Collectible.entries,
  description: v.string(),
  rarity: v.picklist(["common", "rare", "epic", "legendary"]),
  acquisitionType: v.picklist(["free", "premium", "event", "purchase"]),
  /** In cents for "USD", in whole Embers for "EMBERS". */
  price: v.pipe(integer, v.minValue(0)),
  currency: v.picklist(["USD", "EMBERS"]),
  isActive: v.boolean(),
  isFeatured: v.boolean(),
  availableFrom: v.nullable(v.number()),
  availableUntil: v.nullable(v.number()),
  supportedPlatforms: v.array(v.string()),
});
export type CollectibleCatalogItem = v.InferOutput<typeof CollectibleCatalogItem>;

export const CollectibleCatalogPage = record({
  items: v.array(CollectibleCatalogItem),
  /** The cursor of the following page. */
  next: v.nullable(v.string()),
});
export type CollectibleCatalogPage = v.InferOutput<typeof CollectibleCatalogPage>;

export const CollectibleInventory = record({
  inventory: v.array(
    record({
      decoration_id: v.string(),
      acquired_at: v.number(),
      acquisition_source: v.string(),
      /** Any value but 0 marks a favourite. */
      is_favorite: v.number(),
    }),
  ),
});
export type CollectibleInventory = v.InferOutput<typeof CollectibleInventory>;
