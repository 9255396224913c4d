/*
 * Shows one onboarding question as a row of chips, which act as radios when one answer is allowed
 * and as toggle buttons otherwise. It keeps no choice of its own: the chosen ids come in, each
 * clicked id goes out through onToggle, and dropping an earlier answer is left to the caller.
 */
import type { OnboardingPrompt } from "../../../contract/communities/onboarding-settings";
import { useRadioKeys } from "../../application/ui/forms/radio-keys";
import { useText } from "../../i18n/text";
import "./prompt-card.css";

interface PromptCardProps {
  prompt: OnboardingPrompt;
  /**
   * May also hold ids from other questions, as only this question's options are looked up in it.
   */
  selected: ReadonlySet<string>;
  onToggle: (optionId: string) => void;
}

export function PromptCard({ prompt, selected, onToggle }: PromptCardProps) {
  const text = useText();
  const { title, single, required, options } = prompt;
  const ids = options.map(({ id }) => id);
  // Called for both kinds of question because a hook can't be conditional; the result is used only
  // for radios. The second argument is undefined while nothing is chosen.
  const radioKeys = useRadioKeys(
    ids,
    ids.find((id) => selected.has(id)),
  );
  return (
    <fieldset className="prompt-card" role={single ? "radiogroup" : undefined} aria-label={title}>
      <div className="prompt-card-head">
        <strong dir="auto">{required ? `${title}\u00a0*` : title}</strong>
        <small>{text(single ? "onboarding_one" : "onboarding_any")}</small>
      </div>
      <div className="prompt-card-options">
        {options.map(({ id, title: answer, emoji }) => {
          const isSelected = selected.has(id);
          return (
            <button
              key={id}
              type="button"
              className="chip"
              dir="auto"
              {...(single
                ? { role: "radio", "aria-checked": isSelected, ...radioKeys(id) }
                : { "aria-pressed": isSelected })}
              onClick={() => onToggle(id)}
            >
              {emoji ? `${emoji} ${answer}` : answer}
            </button>
          );
        })}
      </div>
    </fieldset>
  );
}
