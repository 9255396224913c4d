/** What to do when signing in doesn't work. */
import { ChevronRight, KeyRound, type LucideIcon, MailX } from "lucide-react";
import { useText } from "../../i18n/text";
import { StepHeading } from "../account/step-heading";
import { BackButton } from "../ui/forms/forms";
import "./sign-in-help.css";

interface SignInHelpProps {
  /**
   * Hands over no address: the parent wraps the callback and adds the normalized one itself.
   */
  onForgot: () => void;
  /** Absent when the service knows no recovery codes. */
  onRecover?: () => void;
  onBack: () => void;
}

/**
 * Keeps no state and makes no request. Each choice passes control straight back through its
 * callback, so the parent decides what comes next. The choice for recovery codes hangs on whether
 * onRecover was given, not on a separate flag.
 */
export function SignInHelp({ onForgot, onRecover, onBack }: SignInHelpProps) {
  const text = useText();
  return (
    <div className="forms-step">
      <BackButton label={text("help_back")} onClick={onBack} />
      <StepHeading title={text("signin_trouble")} sub={text("help_sub")} />
      <HelpChoice
        icon={KeyRound}
        title={text("help_forgot")}
        sub={text("help_forgot_sub")}
        onClick={onForgot}
      />
      {onRecover && (
        <HelpChoice
          icon={MailX}
          title={text("help_no_email")}
          sub={text("help_no_email_sub")}
          onClick={onRecover}
        />
      )}
    </div>
  );
}

interface HelpChoiceProps {
  icon: LucideIcon;
  title: string;
  sub: string;
  onClick: () => void;
}

/**
 * The icon prop is renamed to Icon because JSX takes a lowercase tag for an HTML element. Both
 * icons are hidden from assistive technology, so title and sub together name the button.
 */
function HelpChoice({ icon: Icon, title, sub, onClick }: HelpChoiceProps) {
  return (
    <button type="button" className="sign-in-help-choice" onClick={onClick}>
      <Icon size={20} aria-hidden />
      <span>
        <strong>{title}</strong>
        <span className="muted">{sub}</span>
      </span>
      <ChevronRight className="turns" size={16} aria-hidden />
    </button>
  );
}
