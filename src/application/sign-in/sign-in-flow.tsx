/**
 * Everything a person sees while this browser has no account of its own: signing in or up, the ways back into an
 * account, and setting this browser up with the account's keys. It ends with a device for the app to run, or with a
 * switch to an account that is here already.
 */
import { useMemo, useRef, useState } from "react";
import type { SessionGrant } from "../../../contract/accounts/account-records";
import type { ServerInfo } from "../../../contract/server-info";
import { useText } from "../../i18n/text";
import { authErrorText } from "../account/auth-error-text";
import { defaultDeviceName } from "../account/browser-name";
import type { DeviceRecord } from "../account/keys/device-record";
import type { SessionEnd } from "../account/session-end";
import { SetupGrantSession } from "../account/setup-session";
import { useServiceAnswer } from "../account/use-service-answer";
import { logout } from "../api/account-sign-in-api";
import { ApiClient } from "../api/api";
import { getApiBase } from "../api/config";
import { fetchServerInfo } from "../api/server-api";
import { takeLastWord } from "../splash";
import type { SavedAccount } from "../storage/account-directory";
import { ErrorBanner } from "../ui/forms/forms";
import { lazyPiece } from "../ui/lazy-piece";
import { AccountSteps } from "./account-steps";
import type { FlowContext, FlowStep } from "./flow-step";
import { LandingLayout } from "./landing-layout";
import type { SetupResults } from "./setup/setup-steps";
import "./sign-in-flow.css";

/** Keys and their ways to a new device are much code, which comes once somebody has signed in. */
const SetupSteps = lazyPiece(() => import("./setup/setup-steps"), {
  loading: <div className="skeleton sign-in-flow-awaited" aria-busy />,
});

const SETUP_SESSION_END_TEXTS: Readonly<Record<SessionEnd, string>> = {
  session_ended:
    "This sign-in was ended before this computer was set up: it was signed out from another device (for example removed from the session list on your phone), or it expired. Sign in again to continue.",
  account_disabled: "This account is disabled.",
};

/** The provider buttons, which ask the service on their own, hear it too. */
function checkMethodsAgain(): void {
  window.dispatchEvent(new Event("online"));
}

interface SignInFlowProps extends Omit<SetupResults, "onReady"> {
  /** Takes the device that is set up, and what the service was found to offer. */
  onReady: (device: DeviceRecord, grant: SessionGrant, server: ServerInfo | null) => Promise<void>;
  savedAccounts: readonly SavedAccount[];
  /** Opens the account in place of this flow; fails when it can't be used here any more. */
  onUseSavedAccount?: (database: string) => Promise<void>;
}

export function SignInFlow({ savedAccounts, onUseSavedAccount, onReady, ...results }: SignInFlowProps) {
  const base = getApiBase();
  const text = useText();
  const ctx = useMemo<FlowContext>(
    () => ({ api: new ApiClient(base), deviceName: defaultDeviceName() }),
    [base],
  );
  const { answer: server, loading, failed } = useServiceAnswer(ctx.api, fetchServerInfo);
  const [step, setStep] = useState<FlowStep>(() => ({ k: "signIn", notice: takeLastWord() }));
  const shown = useRef(step);

  const go = (next: FlowStep) => {
    shown.current = next;
    setStep(next);
  };
  /** The person has turned to something else since this step was drawn, and its late answers must not call them back. */
  const isLeft = () => shown.current !== step;
  const goOn = (next: FlowStep) => {
    if (!isLeft()) go(next);
  };

  const signedIn = async (grant: SessionGrant, password?: string) => {
    if (isLeft()) return;
    const { account } = grant;
    const creds = new SetupGrantSession(base, grant, (reason) => {
      if (!("creds" in shown.current) || shown.current.creds !== creds) return;
      go({ k: "signIn", notice: SETUP_SESSION_END_TEXTS[reason], email: account.email });
    });
    const saved = savedAccounts.find(
      // A device that signs in with its key alone is saved without an account, but for the same person.
      ({ accountId, userId }) => accountId === account.id || userId === account.identity?.userId,
    );
    let notice: string | undefined;
    if (saved && onUseSavedAccount) {
      try {
        await onUseSavedAccount(saved.database);
        // Not earlier: when the saved account turns out to be unusable, this session sets the browser up again.
        await logout(creds).catch(() => {});
        return;
      } catch (error) {
        notice = authErrorText(error);
      }
    }
    goOn({ k: account.identity ? "addDevice" : "create", creds, account, password, notice });
  };

  const trouble = failed && (
    <ErrorBanner text={text("signin_methods_unavailable")}>
      <button type="button" className="button secondary small" disabled={loading} onClick={checkMethodsAgain}>
        {text("collection_refresh")}
      </button>
    </ErrorBanner>
  );
  const screenOf = () => {
    switch (step.k) {
      case "create":
      case "addDevice":
      case "recoveryKey":
      case "failed":
        return (
          <SetupSteps
            step={step}
            deviceName={ctx.deviceName}
            go={goOn}
            goAnyway={go}
            onReady={(device, grant) => onReady(device, grant, server)}
            {...results}
          />
        );
      default:
        return (
          <AccountSteps
            step={step}
            ctx={ctx}
            server={server}
            trouble={trouble}
            go={goOn}
            onSignedIn={signedIn}
          />
        );
    }
  };

  return (
    <LandingLayout>
      <div className="sign-in-flow">{screenOf()}</div>
    </LandingLayout>
  );
}
