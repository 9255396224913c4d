/** The rules of a community, as members read them and as they are written. */
import * as v from "valibot";
import { orNull, record } from "../reading/record";

export const COMMUNITY_RULES_LIMITS = { rules: 25, title: 100, description: 1000 } as const;

const CommunityRule = record({ id: v.string(), title: v.string(), description: orNull(v.string()) });
export type CommunityRule = v.InferOutput<typeof CommunityRule>;

export const CommunityRules = record({
  /** Where they stand. */
  channelId: orNull(v.string()),
  required: v.optional(v.boolean(), false),
  rules: v.optional(v.array(CommunityRule), []),
  updatedAt: orNull(v.number()),
  /** When the user agreed. */
  agreedAt: orNull(v.number()),
  mustAgree: v.optional(v.boolean(), false),
});
export type CommunityRules = v.InferOutput<typeof CommunityRules>;

/** A rule that is being written. One that was never saved has no id. */
export interface RuleRow {
  id?: string;
  title: string;
  description: string;
}

export interface RulesDraft {
  channelId: string | null;
  required: boolean;
  rows: readonly RuleRow[];
}

const isTitled = ({ title }: RuleRow) => title.trim() !== "";

/** What members will see of it. */
export function titledRules(rows: readonly RuleRow[]): (Omit<CommunityRule, "id"> & { id?: string })[] {
  return rows.filter(isTitled).map(({ title, description, ...row }) => {
    return { ...row, title: title.trim(), description: description.trim() || null };
  });
}

/** Why it can't be saved; null when it can. */
export function validateCommunityRules({ required, rows }: RulesDraft): string | null {
  const isUntitled = (row: RuleRow) => !isTitled(row) && row.description.trim() !== "";
  if (rows.some(isUntitled)) return "Every rule needs a title.";
  const titled = rows.filter(isTitled).length;
  if (titled > COMMUNITY_RULES_LIMITS.rules) {
    return `A community can have up to ${COMMUNITY_RULES_LIMITS.rules} rules.`;
  }
  return required && titled === 0 ? "Add a rule before asking members to agree." : null;
}
