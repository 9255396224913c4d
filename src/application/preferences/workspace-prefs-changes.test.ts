/*
 * Runs changes against small workspace documents and compares the whole result, so that a change
 * which touches more than it should fails too. A table holds a start, one change and the expected
 * difference for each rule. Two further tests chain several changes: the bell's click, judged by
 * the level that the notify rules then report, and a new section that takes a conversation in.
 */
import { expect, test } from "vitest";
import { categoryNotifyLevel, effectiveNotifyLevel } from "../../../contract/conversations/notify-rules";
import {
  EMPTY_WORKSPACE_PREFS,
  MUTE_FOREVER,
  type WorkspacePrefs,
} from "../../../contract/conversations/workspace-prefs";
import { conversationPlacement } from "./arrangement";
import { applyPrefOps, notificationToggleOps, type PrefOp } from "./workspace-prefs-changes";

/**
 * Lays the given fields over the empty document, so a case names only what matters to it.
 */
const prefsWith = (given: Partial<WorkspacePrefs>): WorkspacePrefs => ({
  ...EMPTY_WORKSPACE_PREFS,
  ...given,
});
/**
 * The id serves as the name as well, and the section starts open.
 */
const section = (id: string, ...items: string[]) => ({ id, name: id, items, collapsed: false });
/**
 * many(3) is c0, c1, c2; used to fill a list up to its limit.
 */
const many = (count: number) => Array.from({ length: count }, (_, index) => `c${index}`);
/**
 * A saved message that is open and has no reminder, unless the case says otherwise.
 */
const item = (messageId: string, given: object = {}) => {
  return { conversationId: "c", messageId, savedAt: 1, remindAt: null, done: false, ...given };
};

/**
 * The last column holds only the fields that differ afterwards; {} means that the change was
 * refused and the document stays as it was. In the moving case "a" goes from 0 towards 5 and stops
 * at 2, the last place of three, while in its section it is last already.
 */
const CASES: [what: string, prefs: Partial<WorkspacePrefs>, op: PrefOp, change: Partial<WorkspacePrefs>][] = [
  [
    "a conversation has one place",
    { starred: ["a", "b"], sections: [section("s", "c")] },
    { op: "place", conversationId: "a", sectionId: "s", starred: false },
    { starred: ["b"], sections: [section("s", "c", "a")] },
  ],
  [
    "a section that is gone takes nothing",
    { sections: [section("s", "a")] },
    { op: "place", conversationId: "a", sectionId: "gone", starred: false },
    {},
  ],
  [
    "with 200 starred, the next one keeps its section",
    { starred: many(200), sections: [section("s", "a")] },
    { op: "place", conversationId: "a", sectionId: null, starred: true },
    {},
  ],
  [
    "moving stops at the end of the list",
    { starred: ["a", "b", "c"], sections: [section("s", "d", "a")] },
    { op: "move", conversationId: "a", delta: 5 },
    { starred: ["b", "c", "a"], sections: [section("s", "d", "a")] },
  ],
  [
    "a section's name is cut, and an empty one refused",
    { sections: [section("s")] },
    { op: "renameSection", id: "s", name: "  " },
    {},
  ],
  [
    "all messages is no entry where the community says so anyway",
    { notify: { a: "none" }, mutedUntil: { a: MUTE_FOREVER, b: 5 } },
    { op: "notify", conversationId: "a", level: "all" },
    { notify: {}, mutedUntil: { b: 5 } },
  ],
  [
    "all messages is an entry in a quieter category",
    { categoryNotify: { quiet: "none" } },
    { op: "notify", conversationId: "a", level: "all", categoryId: "quiet" },
    { notify: { a: "all" } },
  ],
  [
    "all messages is an entry in a muted community",
    { community: { level: "all", suppressEveryone: false, mutedUntil: MUTE_FOREVER } },
    { op: "notify", conversationId: "a", level: "all" },
    { notify: { a: "all" } },
  ],
  [
    "a community that tells everything takes the entries that say the same",
    { notify: { a: "all", b: "none" }, community: { level: "none", suppressEveryone: true, mutedUntil: 9 } },
    { op: "community", level: "all", mutedUntil: null },
    { notify: { b: "none" }, community: { level: "all", suppressEveryone: true } },
  ],
  [
    "a message saved again comes first and keeps its reminder",
    { saved: [item("m1"), item("m2", { remindAt: 9, done: true })] },
    { op: "save", conversationId: "c", messageId: "m2", savedAt: 2 },
    { saved: [item("m2", { savedAt: 2, remindAt: 9 }), item("m1")] },
  ],
  [
    "what is done has no reminder left",
    { saved: [item("m1", { remindAt: 9 })] },
    { op: "savedDone", messageId: "m1", done: true },
    { saved: [item("m1", { done: true })] },
  ],
  [
    "of the recent expressions the oldest go",
    { expressionRecents: many(40) },
    { op: "expressionUsed", id: "c5" },
    { expressionRecents: ["c5", ...many(40).filter((id) => id !== "c5")] },
  ],
];

test.each(CASES)("%s", (_, given, op, change) => {
  const prefs = prefsWith(given);
  // The expected fields replace the given ones whole: { notify: {} } asks for an empty record, not
  // for an untouched one.
  expect(applyPrefOps(prefs, [op])).toEqual({ ...prefs, ...change });
});

test("one click silences a conversation, and the next one lets it be heard again", () => {
  const quiet = { categoryNotify: { quiet: "none" } } as const;
  const muted = { mutedUntil: { a: MUTE_FOREVER }, notify: { a: "none" } } as const;
  // Each row has the start, the category and the level expected after one click. The last has
  // three causes of silence at once, the mute, the conversation's own "none" and the category's,
  // and one click must overcome them all.
  for (const [given, category, after] of [
    [{}, null, "none"],
    [muted, null, "all"],
    [quiet, "quiet", "all"],
    [{ ...quiet, ...muted }, "quiet", "all"],
  ] as const) {
    const prefs = prefsWith(given);
    // The changes are worked out from the same document that they are then applied to.
    const toggled = applyPrefOps(prefs, notificationToggleOps(prefs, "a", category));
    expect(effectiveNotifyLevel(toggled, "a", category)).toBe(after);
    // The click is about one conversation, so the category has to report the same level as before.
    expect(categoryNotifyLevel(toggled, category)).toBe(categoryNotifyLevel(prefs, category));
  }
});

test("a new section takes a conversation in", () => {
  // The name has a leading space and 80 letters: the space is trimmed and 60 letters remain. The
  // second section has an id that is in use and is dropped, so the first keeps its name. The
  // conversation can go in because changes apply in order.
  const prefs = applyPrefOps(EMPTY_WORKSPACE_PREFS, [
    { op: "addSection", id: "s", name: ` ${"x".repeat(80)}` },
    { op: "addSection", id: "s", name: "Taken" },
    { op: "place", conversationId: "a", sectionId: "s", starred: false },
  ]);
  expect(prefs.sections).toEqual([{ id: "s", name: "x".repeat(60), items: ["a"], collapsed: false }]);
  expect(conversationPlacement(prefs, "a")).toEqual({ starred: false, sectionId: "s" });
});
