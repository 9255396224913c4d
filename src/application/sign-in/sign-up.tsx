/** Making an account, and confirming its address with the code that was mailed there. */
import { useState } from "react";
import type { SessionGrant } from "../../../contract/accounts/account-records";
import {
  digitsOnly,
  normalizeEmail,
  SHORTEST_PASSWORD,
  validateDisplayName,
  validateEmail,
  validatePassword,
} from "../../../contract/accounts/account-rules";
import { useText } from "../../i18n/text";
import { authErrorText } from "../account/auth-error-text";
import { StepHeading } from "../account/step-heading";
import { register, resendVerification, verifyEmail } from "../api/account-registration-api";
import { login } from "../api/account-sign-in-api";
import { useAction } from "../ui/data/action";
import { BackButton, Form, InfoBanner, SubmitButton, TextField, TextLinkButton } from "../ui/forms/forms";
import { NameField } from "../ui/forms/name-field";
import type { FlowContext } from "./flow-step";

interface SignUpFormProps {
  ctx: FlowContext;
  inviteRequired: boolean;
  initialEmail: string;
  /**
   * Passes on the password too, since VerifyEmailForm needs it both to confirm the address and to
   * sign in afterwards.
   */
  onSent: (email: string, password: string) => void;
  onBack: (email: string) => void;
}

/**
 * Collects the details of a new account and registers it. It signs nobody in: after a successful
 * registration onSent leads on to the confirmation. Going back hands over the address as well, so
 * that it needn't be typed again.
 */
export function SignUpForm({ ctx, inviteRequired, initialEmail, onSent, onBack }: SignUpFormProps) {
  const text = useText();
  const [name, setName] = useState("");
  const [email, setEmail] = useState(initialEmail);
  const [password, setPassword] = useState("");
  const [inviteCode, setInviteCode] = useState("");
  const action = useAction(authErrorText);

  const submit = () => {
    // The validators return null for a good value, so the chain ends at the first problem in the
    // order of the fields. With both name and e-mail wrong, the message is about the name. The
    // invite code counts only where one is required.
    const problem =
      validateDisplayName(name) ??
      validateEmail(email) ??
      validatePassword(password, email) ??
      (inviteRequired && !inviteCode.trim() ? text("signup_invite_missing") : null);
    action.submit(problem, async () => {
      // Name and invite code lose their outer spaces and the address is normalized, but the
      // password goes out exactly as typed.
      await register(ctx, name.trim(), normalizeEmail(email), password, inviteCode.trim());
      // Reached only if register succeeded. The address is normalized as it was for the
      // registration, so the next step asks about the same one.
      onSent(normalizeEmail(email), password);
    });
  };

  return (
    <Form onSubmit={submit}>
      <BackButton label={text("signup_back")} onClick={() => onBack(normalizeEmail(email))} />
      <StepHeading title={text("signup_title")} sub={text("signup_sub")} />
      <NameField
        first
        label={text("common_your_name")}
        hint={text("signup_name_hint")}
        autoComplete="name"
        maxLength={80}
        value={name}
        isWrong={validateDisplayName(name) !== null}
        onValue={setName}
      />
      <TextField
        type="email"
        label={text("common_email")}
        autoComplete="email"
        value={email}
        isWrong={validateEmail(email) !== null}
        onValue={setEmail}
      />
      <TextField
        type="password"
        label={text("common_password")}
        hint={text("signup_password_hint", { n: SHORTEST_PASSWORD })}
        autoComplete="new-password"
        value={password}
        isWrong={validatePassword(password, email) !== null}
        onValue={setPassword}
      />
      {inviteRequired && (
        <TextField
          label={text("signup_invite")}
          hint={text("signup_invite_hint")}
          autoComplete="off"
          value={inviteCode}
          isWrong={!inviteCode.trim()}
          onValue={setInviteCode}
        />
      )}
      <SubmitButton label={text("signup_button")} busyLabel={text("signup_busy")} action={action} />
    </Form>
  );
}

interface VerifyEmailFormProps {
  ctx: FlowContext;
  email: string;
  password: string;
  onVerified: (grant: SessionGrant) => Promise<void>;
  onBack: () => void;
}

/**
 * Confirms the address with the mailed code, then signs in with the password from the form before.
 * Address and password come in as props; the code and the count of resent mails are the state held
 * here.
 */
export function VerifyEmailForm({ ctx, email, password, onVerified, onBack }: VerifyEmailFormProps) {
  const text = useText();
  const [code, setCode] = useState("");
  // Above zero it changes the banner from sent to resent, and as the field's key it makes React
  // mount a fresh field after each new mail.
  const [timesResent, setTimesResent] = useState(0);
  const action = useAction(authErrorText);

  const submit = () => {
    // Spaces and dashes don't count: "123 456" has seven characters but six digits and passes. The
    // field's limit of nine characters leaves room for such separators.
    const digits = digitsOnly(code);
    const problem = digits.length === 6 ? null : text("verify_enter");
    action.submit(problem, async () => {
      await verifyEmail(ctx, email, digits, password);
      // Verifying yields nothing that is used here; the grant comes from the login that follows.
      // The order matters, as a failed verification throws and login is then never tried.
      await onVerified(await login(ctx, email, password, ctx.deviceName));
    });
  };
  // Uses run rather than submit, because a new mail needs no valid code in the field.
  const sendAgain = () =>
    action.run(async () => {
      await resendVerification(ctx, email);
      // Counted after the request has succeeded, so a failed one leaves banner and field as they
      // were. The text typed so far lives in this component and survives the new field.
      setTimesResent((times) => times + 1);
    });

  return (
    <Form onSubmit={submit}>
      <BackButton onClick={onBack} />
      <StepHeading title={text("verify_title")} />
      <InfoBanner text={text(timesResent > 0 ? "verify_resent" : "verify_sent", { email })} />
      <TextField
        // Whoever asked for a new code goes on to type it.
        key={timesResent}
        first
        label={text("common_code")}
        inputMode="numeric"
        autoComplete="one-time-code"
        maxLength={9}
        value={code}
        isWrong={digitsOnly(code).length !== 6}
        onValue={setCode}
      />
      <SubmitButton label={text("verify_button")} busyLabel={text("common_checking")} action={action} />
      <div className="forms-links">
        <TextLinkButton label={text("common_send_new_code")} onClick={sendAgain} />
        <TextLinkButton label={text("signup_back")} onClick={onBack} />
      </div>
    </Form>
  );
}
