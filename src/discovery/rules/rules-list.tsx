/*
 * Renders rules as a numbered list in the order given. The visible number is the index plus one
 * and is hidden from screen readers, and a rule without a description gets no paragraph.
 */
import type { CommunityRule } from "../../../contract/communities/community-rule-records";
import "./rules-list.css";

export function RulesList({ rules }: { rules: readonly Pick<CommunityRule, "title" | "description">[] }) {
  return (
    <ol className="rules-list">
      {rules.map(({ title, description }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a rule is known by its number
        <li key={place}>
          <span aria-hidden>{place + 1}</span>
          <strong dir="auto">{title}</strong>
          {description && <p dir="auto">{description}</p>}
        </li>
      ))}
    </ol>
  );
}
