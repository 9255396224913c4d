/*
 * Edits one rule within the list of community rules. It gets the whole list and its own place in
 * it, because typing, moving and removing all end the same way: a complete new list goes out
 * through onRows. The caller keeps that list and passes it back in.
 */
import { COMMUNITY_RULES_LIMITS } from "../../../contract/communities/community-rule-records";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import { MoveButtons } from "../../application/ui/lists/move-buttons";
import { moveListItem } from "../../application/ui/lists/moving";
import { useText } from "../../i18n/text";
import type { RuleRow } from "./rules-draft";
import "./rule-editor.css";

interface RuleEditorProps {
  rows: readonly RuleRow[];
  /**
   * Counted from 0, unlike the number shown to people.
   */
  place: number;
  onRows: (rows: readonly RuleRow[]) => void;
}

export function RuleEditor({ rows, place, onRows }: RuleEditorProps) {
  const text = useText();
  // The fallbacks keep both inputs controlled when the row or one of its fields is missing.
  const { title = "", description = "" } = rows[place] ?? {};
  const n = place + 1;
  // The order of the spreads matters: the row's other fields come first, then both texts with
  // their fallbacks, and what was just typed last so that it wins. Typing a title therefore leaves
  // the description as it was.
  const change = (typed: Partial<RuleRow>) =>
    onRows(rows.with(place, { ...rows[place], title, description, ...typed }));
  // Serves as the placeholder and as the end of the textarea's label, which would otherwise be the
  // same as the title's.
  const explanation = text("rules_settings_desc_ph");
  return (
    <div className="rule-editor">
      <span className="rule-editor-number" aria-hidden>
        {n}
      </span>
      <input
        className="input"
        dir="auto"
        aria-label={text("rules_settings_rule", { n })}
        placeholder={text("rules_settings_title_ph")}
        maxLength={COMMUNITY_RULES_LIMITS.title}
        value={title}
        onChange={(event) => change({ title: event.target.value })}
      />
      <textarea
        className="input"
        dir="auto"
        rows={2}
        aria-label={`${text("rules_settings_rule", { n })}: ${explanation}`}
        placeholder={explanation}
        maxLength={COMMUNITY_RULES_LIMITS.description}
        value={description}
        onChange={(event) => change({ description: event.target.value })}
      />
      <span className="rule-editor-tools">
        <MoveButtons
          names={[text("rules_settings_up", { n }), text("rules_settings_down", { n })]}
          place={place}
          count={rows.length}
          onMove={(offset) => onRows(moveListItem(rows, place, place + offset))}
        />
        <RemoveButton
          label={text("rules_settings_remove", { n })}
          onClick={() => onRows(rows.toSpliced(place, 1))}
        />
      </span>
    </div>
  );
}
