/*
 * Pins down how a draft of rules is judged and what is sent of it: blank rows are dropped, a
 * description alone is refused, and only titled rows count towards the limit.
 */
import { expect, it } from "vitest";
import { titledRules, validateCommunityRules } from "./rules-draft";

const row = (title: string, description = "") => ({ title, description });
/**
 * Titles run from `Rule 0`, so none is blank: 26 rows are one too many, while 25 and a blank one
 * pass.
 */
const many = (count: number) => Array.from({ length: count }, (_, place) => row(`Rule ${place}`));

it.each([
  ["a description without a title", [row("Be kind"), row(" ", "To all")], false, "Every rule needs a title."],
  ["nothing to agree to", [row(" ")], true, "Add a rule before asking members to agree."],
  ["too many", many(26), false, "A community can have up to 25 rules."],
  ["as many as there can be, and a blank line", [...many(25), row("", " ")], true, null],
  ["no rules", [], false, null],
])("judges %s", (_, rows, required, problem) => {
  expect(validateCommunityRules({ channelId: null, required, rows })).toBe(problem);
});

it("sends what is written, under the ids that are known", () => {
  expect(
    titledRules([{ id: "r1", ...row(" Be kind ", " ") }, row("", ""), row("Listen", " First ")]),
  ).toEqual([
    { id: "r1", title: "Be kind", description: null },
    { title: "Listen", description: "First" },
  ]);
});
