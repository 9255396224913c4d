/** The collectibles that people can wear. All are free, and all are drawn from their recipe or by the project. */
import { createHash } from "node:crypto";
import type { Collectible, CollectibleCatalogItem } from "../../../contract/people/collectible-records";
import { FRAME_ART } from "./artwork";

type Recipe = Collectible["recipe"];
/**
 * The entries of ITEMS are tuples, told apart by position alone: name and description are both
 * strings, so swapping them would still compile.
 */
type CollectionItem = readonly [id: string, name: string, description: string, recipe: Recipe];

/** The address of a drawing is made of what it shows, so that a changed one is a new picture. */
export const ASSETS: ReadonlyMap<string, (isMoving: boolean) => string> = new Map(
  Object.values(FRAME_ART).map((draw) => [createHash("sha256").update(draw(true)).digest("hex"), draw]),
);

/**
 * Looks a drawing up by the function itself, not by its text, and gives the key under which ASSETS
 * holds it: a SHA-256 hash in hex, 64 digits long. A name that FRAME_ART doesn't have matches no
 * entry and gives undefined instead of throwing, so a misspelt name shows up only as a recipe
 * without an asset.
 */
function assetOf(name: string): string | undefined {
  return [...ASSETS].find(([, draw]) => draw === FRAME_ART[name])?.[0];
}

/**
 * Order counts here: the first item of a category becomes its rare and featured one in COLLECTION,
 * so putting a new item at the top also makes the old first one common. The recipes are worked out
 * while the module loads, and framed reads ASSETS, which therefore has to stand above this table.
 */
const ITEMS: Readonly<Record<Collectible["category"], readonly CollectionItem[]>> = {
  "avatar-frame": [
    [
      "moon-orbit",
      "Moon Orbit",
      "A small moon that goes its way around you.",
      framed("moon-orbit", "#8b93ff", "#f4ecd8"),
    ],
    [
      "fireflies",
      "Fireflies",
      "A summer evening, held in a ring.",
      framed("fireflies", "#3d6b4f", "#e8ff8a"),
    ],
    [
      "first-frost",
      "First Frost",
      "Three snowflakes that never melt.",
      { ...plain("#f0f9ff", "#818cf8"), frame: "frost" },
    ],
  ],
  "avatar-effect": [
    [
      "ember-halo",
      "Ember Halo",
      "The warm edge of a fire that has burned down.",
      plain("#fb923c", "#ef4444"),
    ],
    ["tide-halo", "Tide Halo", "Sea light, on both sides of midnight.", plain("#22d3ee", "#6366f1")],
  ],
  background: [
    [
      "deep-grid",
      "Deep Grid",
      "Graph paper for night owls.",
      { ...plain("#38bdf8", "#1e293b"), pattern: "grid" },
    ],
    [
      "last-light",
      "Last Light",
      "What the sky does after everybody has gone in.",
      { ...plain("#f97316", "#312e81"), pattern: "lyrax" },
    ],
  ],
  banner: [
    [
      "prism-banner",
      "Prism",
      "One ray of light, taken apart.",
      { ...plain("#a78bfa", "#22d3ee"), pattern: "prism" },
    ],
    ["meadow-banner", "Meadow", "Green, and then more green.", plain("#a3e635", "#15803d")],
  ],
  "profile-theme": [
    ["plum-theme", "Plum", "Ripe, with a little bloom on it.", plain("#7c3aed", "#db2777")],
    ["harbour-theme", "Harbour", "Rope, water and morning fog.", plain("#0f766e", "#38bdf8")],
  ],
  "name-effect": [
    [
      "honey-name",
      "Honey",
      "Slow, golden and a bit too sweet.",
      { ...plain("#fbbf24", "#ea580c"), nameEffect: "shimmer" },
    ],
    [
      "glacier-name",
      "Glacier",
      "Cold light from a long way down.",
      { ...plain("#67e8f9", "#818cf8"), nameEffect: "glow" },
    ],
  ],
  badge: [
    ["early-bird", "Early Bird", "For people who were up before the others.", plain("#f59e0b", "#fde68a")],
    ["night-owl", "Night Owl", "For people who haven't gone to bed yet.", plain("#818cf8", "#312e81")],
  ],
  particles: [
    [
      "stardust",
      "Stardust",
      "Somebody left the window open.",
      { ...plain("#f8fafc", "#818cf8"), effect: "stars" },
    ],
    [
      "soda",
      "Soda",
      "Small bubbles, on their way up.",
      { ...plain("#67e8f9", "#0ea5e9"), effect: "bubbles" },
    ],
  ],
};

/**
 * The base of each recipe. Callers spread it first and put their own fields after it, because the
 * later key wins: "deep-grid" ends with the pattern "grid", while with the spread last it would
 * fall back to "solid".
 */
function plain(first: string, second: string): Recipe {
  return { colors: [first, second], pattern: "solid" };
}

/**
 * For frames that have a drawing in FRAME_ART; the name must be its key there. "first-frost" goes
 * without this and names a frame in its recipe instead, so it carries no assetId.
 */
function framed(name: string, first: string, second: string): Recipe {
  return { ...plain(first, second), assetId: assetOf(name) };
}

/**
 * Built once at load, category by category in the order of ITEMS. In "avatar-frame", Moon Orbit
 * has index 0 and becomes rare and featured, while Fireflies at 1 and First Frost at 2 are common.
 * Object.entries widens the keys to plain strings, which is why the category is cast back.
 */
export const COLLECTION: readonly CollectibleCatalogItem[] = Object.entries(ITEMS).flatMap(
  ([category, items]) =>
    items.map(([id, name, description, recipe], index) => ({
      id,
      name,
      description,
      recipe,
      category: category as Collectible["category"],
      version: 1,
      rarity: index === 0 ? "rare" : "common",
      acquisitionType: "free",
      price: 0,
      currency: "EMBERS",
      isActive: true,
      isFeatured: index === 0,
      availableFrom: null,
      availableUntil: null,
      supportedPlatforms: ["web", "windows", "macos"],
    })),
);
