/** The rules of a community while they are being written. */
import {
  COMMUNITY_RULES_LIMITS,
  type CommunityRule,
} from "../../../contract/communities/community-rule-records";
import { isVisibleText } from "../../../contract/text/visible-text";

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

const isTitled = ({ title }: RuleRow) => isVisibleText(title);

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
