/** The way to a signed-in account, step by step. */
import type { ReactNode } from "react";
import type { SessionGrant } from "../../../contract/accounts/account-records";
import type { ServerInfo } from "../../../contract/server-info";
import { pluralize } from "../../i18n/pluralize";
import { useText } from "../../i18n/text";
import { passkeyRpIdFor } from "../account/passkeys/passkeys";
import type { AccountStep, FlowContext, FlowStep } from "./flow-step";
import {
  ForgotPasswordForm,
  RecoverAccountForm,
  RecoverConfirmForm,
  ResetPasswordForm,
} from "./recovery/recovery";
import { SignInOptions } from "./sign-in-options";
import { SignUpForm, VerifyEmailForm } from "./sign-up";

interface AccountStepsProps {
  step: AccountStep;
  ctx: FlowContext;
  /** Null while it isn't known; then only what every service has is offered. */
  server: ServerInfo | null;
  /** Said where the service should have been asked for more. */
  trouble: ReactNode;
  /**
   * Takes the whole next step. The address, password or ticket that the next form needs has to
   * travel inside it, because this component keeps no state of its own.
   */
  go: (step: FlowStep) => void;
  onSignedIn: (grant: SessionGrant, password?: string) => Promise<void>;
}

/**
 * Renders the one form that belongs to the current step and turns its callbacks into the next
 * step, or into onSignedIn once there is a grant.
 */
export function AccountSteps({ step, ctx, server, trouble, go, onSignedIn }: AccountStepsProps) {
  const text = useText();
  const verify = (email: string, password: string) => go({ k: "verify", email, password });
  // An address opens the e-mail view with it filled in. Without one, or with an empty one,
  // Boolean(email) is false and the list of options shows.
  const signIn = (email?: string, notice?: string) =>
    go({ k: "signIn", email, notice, byEmail: Boolean(email) });

  // There is no default, so a new kind of step needs its own case here or nothing is rendered for
  // it.
  switch (step.k) {
    // The step's own notice wins over the one about an old server, which needs a known server
    // without accounts. While server is null, signing up and recovery codes aren't offered.
    case "signIn":
      return (
        <SignInOptions
          ctx={ctx}
          notice={step.notice ?? (server && !server.accounts ? text("signin_old_server") : undefined)}
          initialEmail={step.email}
          initialView={step.byEmail ? "email" : "options"}
          trouble={trouble}
          awaited={server === null}
          canSignUp={server?.accounts?.registration ?? false}
          passkeyRpId={passkeyRpIdFor(server)}
          onSignedIn={onSignedIn}
          onUnverified={verify}
          onSignUp={(email) => go({ k: "signUp", email })}
          onForgot={(email) => go({ k: "forgot", email })}
          onRecover={
            server?.features.includes("recovery-codes") ? (email) => go({ k: "recover", email }) : undefined
          }
        />
      );
    case "signUp":
      return (
        <SignUpForm
          ctx={ctx}
          inviteRequired={server?.registration === "invite"}
          initialEmail={step.email}
          onSent={verify}
          onBack={signIn}
        />
      );
    // The password stays in the step so that it can go along with the grant when the address is
    // verified.
    case "verify":
      return (
        <VerifyEmailForm
          ctx={ctx}
          email={step.email}
          password={step.password}
          onVerified={(grant) => onSignedIn(grant, step.password)}
          onBack={() => signIn(step.email)}
        />
      );
    case "forgot":
      return (
        <ForgotPasswordForm
          ctx={ctx}
          initialEmail={step.email}
          onSent={(email) => go({ k: "reset", email })}
          onBack={() => signIn(step.email)}
        />
      );
    // Success leads to signing in with the same address and a notice, while going back asks for
    // the address again, already filled in.
    case "reset":
      return (
        <ResetPasswordForm
          ctx={ctx}
          email={step.email}
          onDone={() => signIn(step.email, text("reset_done"))}
          onBack={() => go({ k: "forgot", email: step.email })}
        />
      );
    case "recover":
      return (
        <RecoverAccountForm
          ctx={ctx}
          initialEmail={step.email}
          onStarted={(ticket, newEmail) => go({ k: "recoverConfirm", ticket, newEmail })}
          onBack={() => signIn(step.email)}
        />
      );
    // The step holds only the ticket and the new address, so going back starts recovery with an
    // empty address field.
    case "recoverConfirm":
      return (
        <RecoverConfirmForm
          ctx={ctx}
          ticket={step.ticket}
          newEmail={step.newEmail}
          onDone={(email, remainingCodes) => signIn(email, recoveredNotice(email, remainingCodes))}
          onBack={() => go({ k: "recover", email: "" })}
        />
      );
  }
}

function recoveredNotice(email: string, remainingCodes: number): string {
  // The verb is part of both forms because the notice goes on with "left": one code "is left",
  // several "are left".
  const count = pluralize(remainingCodes, "recovery code is", "recovery codes are");
  return `Your account now uses ${email}. Sign in with your new password, then set up this computer with your encryption recovery key or your phone. ${count} left; make a new set in Settings › My Account when you can.`;
}
