/**
 * The ways back into an account: a mailed code and a new password, or one of the account's recovery codes when its
 * address is out of reach too. They bring back the account, not its encryption keys.
 */
import { useState } from "react";
import {
  digitsOnly,
  normalizeEmail,
  SHORTEST_PASSWORD,
  validateEmail,
  validatePassword,
} from "../../../../contract/accounts/account-rules";
import { useText } from "../../../i18n/text";
import { authErrorText } from "../../account/auth-error-text";
import { StepHeading } from "../../account/step-heading";
import { forgotPassword, recoverComplete, recoverStart, resetPassword } from "../../api/account-recovery-api";
import { useAction } from "../../ui/data/action";
import { BackButton, Form, HiddenUsername, InfoBanner, SubmitButton, TextField } from "../../ui/forms/forms";
import type { FlowContext } from "../flow-step";

/**
 * Counts the symbols without spaces and dashes. It is a lower bound only: a longer code goes to
 * the service, which decides.
 */
const RECOVERY_CODE_MIN_LENGTH = 12;

interface ForgotPasswordFormProps {
  ctx: FlowContext;
  initialEmail: string;
  /**
   * Gets the normalized address, the same one the code was requested for.
   */
  onSent: (email: string) => void;
  onBack: () => void;
}

/**
 * `initialEmail` only fills the field at first; a later change of the prop doesn't touch what was
 * typed. The check that marks the field as wrong is the one that stops the submission, so the two
 * can't disagree.
 */
export function ForgotPasswordForm({ ctx, initialEmail, onSent, onBack }: ForgotPasswordFormProps) {
  const text = useText();
  const [email, setEmail] = useState(initialEmail);
  const action = useAction(authErrorText);

  // The first argument to `action.submit` is the problem found in the input. With a problem, it is
  // shown and the request isn't made; with null, the function runs.
  const submit = () =>
    action.submit(validateEmail(email), async () => {
      await forgotPassword(ctx, normalizeEmail(email));
      // Comes after the awaited request, so a failed one keeps the person on this form.
      onSent(normalizeEmail(email));
    });

  return (
    <Form onSubmit={submit}>
      <BackButton onClick={onBack} />
      <StepHeading title={text("forgot_title")} sub={text("forgot_sub")} />
      <InfoBanner text={text("afresh_before_reset")} />
      <TextField
        first
        type="email"
        label={text("common_email")}
        autoComplete="username"
        value={email}
        isWrong={validateEmail(email) !== null}
        onValue={setEmail}
      />
      <SubmitButton label={text("forgot_button")} busyLabel={text("common_sending")} action={action} />
    </Form>
  );
}

interface ResetPasswordFormProps {
  ctx: FlowContext;
  email: string;
  onDone: () => void;
  onBack: () => void;
}

/**
 * The address comes from the step before and can't be edited here. It goes with the code to the
 * service and is also what the new password is checked against.
 */
export function ResetPasswordForm({ ctx, email, onDone, onBack }: ResetPasswordFormProps) {
  const text = useText();
  const [code, setCode] = useState("");
  const [password, setPassword] = useState("");
  const action = useAction(authErrorText);

  const submit = () => {
    // The code is looked at first, so with both fields wrong the message is about the code. Only a
    // blank code is refused: "x1" is sent, "  " is not.
    const problem = code.trim() ? validatePassword(password, email) : text("reset_enter_code");
    action.submit(problem, async () => {
      // The code is trimmed because pasting often brings spaces along. The password goes out
      // exactly as typed, as any space may be part of it.
      await resetPassword(ctx, email, code.trim(), password);
      onDone();
    });
  };

  return (
    <Form onSubmit={submit}>
      <BackButton onClick={onBack} />
      <StepHeading title={text("reset_title")} />
      <InfoBanner text={text("reset_sent", { email })} />
      <InfoBanner text={text("afresh_before_reset")} />
      <HiddenUsername email={email} />
      <TextField
        first
        label={text("reset_code")}
        autoComplete="one-time-code"
        maxLength={32}
        value={code}
        isWrong={!code.trim()}
        onValue={setCode}
      />
      <TextField
        type="password"
        label={text("reset_new_password")}
        hint={text("common_password_min", { n: SHORTEST_PASSWORD })}
        autoComplete="new-password"
        value={password}
        isWrong={validatePassword(password, email) !== null}
        onValue={setPassword}
      />
      <SubmitButton label={text("reset_button")} busyLabel={text("common_saving")} action={action} />
    </Form>
  );
}

interface RecoverAccountFormProps {
  ctx: FlowContext;
  initialEmail: string;
  /**
   * Gets the ticket that the confirming step must send back, and the new address as the service
   * returned it.
   */
  onStarted: (ticket: string, newEmail: string) => void;
  onBack: () => void;
}

/**
 * `initialEmail` also decides which field is marked `first`: the address when it is empty,
 * otherwise the recovery code, since the address is filled in already.
 */
export function RecoverAccountForm({ ctx, initialEmail, onStarted, onBack }: RecoverAccountFormProps) {
  const [email, setEmail] = useState(initialEmail);
  const [code, setCode] = useState("");
  const [newEmail, setNewEmail] = useState("");
  const action = useAction(authErrorText);

  const submit = () =>
    action.submit(recoveryProblem(email, code, newEmail), async () => {
      const to = normalizeEmail(newEmail);
      // Starting uses up the code, so everything that can be checked here is checked before. The
      // code is only trimmed: " ABCD EFGH-JKLM " goes out as "ABCD EFGH-JKLM", with its inner
      // separators.
      const started = await recoverStart(ctx, normalizeEmail(email), code.trim(), to);
      onStarted(started.ticket, started.email);
    });

  return (
    <Form onSubmit={submit}>
      <BackButton onClick={onBack} />
      <StepHeading
        title="Lost access to your email?"
        sub="Use one of the recovery codes you saved to move your account to a new address. This gets you back into your account; your encryption keys come back separately, with your encryption recovery key or your phone."
      />
      <TextField
        first={initialEmail === ""}
        type="email"
        label="Your account's current email"
        autoComplete="username"
        value={email}
        isWrong={validateEmail(email) !== null}
        onValue={setEmail}
      />
      <TextField
        first={initialEmail !== ""}
        label="Recovery code"
        hint="Each code works once. This step uses it up."
        autoComplete="off"
        spellCheck={false}
        maxLength={40}
        value={code}
        isWrong={!isRecoveryCode(code)}
        onValue={setCode}
      />
      <TextField
        type="email"
        label="New email address"
        hint="We'll send a code there to make sure it's yours."
        autoComplete="email"
        value={newEmail}
        isWrong={newEmailProblem(email, newEmail) !== null}
        onValue={setNewEmail}
      />
      <SubmitButton label="Continue" busyLabel="Checking…" action={action} />
    </Form>
  );
}

/**
 * Only the length is checked, not which symbols are used. "ABCD EFGH-JKLM" has 12 left without its
 * separators and passes; "ABCD-EFGH-JKL" has 11 and doesn't.
 */
function isRecoveryCode(code: string): boolean {
  return code.replace(/[\s-]/g, "").length >= RECOVERY_CODE_MIN_LENGTH;
}

/**
 * Returns the first problem in the order of the fields, or null when the recovery can start. The
 * new address comes last because its check compares it with the current one, which is known to be
 * valid by then.
 */
function recoveryProblem(email: string, code: string, newEmail: string): string | null {
  const emailProblem = validateEmail(email);
  if (emailProblem) return emailProblem;
  if (!isRecoveryCode(code)) {
    return "Enter one of your recovery codes (12 characters, like ABCD-EFGH-JKLM).";
  }
  return newEmailProblem(email, newEmail);
}

function newEmailProblem(email: string, newEmail: string): string | null {
  const problem = validateEmail(newEmail);
  if (problem || normalizeEmail(newEmail) !== normalizeEmail(email)) return problem;
  return "The new address must be different. If you can still read this one, reset your password instead.";
}

interface RecoverConfirmFormProps {
  ctx: FlowContext;
  ticket: string;
  newEmail: string;
  /**
   * Gets the address from the service's answer and how many recovery codes the account has left.
   */
  onDone: (email: string, remainingCodes: number) => void;
  onBack: () => void;
}

/**
 * The new password is checked against the new address, not the one the account is leaving.
 * `ticket` links this step to the recovery that was started and is passed on unchanged.
 */
export function RecoverConfirmForm({ ctx, ticket, newEmail, onDone, onBack }: RecoverConfirmFormProps) {
  const [code, setCode] = useState("");
  const [password, setPassword] = useState("");
  const action = useAction(authErrorText);

  const submit = () => {
    // People may type separators: "123 - 456" becomes "123456". These digits are what is counted
    // and what is sent, never the raw input.
    const digits = digitsOnly(code);
    // The password is judged only once there are exactly six digits, so a wrong code is reported
    // first.
    const problem =
      digits.length === 6 ? validatePassword(password, newEmail) : "Enter the 6-digit code from the email.";
    action.submit(problem, async () => {
      const moved = await recoverComplete(ctx, ticket, digits, password);
      onDone(moved.email, moved.remainingCodes);
    });
  };

  return (
    <Form onSubmit={submit}>
      <BackButton label="Start again" onClick={onBack} />
      <StepHeading title="Confirm your new address" />
      <InfoBanner text={`We sent a 6-digit code to ${newEmail}. It's valid for 30 minutes.`} />
      <HiddenUsername email={newEmail} />
      <TextField
        first
        label="Code from the email"
        inputMode="numeric"
        autoComplete="one-time-code"
        maxLength={12}
        value={code}
        isWrong={digitsOnly(code).length !== 6}
        onValue={setCode}
      />
      <TextField
        type="password"
        label="New password"
        hint={`At least ${SHORTEST_PASSWORD} characters. Every device of the account signs out and signs in again with it.`}
        autoComplete="new-password"
        value={password}
        isWrong={validatePassword(password, newEmail) !== null}
        onValue={setPassword}
      />
      <SubmitButton label="Move my account" busyLabel="Saving…" action={action} />
    </Form>
  );
}
