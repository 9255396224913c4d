/** The ways in: an outside provider, e-mail and password, or a passkey. */
import { Fingerprint, Mail } from "lucide-react";
import { type CSSProperties, type ReactNode, useState } from "react";
import type { SessionGrant } from "../../../contract/accounts/account-records";
import { normalizeEmail } from "../../../contract/accounts/account-rules";
import { useText } from "../../i18n/text";
import { authErrorText } from "../account/auth-error-text";
import { PasskeyCancelled } from "../account/errors";
import { signInWithPasskey } from "../account/passkeys/passkeys";
import { SocialSignInButtons } from "../account/social/social-sign-in-buttons";
import { StepHeading } from "../account/step-heading";
import { type Action, useAction } from "../ui/data/action";
import { ErrorBanner, InfoBanner, TextLinkButton } from "../ui/forms/forms";
import { EmailSignIn } from "./email-sign-in";
import type { FlowContext } from "./flow-step";
import { SignInHelp } from "./sign-in-help";
import "./sign-in-options.css";

/**
 * Help is no view of its own but lies over either of these, so that closing it leads back to where
 * it was opened.
 */
type View = "options" | "email";

interface SignInOptionsProps {
  ctx: FlowContext;
  notice?: string;
  initialEmail?: string;
  initialView: View;
  /** Says that the service couldn't be asked for its ways in. */
  trouble: ReactNode;
  /** What the service offers isn't known yet, so the places of what usually comes are kept free. */
  awaited: boolean;
  canSignUp: boolean;
  /** Null where passkeys aren't offered. */
  passkeyRpId: string | null;
  /** There is a password only after signing in with one. */
  onSignedIn: (grant: SessionGrant, password?: string) => Promise<void>;
  onUnverified: (email: string, password: string) => void;
  onSignUp: (email: string) => void;
  onForgot: (email: string) => void;
  onRecover?: (email: string) => void;
}

/**
 * Hidden by visibility, an element still takes up its room but can be neither clicked nor focused.
 * The layout therefore doesn't jump once the service has answered.
 */
const KEPT_FREE = { visibility: "hidden" } as const;

/**
 * Shows one of three screens, checked in this order: help, the e-mail form, the list of methods.
 * What was typed is held here rather than in EmailSignIn, because opening help unmounts that form;
 * on return the address and password are still there.
 */
export function SignInOptions({ ctx, notice, passkeyRpId, onSignedIn, ...props }: SignInOptionsProps) {
  const text = useText();
  // Read at the first render alone: a later change of initialEmail doesn't replace what the user
  // has typed.
  const [email, setEmail] = useState(props.initialEmail ?? "");
  const [password, setPassword] = useState("");
  const [view, setView] = useState<View>(props.initialView);
  const [helpOpen, setHelpOpen] = useState(false);
  // Set by SocialSignInButtons when it enters or leaves a step of its own. The heading, the other
  // methods and the links then make way, while the buttons component keeps its place in the tree
  // and with it its state.
  const [inProviderStep, setInProviderStep] = useState(false);
  // The e-mail form and the passkey button share this one action. Its busy flag disables the
  // methods listed here, and its error has one banner below them.
  const action = useAction(authErrorText);
  const { busy, error, setError } = action;
  const signUp = () => props.onSignUp(normalizeEmail(email));

  if (helpOpen) {
    // As constants these keep their narrowed type inside the arrow functions below. A missing
    // onRecover stays undefined, which makes SignInHelp leave out that choice.
    const { onForgot, onRecover } = props;
    const address = normalizeEmail(email);
    return (
      <>
        {props.trouble}
        <SignInHelp
          onForgot={() => onForgot(address)}
          onRecover={onRecover && (() => onRecover(address))}
          onBack={() => setHelpOpen(false)}
        />
      </>
    );
  }
  if (view === "email") {
    return (
      <>
        {props.trouble}
        <EmailSignIn
          ctx={ctx}
          notice={notice}
          email={email}
          onEmail={setEmail}
          password={password}
          onPassword={setPassword}
          action={action}
          onSignedIn={onSignedIn}
          onUnverified={props.onUnverified}
          onSignUp={props.canSignUp ? signUp : undefined}
          onTrouble={() => setHelpOpen(true)}
          onBack={() => {
            // Leaving the e-mail form drops the password but keeps the address, which sign-up and
            // help still use.
            setPassword("");
            setView("options");
          }}
        />
      </>
    );
  }
  // While the answer is awaited, the passkey button and the sign-up link are rendered but hidden,
  // even with passkeyRpId null and canSignUp false. Once awaited is false, the same two values
  // remove them altogether.
  const keptFree = props.awaited ? KEPT_FREE : undefined;
  return (
    <div className="forms-step" data-auth-step={inProviderStep ? "social" : "methods"}>
      {!inProviderStep && (
        <>
          <StepHeading title={text("signin_title")} sub={text("signin_sub")} />
          <InfoBanner text={notice} />
        </>
      )}
      <div className="sign-in-options-providers">
        {!inProviderStep && props.trouble}
        <SocialSignInButtons
          api={ctx.api}
          disabled={busy}
          quietFailure={Boolean(props.trouble)}
          onSignedIn={(grant) => onSignedIn(grant)}
          onStepChange={setInProviderStep}
        />
      </div>
      {!inProviderStep && (
        <>
          <p className="sign-in-options-divider">{text("signin_or")}</p>
          <div className="forms-submit">
            <button
              type="button"
              className="button large wide sign-in-options-method"
              disabled={busy}
              onClick={() => {
                // The action outlives the change of view, so the message of a failed passkey
                // attempt would otherwise go along to the e-mail form.
                setError(null);
                setView("email");
              }}
            >
              <Mail size={18} aria-hidden />
              {text("signin_email_method")}
            </button>
            {(passkeyRpId !== null || props.awaited) && (
              <PasskeyButton
                ctx={ctx}
                rpId={passkeyRpId}
                style={keptFree}
                action={action}
                onSignedIn={onSignedIn}
              />
            )}
            <ErrorBanner text={error} />
          </div>
          <div className="forms-links">
            <TextLinkButton label={text("signin_trouble")} onClick={() => setHelpOpen(true)} />
            {(props.canSignUp || props.awaited) && (
              <span style={keptFree}>
                <TextLinkButton label={text("signin_create")} onClick={signUp} />
              </span>
            )}
          </div>
        </>
      )}
    </div>
  );
}

interface PasskeyButtonProps {
  ctx: FlowContext;
  /** Null while it isn't known whether passkeys are offered. */
  rpId: string | null;
  style?: CSSProperties;
  action: Action;
  onSignedIn: (grant: SessionGrant) => Promise<void>;
}

/**
 * Runs the passkey sign-in within the parent's action, so its failures appear in the parent's
 * banner and the other methods are disabled meanwhile.
 */
function PasskeyButton({ ctx, rpId, style, action: { busy, run }, onSignedIn }: PasskeyButtonProps) {
  const text = useText();
  // Kept apart from busy, which belongs to the shared action: the label changes for this button's
  // own prompt and for nothing else.
  const [isOpen, setOpen] = useState(false);
  const signIn = async () => {
    // Without an rpId there is nothing to ask the browser for. The check also narrows the type for
    // the call below.
    if (rpId === null) return;
    setOpen(true);
    await run(async () => {
      try {
        // Awaiting onSignedIn inside the action keeps it busy until the parent has dealt with the
        // grant, and brings a failure there to the same banner.
        await onSignedIn(await signInWithPasskey(ctx, rpId, ctx.deviceName));
      } catch (failure) {
        // A cancelled prompt ends here, so the action sees a normal finish and shows no error.
        // Anything else is thrown on and becomes a message.
        if (!(failure instanceof PasskeyCancelled)) throw failure;
      }
    });
    setOpen(false);
  };
  return (
    <button
      type="button"
      className="button secondary large wide sign-in-options-method"
      style={style}
      disabled={busy}
      onClick={() => void signIn()}
    >
      <Fingerprint size={18} aria-hidden />
      {text(isOpen ? "signin_passkey_busy" : "signin_passkey")}
    </button>
  );
}
