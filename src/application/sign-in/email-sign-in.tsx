/** Signing in with e-mail and password and, for accounts that ask for one, a second code. */
import { useState } from "react";
import type { SessionGrant } from "../../../contract/accounts/account-records";
import { normalizeEmail, validateEmail } from "../../../contract/accounts/account-rules";
import { useText } from "../../i18n/text";
import { StepHeading } from "../account/step-heading";
import { login } from "../api/account-sign-in-api";
import { ApiError } from "../api/api";
import type { Action } from "../ui/data/action";
import { BackButton, Form, InfoBanner, SubmitButton, TextField, TextLinkButton } from "../ui/forms/forms";
import type { FlowContext } from "./flow-step";

interface EmailSignInProps {
  ctx: FlowContext;
  notice?: string;
  /** What was typed stays with the caller, for when the person comes back. */
  email: string;
  /**
   * Gets the address as it was typed. Only signIn brings it into its normal form.
   */
  onEmail: (email: string) => void;
  password: string;
  onPassword: (password: string) => void;
  action: Action;
  onSignedIn: (grant: SessionGrant, password: string) => Promise<void>;
  onUnverified: (email: string, password: string) => void;
  /** Absent where nobody can make an account. */
  onSignUp?: () => void;
  onTrouble: () => void;
  onBack: () => void;
}

/**
 * One form with two steps: address and password first, then the second code if the service asks
 * for it. Both are sent by the same signIn, which logs in again from the start with the code
 * added.
 */
export function EmailSignIn({ ctx, email, password, action, ...props }: EmailSignInProps) {
  const text = useText();
  /** Null until the service asks for one. */
  const [code, setCode] = useState<string | null>(null);
  // Fixed at the first render on purpose, as there is no setter. It decides which field is first,
  // and that must not change when the first letter of the address is typed.
  const [isAddressKnown] = useState(email !== "");
  /** The service doesn't tell whether there is an account with this address. */
  const [mayBeNew, setMayBeNew] = useState(false);

  const signIn = async () => {
    const address = normalizeEmail(email);
    try {
      // In the first step the code is null, so undefined is sent in its place.
      const grant = await login(ctx, address, password, ctx.deviceName, undefined, code?.trim());
      // Stands inside the try, so a failure while the caller takes over the grant is also thrown
      // on to the action.
      await props.onSignedIn(grant, password);
    } catch (error) {
      const refusal = error instanceof ApiError ? error.code : null;
      // An unverified address and a missing code aren't shown as errors: they lead on to another
      // step. Everything else is thrown again, so that the action can report it.
      if (refusal === "email_unverified") props.onUnverified(address, password);
      else if (refusal === "totp_required") setCode("");
      else {
        // Only a refusal in the first step hints at a new person. Whoever has come as far as the
        // code has an account already.
        setMayBeNew(refusal === "invalid_credentials" && code === null);
        throw error;
      }
    }
  };
  const submit = () => {
    setMayBeNew(false);
    // Reports one problem at a time: the address, then an empty password, then the code. In the
    // first step codeProblem gets null and finds nothing wrong.
    const problem = validateEmail(email) ?? (password ? codeProblem(code) : text("signin_enter_password"));
    action.submit(problem, signIn);
  };
  const back = () => {
    // Otherwise the message about a wrong code would still stand over the password form.
    action.setError(null);
    // From the code the way back leads to the password, and only from there out of the form.
    if (code === null) props.onBack();
    else setCode(null);
  };

  const { onSignUp } = props;
  // Moves the offer to make an account up beside the error. Once the error is gone, it returns to
  // the links below, so it never shows twice.
  const isHelpShown = mayBeNew && action.error !== null;
  return (
    <Form step={code === null ? "email" : "verification"} onSubmit={submit}>
      <BackButton disabled={action.busy} onClick={back} />
      {code === null ? (
        <>
          <StepHeading title={text("signin_email_title")} sub={text("signin_email_sub")} />
          <InfoBanner text={props.notice} />
          <TextField
            first={!isAddressKnown}
            type="email"
            label={text("common_email")}
            autoComplete="username"
            value={email}
            isWrong={validateEmail(email) !== null}
            onValue={props.onEmail}
          />
          <TextField
            first={isAddressKnown}
            type="password"
            label={text("common_password")}
            autoComplete="current-password"
            value={password}
            isWrong={password === ""}
            onValue={props.onPassword}
          />
        </>
      ) : (
        <>
          <StepHeading title={text("signin_verify_title")} sub={text("signin_verify_sub")} />
          <InfoBanner text={props.notice} />
          <TextField
            // Not the address field with another name: as a new one it takes the focus.
            key="code"
            first
            label={text("signin_code_label")}
            autoComplete="one-time-code"
            maxLength={20}
            value={code}
            isWrong={codeProblem(code) !== null}
            onValue={setCode}
          />
        </>
      )}
      <SubmitButton
        label={text(code === null ? "signin_button" : "signin_verify_button")}
        busyLabel={text("signin_busy")}
        action={action}
        help={
          isHelpShown &&
          onSignUp && (
            <button type="button" className="button secondary small" onClick={onSignUp}>
              {text("signin_create")}
            </button>
          )
        }
      />
      {code === null && (
        <div className="forms-links">
          <TextLinkButton label={text("signin_trouble")} onClick={props.onTrouble} />
          {!isHelpShown && onSignUp && <TextLinkButton label={text("signin_create")} onClick={onSignUp} />}
        </div>
      )}
    </Form>
  );
}

/**
 * Spaces and dashes don't count: "123 456" has six characters and passes, "12-34" has four and
 * doesn't. There is no upper limit here, since a backup code may be longer. Null means that no
 * code was asked for.
 */
function codeProblem(code: string | null): string | null {
  if (code === null || code.replace(/[\s-]/g, "").length >= 6) return null;
  return "Enter the 6-digit code from your authenticator app, or a backup code.";
}
