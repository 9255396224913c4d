/** What people answer who ask to be let into a community. */
import * as v from "valibot";
import { enumOrUnknown, orNull, record, shownName, shownWords } from "../reading/record";

/**
 * These are plain numbers that the record below doesn't enforce: it reads longer lists and texts
 * too.
 */
export const APPLICATION_LIMITS = { questions: 5, question: 200, answer: 1000 } as const;

/**
 * Questions and answers are separate lists whose lengths aren't compared, so code that pairs them
 * by position must expect one to end first.
 */
export const ApplicationRecord = record({
  id: v.string(),
  orgId: v.string(),
  user: record({ id: v.string(), username: shownName, displayName: shownName }),
  questions: v.array(v.string()),
  answers: v.array(v.string()),
  status: enumOrUnknown(["pending", "approved", "denied", "withdrawn"]),
  createdAt: v.number(),
  handledAt: orNull(v.number()),
  handledByName: orNull(v.string()),
  note: orNull(shownWords),
});
export type ApplicationRecord = v.InferOutput<typeof ApplicationRecord>;
