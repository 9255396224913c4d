/** Codes from an authenticator app as a second step after the password. */
import { useState } from "react";
import { useEngine } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/data/action";
import { Loaded } from "../../../application/ui/data/loaded";
import { useOnlineData } from "../../../application/ui/data/online-data";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { Card } from "../../../application/ui/settings/settings-card";
import { formatTimeAgo, inText } from "../../../i18n/dates";
import { pluralize } from "../../../i18n/pluralize";
import { type TotpSetup, type TotpStatus, totpStatus } from "../account-settings-api";
import { BackupCodesStep, OffStep, PasswordStep, ScanStep } from "./two-step-steps";

/** The secrets in a step go with it. */
type Step =
  | { name: "idle" | "password" | "off" }
  | { name: "scan"; setup: TotpSetup }
  | { name: "codes"; backupCodes: readonly string[] };

/**
 * Turning on goes from idle through password, scan and codes back to idle; turning off goes from
 * idle through off and back. One action serves all the steps, so the banner at the top shows the
 * error of whichever step is open.
 */
export function TwoStepCard() {
  const engine = useEngine();
  const status = useOnlineData(() => totpStatus(engine), [engine]);
  const action = useAction();
  const [step, setStep] = useState<Step>({ name: "idle" });
  // All moves pass through here, so an error never outlives the step it arose in.
  const go = (next: Step) => {
    action.setError(null);
    setStep(next);
  };
  const leave = () => go({ name: "idle" });
  // For moves that follow a change on the server, unlike `leave`, which only closes a step. The
  // reload can't disturb the backup codes on show, because they are held in the step and not in
  // the status.
  const finish = (next: Step) => {
    go(next);
    status.reload();
  };
  // Stays empty until the status has loaded, and the title then has no suffix. A loaded status
  // with `enabled` false still gives "Off", because the first test is on the object and not on the
  // flag.
  const state = status.data && (status.data.enabled ? "On" : "Off");
  return (
    <Card
      title={state ? `Two-step sign-in · ${state}` : "Two-step sign-in"}
      sub="Add a code from an authenticator app (Google Authenticator, Authy, 1Password and others) to every sign-in with your password."
    >
      <ErrorBanner text={action.error} />
      {step.name === "idle" && (
        <Loaded from={status}>
          {(known) => (
            <Idle
              status={known}
              onTurnOn={() => go({ name: "password" })}
              onTurnOff={() => go({ name: "off" })}
            />
          )}
        </Loaded>
      )}
      {step.name === "password" && (
        <PasswordStep action={action} onLeave={leave} onSetUp={(setup) => go({ name: "scan", setup })} />
      )}
      {step.name === "scan" && (
        <ScanStep
          setup={step.setup}
          action={action}
          onLeave={leave}
          onEnabled={(backupCodes) => finish({ name: "codes", backupCodes })}
        />
      )}
      {step.name === "codes" && <BackupCodesStep codes={step.backupCodes} onDone={leave} />}
      {step.name === "off" && (
        <OffStep
          action={action}
          onLeave={leave}
          onDisabled={() => {
            // Replacing the step also unmounts its form, and the password and code typed there go
            // with it.
            finish({ name: "idle" });
            engine.notice("info", "Two-step sign-in is off.");
          }}
        />
      )}
    </Card>
  );
}

interface IdleProps {
  status: TotpStatus;
  onTurnOn: () => void;
  onTurnOff: () => void;
}

/**
 * `available` limits only turning on. If two-step sign-in is already on, it can be turned off even
 * when the server couldn't turn it on again.
 */
function Idle({ status, onTurnOn, onTurnOff }: IdleProps) {
  const { available, enabled, enabledAt, backupCodesLeft } = status;
  // With no known date the sentence reads "On since earlier". The value is used only while
  // `enabled` is true.
  const since = enabledAt === null ? "earlier" : inText(formatTimeAgo(enabledAt));
  return (
    <>
      {!available && (
        <p className="faint">
          This server can't turn on two-step sign-in yet (it has no key to protect the secret).
        </p>
      )}
      {enabled && (
        <p className="faint">
          On since {since}. {pluralize(backupCodesLeft, "backup code")} left.
        </p>
      )}
      <div className="card-form-buttons">
        {enabled ? (
          <button type="button" className="button secondary small" onClick={onTurnOff}>
            Turn off
          </button>
        ) : (
          <button type="button" className="button small" disabled={!available} onClick={onTurnOn}>
            Turn on
          </button>
        )}
      </div>
    </>
  );
}
