/** Names in requests, held to the rules that the page knows as well and refused in the words that it shows. */
import * as v from "valibot";
import { nameProblem } from "../contract/accounts/name-rules";

const isGood = (mayBeBlank: boolean) =>
  v.rawCheck<string>(({ dataset, addIssue }) => {
    if (!dataset.typed || (mayBeBlank && dataset.value === "")) return;
    const problem = nameProblem(dataset.value);
    if (problem) addIssue({ message: problem });
  });

export const visibleName = v.pipe(v.string(), v.trim(), isGood(false));

/** What is blank takes a name away. */
export const nameOrBlank = v.pipe(v.string(), v.trim(), isGood(true));
