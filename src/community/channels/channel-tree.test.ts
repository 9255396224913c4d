import { expect, test } from "vitest";
import { makeConversation } from "../../testing/records";
import {
  buildChannelTree,
  type ChannelFilter,
  type ChannelRow,
  filterChannelGroups,
  makeChannelRow,
} from "./channel-tree";

const row = (id: string, given: Partial<ChannelRow> = {}): ChannelRow => ({
  ...makeChannelRow(makeConversation(id, { type: "CHANNEL", name: id }), true, 0, 0, false, false),
  ...given,
});
const category = (id: string, name: string, position: number) => ({ id, name, position });
const shape = (groups: { title: string | null; channels: ChannelRow[] }[]) =>
  groups.map(({ title, channels }) => `${title}: ${channels.map(({ id }) => id).join(" ")}`);

test("categories stand in their order, with ties by name, and unlisted ones last", () => {
  const rows = [
    row("b", { categoryId: "two", position: 1 }),
    row("a", { categoryId: "two", position: 1 }),
    row("first", { categoryId: "two" }),
    row("lost", { categoryId: "gone", categoryName: "Attic" }),
    row("plain"),
  ];
  const categories = [category("two", "beta", 1), category("one", "Alpha", 1), category("zero", "Zero", 0)];
  expect(shape(buildChannelTree(rows, categories, true))).toEqual([
    "null: plain",
    "Zero: ",
    "Alpha: ",
    "beta: first a b",
    "Attic: lost",
  ]);
  expect(shape(buildChannelTree(rows, categories, false))).toHaveLength(3);
});

const everything: ChannelFilter = {
  placed: new Set(),
  keepEmpty: false,
  collapsed: new Set(),
  selectedId: null,
  calling: ["named", "new", "open"],
  notSent: [],
  hideMuted: false,
  unreadOnly: false,
  hidden: new Set(),
};

test.each<[string, Partial<ChannelFilter>, string[]]>([
  ["nothing put away", {}, ["null: named new open quiet", "C: silent"]],
  ["starred elsewhere", { placed: new Set(["new"]) }, ["null: named open quiet", "C: silent"]],
  ["collapsed", { collapsed: new Set(["category:none", "category:c"]) }, ["null: named new open", "C: "]],
  ["only unread", { unreadOnly: true, collapsed: new Set(["category:c"]) }, ["null: named new open"]],
  [
    "only unread, with one that wasn't sent",
    { unreadOnly: true, notSent: ["silent"] },
    ["null: named new open", "C: silent"],
  ],
  ["muted hidden", { hideMuted: true }, ["null: named new open quiet"]],
  [
    "hidden one by one",
    { hidden: new Set(["named", "new", "open", "quiet"]) },
    ["null: named open", "C: silent"],
  ],
])("%s: what is new or open still shows", (_, filter, expected) => {
  const rows = [
    row("quiet"),
    row("new", { unread: 2 }),
    row("named", { unread: 1, mentions: 1, muted: true }),
    row("open"),
    row("silent", { categoryId: "c", muted: true }),
  ];
  const given = { ...everything, selectedId: "open", ...filter };
  const groups = filterChannelGroups(rows, [category("c", "C", 0)], given);
  expect(shape(groups.map(({ title, shown }) => ({ title, channels: shown })))).toEqual(expected);
});
