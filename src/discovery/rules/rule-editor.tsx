import { ArrowDown, ArrowUp, X } from "lucide-react";
import { useText } from "../../i18n/text";
import { COMMUNITY_RULES_LIMITS, moveRuleBy, type RuleRow } from "./community-rules";
import "./rule-editor.css";

interface RuleEditorProps {
  rows: readonly RuleRow[];
  place: number;
  onRows: (rows: readonly RuleRow[]) => void;
}

export function RuleEditor({ rows, place, onRows }: RuleEditorProps) {
  const text = useText();
  const { title = "", description = "" } = rows[place] ?? {};
  const n = place + 1;
  const change = (typed: Partial<RuleRow>) =>
    onRows(rows.with(place, { ...rows[place], title, description, ...typed }));
  const explanation = text("rules_settings_desc_ph");
  const tools = [
    { Icon: ArrowUp, name: text("rules_settings_up", { n }), delta: -1 },
    { Icon: ArrowDown, name: text("rules_settings_down", { n }), delta: 1 },
  ];
  const remove = text("rules_settings_remove", { n });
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
        {tools.map(({ Icon, name, delta }) => (
          <button
            key={delta}
            type="button"
            className="icon-button"
            aria-label={name}
            title={name}
            disabled={!rows[place + delta]}
            onClick={() => onRows(moveRuleBy(rows, place, delta))}
          >
            <Icon size={16} aria-hidden />
          </button>
        ))}
        <button
          type="button"
          className="icon-button"
          aria-label={remove}
          title={remove}
          onClick={() => onRows(rows.toSpliced(place, 1))}
        >
          <X size={16} aria-hidden />
        </button>
      </span>
    </div>
  );
}
