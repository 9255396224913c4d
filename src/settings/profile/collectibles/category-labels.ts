/*
 * Gives each collectible category its display name; the `Record` type makes the compiler reject a
 * category without one.
 */
import type { CollectibleCategory } from "../../../../contract/people/collectible-records";

export const COLLECTIBLE_CATEGORY_LABELS: Record<CollectibleCategory, string> = {
  "avatar-frame": "Avatar frames",
  "avatar-effect": "Avatar effects",
  background: "Backgrounds",
  banner: "Banners",
  "profile-theme": "Card themes",
  "name-effect": "Name effects",
  badge: "Collectible badges",
  particles: "Ambient effects",
};
