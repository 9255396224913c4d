import { expect, test } from "vitest";
import type { DropPlace } from "../../application/ui/lists/drag-reorder";
import { type RailLayout, railEntries, reorderRail } from "./rail-layout";

const folder = (id: string, ...orgIds: string[]) => ({ id, name: "", color: null, orgIds });
const LAYOUT: RailLayout = { order: ["a", "b", "c", "d"], folders: [folder("f", "b", "c")] };

/** As it is seen: a folder in brackets. */
const picture = (layout: RailLayout) =>
  railEntries(layout)
    .map((entry) => (entry.kind === "org" ? entry.id : `(${entry.folder.orgIds.join("")})`))
    .join(" ");

test.each<[string, string, DropPlace, string | null, string]>([
  ["org d", "org a", "before", null, "d a (bc)"],
  ["org a", "folder f", "after", null, "(bc) a d"],
  ["org a", "folder f", "into", null, "(bca) d"],
  ["org a", "org d", "into", null, "(bc) (da)"],
  ["org a", "org c", "before", "f", "(bac) d"],
  ["org b", "org d", "after", null, "a (c) d b"],
  ["folder f", "org a", "before", null, "(bc) a d"],
  ["folder f", "org a", "into", null, "a (bc) d"],
  ["org a", "org a", "into", null, "a (bc) d"],
])("%s dropped on %s (%s, within %s)", (from, to, place, group, expected) => {
  const item = (text: string) => ({ kind: text.split(" ")[0] ?? "", id: text.split(" ")[1] ?? "" });
  expect(picture(reorderRail(LAYOUT, item(from), item(to), place, group))).toBe(expected);
});

test("a folder goes with its last community", () => {
  const layout = { order: ["a", "b"], folders: [folder("f", "b")] };
  const { order, folders } = reorderRail(
    layout,
    { kind: "org", id: "b" },
    { kind: "org", id: "a" },
    "before",
  );
  expect([order, folders]).toEqual([["b", "a"], []]);
});

test("a community that a stored folder doesn't know, and one that is gone, do no harm", () => {
  expect(picture({ order: ["a", "new"], folders: [folder("f", "gone", "a")] })).toBe("(gonea) new");
});
