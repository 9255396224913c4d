/** Names and words in requests, held to the rules that the page knows as well and refused in the words that it shows. */
import * as v from "valibot";
import { nameProblem, roleNameProblem } from "../contract/accounts/name-rules";
import { isVisibleText } from "../contract/text/visible-text";

const isGood = (mayBeBlank: boolean) =>
  v.rawCheck<string>(({ dataset, addIssue }) => {
    if (!dataset.typed || (mayBeBlank && dataset.value === "")) return;
    const problem = nameProblem(dataset.value);
    if (problem) addIssue({ message: problem });
  });

export const visibleName = v.pipe(v.string(), v.trim(), isGood(false));

/** Words that have to be there, which they aren't when nobody sees them. */
export const visibleWords = v.pipe(
  v.string(),
  v.trim(),
  v.check(isVisibleText, "Write something that people can see."),
);

/** What is blank takes a name away. */
export const nameOrBlank = v.pipe(v.string(), v.trim(), isGood(true));

/** For a role that comes from elsewhere with a name that it can't have here. */
export function soundRoleName(name: string): string {
  const isTaken = nameProblem(name) === null && roleNameProblem(name) !== null;
  return isTaken ? `Role ${name.replace("@", "")}` : name;
}
