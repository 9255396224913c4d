/*
 * Asks a member a community's onboarding questions and sends the chosen options. The choice lives
 * here as one set of option ids across all the questions; a prompt card reports a toggle, and
 * `toggleOnboardingOption` works out the next set from it. Submitting first looks for a required
 * question without an answer, then saves, and only then calls `onDone`.
 */
import { useState } from "react";
import {
  firstMissingRequiredPrompt,
  type OnboardingPrompt,
  type OnboardingSettings,
} from "../../../contract/communities/onboarding-settings";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { CancelButton } from "../../application/ui/dialogs/leaving-dialogs";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { jsonEqual } from "../../application/ui/settings/json-equal";
import { useText } from "../../i18n/text";
import { submitOnboardingAnswers } from "./onboarding-api";
import { PromptCard } from "./prompt-card";
import { toggleOnboardingOption } from "./toggle-onboarding-option";
import "./onboarding-questions-dialog.css";

const describeFailure = describeWith("Couldn't save your answers.");

interface OnboardingQuestionsDialogProps {
  orgId: string;
  settings: OnboardingSettings;
  onClose: () => void;
  /** The answers are saved. */
  onDone: () => void;
}

export function OnboardingQuestionsDialog(props: OnboardingQuestionsDialogProps) {
  const { orgId, settings, onClose, onDone } = props;
  const { prompts, answered } = settings;
  const engine = useEngine();
  const text = useText();
  const action = useAction(describeFailure);
  // Starts from the answers given before. The function runs only on mount, so a later change of
  // `settings` doesn't replace what has been chosen since.
  const [selected, setSelected] = useState<ReadonlySet<string>>(() => new Set(answered));
  const choose = (prompt: OnboardingPrompt, optionId: string) => {
    // The last error may no longer hold once the choice changes, so it goes at once.
    action.setError(null);
    setSelected(toggleOnboardingOption(selected, prompt, optionId));
  };
  const submit = () => {
    const missing = firstMissingRequiredPrompt(prompts, selected);
    action.submit(missing && `Answer "${missing.title}"`, async () => {
      // Sends the whole set, not just what changed. If this throws, `onDone` is not reached and
      // the choice is still in state for another try.
      await submitOnboardingAnswers(engine, orgId, [...selected]);
      onDone();
    });
  };
  const footer = (
    <>
      <CancelButton label={text("onboarding_later")} />
      <button type="button" className="button" disabled={action.busy} onClick={submit}>
        {text("onboarding_done")}
      </button>
    </>
  );
  // A set keeps the order of choosing, so both sides are copied and sorted before they are
  // compared. With `a` and `b` answered, taking `a` away and adding it again gives `b`, `a`, which
  // still counts as unchanged.
  return (
    <ModalDialog
      title={text("onboarding_title")}
      isTranslated
      wide
      isWritten={!jsonEqual([...selected].sort(), [...(answered ?? [])].sort())}
      footer={footer}
      onClose={onClose}
    >
      <div className="onboarding-questions-dialog">
        <ErrorBanner text={action.error} />
        {prompts.map((prompt) => (
          <PromptCard
            key={prompt.id}
            prompt={prompt}
            selected={selected}
            onToggle={(optionId) => choose(prompt, optionId)}
          />
        ))}
        <p className="field-hint">{text("onboarding_note")}</p>
      </div>
    </ModalDialog>
  );
}
