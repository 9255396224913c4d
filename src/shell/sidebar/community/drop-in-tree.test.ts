import { expect, test } from "vitest";
import type { ChannelGroup } from "../../../community/channels/channel-tree";
import { layoutAfterDrop } from "./drop-in-tree";

const group = (categoryId: string | null, ...ids: string[]) =>
  ({ categoryId, channels: ids.map((id) => ({ id })) }) as unknown as ChannelGroup;
const TREE = [group(null, "rules"), group("a", "one", "two"), group("b", "three"), group("c")];
const channel = (id: string) => ({ id, kind: "channel", group: null });
const category = (id: string) => ({ id, kind: "category", group: null });

test("categories change places with each other only", () => {
  expect(layoutAfterDrop(TREE, category("a"), category("c"), "after")).toEqual({
    categories: ["b", "c", "a"],
  });
  expect(layoutAfterDrop(TREE, category("a"), channel("three"), "before")).toBeNull();
  expect(layoutAfterDrop(TREE, category("a"), category("b"), "into")).toBeNull();
});

test("a channel goes to the end of a category, or beside another channel", () => {
  expect(layoutAfterDrop(TREE, channel("one"), category("b"), "into")).toEqual({
    channels: [
      { id: "three", categoryId: "b", position: 0 },
      { id: "one", categoryId: "b", position: 1 },
    ],
  });
  expect(layoutAfterDrop(TREE, channel("three"), channel("two"), "before")).toEqual({
    channels: [
      { id: "one", categoryId: "a", position: 0 },
      { id: "three", categoryId: "a", position: 1 },
      { id: "two", categoryId: "a", position: 2 },
    ],
  });
  expect(layoutAfterDrop(TREE, channel("one"), channel("gone"), "after")).toBeNull();
});

test("beside the head of a category, a channel ends the list above it or begins the one below", () => {
  const placesOf = (place: "before" | "after", target: string, tree = TREE) =>
    layoutAfterDrop(tree, channel("two"), category(target), place)?.channels?.map(
      ({ id, categoryId }) => `${categoryId} ${id}`,
    );
  expect(placesOf("after", "b")).toEqual(["b two", "b three"]);
  expect(placesOf("before", "c")).toEqual(["b three", "b two"]);
  expect(placesOf("before", "a")).toEqual(["null rules", "null two"]);
  expect(placesOf("before", "a", TREE.slice(1))).toEqual(["null two"]);
});
