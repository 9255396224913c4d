import { describe, expect, it } from "vitest";
import type { Collectible } from "./collectible-records";
import type { ProfileStyle } from "./people-records";
import { DEFAULT_PROFILE_STYLE, equipCollectible, mergeStylePatch } from "./profile-style";

describe("worn collectibles", () => {
  const honey: Collectible = {
    id: "honey-name",
    name: "Honey",
    category: "name-effect",
    version: 1,
    recipe: { colors: ["#fbbf24", "#ea580c"], pattern: "grid" },
  };
  const worn = equipCollectible({ ...DEFAULT_PROFILE_STYLE, nameEffect: "glow" }, honey, "name-effect");

  it("set the fields of their kind, and empty them when they come off", () => {
    expect(worn).toMatchObject({
      nameColors: ["#fbbf24", "#ea580c"],
      nameEffect: null,
      collectibles: [honey],
    });
    expect(equipCollectible(worn, null, "name-effect")).toEqual({
      ...DEFAULT_PROFILE_STYLE,
      collectibles: [],
    });
  });

  it.each<[Partial<ProfileStyle>, number]>([
    [{ nameFont: "pixel" }, 1],
    [{ nameEffect: null }, 0],
    [{ decoration: null }, 1],
  ])("stay with %j: %s", (patch, left) => {
    expect(mergeStylePatch(worn, patch).collectibles).toHaveLength(left);
  });
});
