/*
 * Offers the button for agreeing to the rules, or a line saying that it was done. Which of them
 * shows follows from the community's record in the app state and not from local state, so the
 * switch comes when agreeing has refreshed that record.
 */
import { Check } from "lucide-react";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { useText } from "../../i18n/text";
import { agreeToCommunityRules, useRulesChannel } from "./rules-api";
import "./rules-agree-button.css";

interface RulesAgreeButtonProps {
  orgId: string;
  onAgreed?: () => void;
}

/** The user's word, or that they have given it. Whoever was never asked sees nothing. */
export function RulesAgreeButton({ orgId, onAgreed }: RulesAgreeButtonProps) {
  const engine = useEngine();
  const text = useText();
  const action = useAction();
  const summary = useRulesChannel(orgId);
  if (summary?.mustAgree) {
    const agree = async () => {
      // A failed request throws before onAgreed is reached, so the caller hears only of success.
      await agreeToCommunityRules(engine, orgId);
      onAgreed?.();
    };
    return (
      <>
        <ErrorBanner text={action.error} />
        <button
          type="button"
          className="button"
          disabled={action.busy}
          onClick={() => void action.run(agree)}
        >
          {text(action.busy ? "rules_agreeing" : "rules_agree")}
        </button>
      </>
    );
  }
  // The loose comparison covers null as well as undefined, so a missing record shows nothing too.
  return (
    summary?.agreedAt != null && (
      <p className="rules-agree-button-done">
        <Check size={16} aria-hidden />
        {text("rules_agreed")}
      </p>
    )
  );
}
