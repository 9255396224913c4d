/** The way from a signed-in account to a device of this browser that the app can run. */
import type { SessionGrant } from "../../../../contract/accounts/account-records";
import { authErrorText } from "../../account/auth-error-text";
import type { DeviceRecord } from "../../account/keys/device-record";
import type { NewIdentity } from "../../account/keys/enrolment";
import { tellStored } from "../../account/keys/first-key-backup";
import { logout } from "../../api/account-sign-in-api";
import { InfoBanner } from "../../ui/forms/forms";
import type { FlowStep, SetupStep } from "../flow-step";
import { CreateIdentityScreen } from "./create-identity-screen";
import { DeviceSetupScreen } from "./device-setup-screen";
import { NewRecoveryKey, SetupFailure } from "./finish-setup";

export interface SetupResults {
  /** Stores a new account's first device, and its recovery key until that has been shown and kept. */
  onSave: (device: DeviceRecord, grant: SessionGrant, recoveryCode: string) => Promise<void>;
  /** Takes the device that is set up; the app replaces the flow. May be tried again when it fails. */
  onReady: (device: DeviceRecord, grant: SessionGrant) => Promise<void>;
}

interface SetupStepsProps extends SetupResults {
  step: SetupStep;
  deviceName: string;
  /** Has no effect any more once another step is in sight. */
  go: (step: FlowStep) => void;
  goAnyway: (step: FlowStep) => void;
}

export default function SetupSteps({ step, deviceName, go, goAnyway, ...results }: SetupStepsProps) {
  const { onSave, onReady } = results;
  const startAgain = () => go({ k: "signIn" });

  if (step.k === "failed") {
    const { device, grant, message } = step;
    return (
      <SetupFailure message={message} onTryAgain={() => onReady(device, grant)} onStartAgain={startAgain} />
    );
  }
  if (step.k === "recoveryKey") {
    const { device, grant, code, hasPassword, problem, store } = step;
    return (
      <NewRecoveryKey
        code={code}
        hasPassword={hasPassword}
        storingProblem={problem}
        onStore={store}
        onOpen={() => onReady(device, grant)}
      />
    );
  }

  const { creds, account, password, notice } = step;
  const signOut = () => {
    // Otherwise the session would stay in the account's list, with nobody behind it.
    logout(creds).catch(() => {});
    startAgain();
  };
  const setup = { creds, account, deviceName, password, onSignOut: signOut };
  // Also when the person has gone back meanwhile: nobody can make this key again.
  const showKey = async ({ device, recoveryCode }: NewIdentity) => {
    const { grant } = creds;
    const store = async () => {
      await onSave(device, grant, recoveryCode);
      tellStored(creds, device);
    };
    const problem = await store().then(() => null, authErrorText);
    const hasPassword = password !== undefined;
    goAnyway({ k: "recoveryKey", device, grant, code: recoveryCode, hasPassword, problem, store });
  };
  const open = async (device: DeviceRecord) => {
    const { grant } = creds;
    try {
      await onReady(device, grant);
    } catch (error) {
      go({ k: "failed", device, grant, message: authErrorText(error) });
    }
  };
  return (
    <>
      <InfoBanner text={notice} />
      {step.k === "create" ? (
        <CreateIdentityScreen {...setup} onCreated={showKey} />
      ) : (
        <DeviceSetupScreen
          {...setup}
          onEnrolled={open}
          onBeginAfresh={() => go({ k: "create", creds, account, password })}
        />
      )}
    </>
  );
}
