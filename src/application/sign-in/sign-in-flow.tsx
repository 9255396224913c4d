/**
 * Everything a person sees while this browser has no account of its own: signing in or up, the ways back into an
 * account, and setting this browser up with the account's keys. It ends with a device for the app to run, or with a
 * switch to an account that is here already.
 */
import { useMemo, useRef, useState } from "react";
import { useText } from "../../i18n/text";
import { storingErrorText } from "../account/auth-error-text";
import type { SessionEnd } from "../account/session-end";
import { SetupGrantSession } from "../account/setup-session";
import { AccountApi } from "../api/account-api";
import { getApiBase } from "../api/config";
import { defaultDeviceName } from "../browser-name";
import type { SessionGrant } from "../records/account";
import type { SavedAccount } from "../storage/account-directory";
import { AccountSteps } from "./account-steps";
import type { FlowContext, FlowStep } from "./flow-step";
import { ErrorBanner } from "./form-kit";
import { LandingLayout } from "./landing-layout";
import { useServerCapabilities } from "./server-capabilities";
import { type SetupResults, SetupSteps } from "./setup-steps";

const SETUP_SESSION_END_TEXTS: Readonly<Record<SessionEnd, string>> = {
  session_ended:
    "This sign-in was ended before the browser was set up: it was signed out from another device (for example removed from the session list on your phone), or it expired. Sign in again to continue.",
  account_disabled: "This account is disabled.",
};

/** The provider buttons, which ask the service on their own, hear it too. */
function checkMethodsAgain(): void {
  window.dispatchEvent(new Event("online"));
}

interface SignInFlowProps extends SetupResults {
  savedAccounts: readonly SavedAccount[];
  /** Opens the account in place of this flow; fails when it can't be used here any more. */
  onUseSavedAccount?: (database: string) => Promise<void>;
}

export function SignInFlow({ savedAccounts, onUseSavedAccount, ...results }: SignInFlowProps) {
  const base = getApiBase();
  const text = useText();
  const { server, unavailable, checking } = useServerCapabilities(base);
  const [step, setStep] = useState<FlowStep>({ k: "signIn" });
  const ctx = useMemo<FlowContext>(
    () => ({ accounts: AccountApi.anonymous(base), deviceName: defaultDeviceName() }),
    [base],
  );
  /** The sign-in that is being set up; one that was given up has nothing more to say. */
  const current = useRef<SetupGrantSession>(null);

  const go = (next: FlowStep) => {
    current.current = "creds" in next ? next.creds : null;
    setStep(next);
  };

  const signedIn = async (grant: SessionGrant, password?: string) => {
    const { account } = grant;
    const creds = new SetupGrantSession(base, grant, (reason) => {
      if (current.current !== creds) return;
      go({ k: "signIn", notice: SETUP_SESSION_END_TEXTS[reason], email: account.email });
    });
    const saved = savedAccounts.find(({ accountId }) => accountId === account.id);
    let notice: string | undefined;
    if (saved && onUseSavedAccount) {
      try {
        await onUseSavedAccount(saved.database);
        // Not earlier: when the saved account turns out to be unusable, this session sets the browser up again.
        await creds.accounts.logout().catch(() => {});
        return;
      } catch (error) {
        notice = storingErrorText(error);
      }
    }
    go({ k: account.identity ? "addDevice" : "create", creds, account, password, notice });
  };

  const screenOf = (shown: FlowStep) => {
    switch (shown.k) {
      case "create":
      case "addDevice":
      case "recoveryKey":
      case "failed":
        return <SetupSteps step={shown} deviceName={ctx.deviceName} go={go} {...results} />;
      default:
        return <AccountSteps step={shown} ctx={ctx} server={server} go={go} onSignedIn={signedIn} />;
    }
  };

  return (
    <LandingLayout>
      {step.k === "signIn" && unavailable && (
        <ErrorBanner text={text("signin_methods_unavailable")}>
          <button
            type="button"
            className="button secondary small"
            disabled={checking}
            onClick={checkMethodsAgain}
          >
            {text("collection_refresh")}
          </button>
        </ErrorBanner>
      )}
      {screenOf(step)}
    </LandingLayout>
  );
}
