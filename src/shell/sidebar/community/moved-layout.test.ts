import { expect, test } from "vitest";
import { buildChannelTree, makeChannelRow } from "../../../community/channels/channel-tree";
import { makeConversation } from "../../../testing/records";
import { layoutAfterDrop } from "./drop-in-tree";
import { withMovedLayout } from "./moved-layout";

const category = (id: string, position: number) => ({
  ...{ id, name: id, position, channelCount: 1 },
  ...{ canManage: true, canCreateChannels: true },
});
const row = (id: string, categoryId: string, position: number) =>
  makeChannelRow(makeConversation(id, { name: id, categoryId, position }), true, 0, 0, false, false);

test("what was dropped stands there before the service has answered", () => {
  const list = {
    rows: [row("one", "a", 0), row("two", "a", 1), row("three", "b", 0)],
    categories: [category("a", 0), category("b", 1)],
  };
  const after = (source: object, target: object, place: "before" | "after") => {
    const tree = buildChannelTree(list.rows, list.categories, true);
    const item = { id: "", kind: "channel", group: null };
    const layout = layoutAfterDrop(tree, { ...item, ...source }, { ...item, ...target }, place);
    const { rows, categories } = withMovedLayout(list, layout ?? {});
    return buildChannelTree(rows, categories, true).map(
      ({ categoryId, channels }) => `${categoryId}: ${channels.map(({ id }) => id).join(" ")}`,
    );
  };
  expect(after({ id: "one" }, { id: "three" }, "after")).toEqual(["a: two", "b: three one"]);
  expect(after({ id: "b", kind: "category" }, { id: "a", kind: "category" }, "before")).toEqual([
    "b: three",
    "a: one two",
  ]);
});
