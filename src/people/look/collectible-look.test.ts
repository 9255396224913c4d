/*
 * Checks that a grid background contains the recipe's first colour, with its alpha digits, where a
 * line begins at 19px.
 */
import { expect, test } from "vitest";
import { collectibleBackground } from "./collectible-look";

test("a collectible draws a grid in its first colour", () => {
  const recipe = { colors: ["#fbbf24", "#ea580c"], pattern: "grid" as const };
  const honey = { id: "honey-name", name: "Honey", category: "name-effect" as const, version: 1, recipe };
  expect(collectibleBackground(honey)).toContain("#fbbf2433 19px");
});
