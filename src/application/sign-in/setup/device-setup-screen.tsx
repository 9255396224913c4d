/** Brings the keys that the account has already to this browser: from their backup, by phone or by recovery key. */
import { useEffect, useRef, useState } from "react";
import { useText } from "../../../i18n/text";
import type { DeviceRecord } from "../../account/keys/device-record";
import { StepHeading } from "../../account/step-heading";
import { BackButton, TextLinkButton } from "../../ui/forms/forms";
import { RecoveryKeyEntry } from "../recovery/recovery-key-entry";
import { BeginAfresh } from "./begin-afresh";
import { KeyUnlockForm } from "./key-unlock-form";
import { PhoneLinkScreen } from "./phone-link-screen";
import type { SetupWayProps } from "./setup-way";
import { type Way, WayButtons, WayTabs } from "./setup-ways";
import { useBackupCheck } from "./use-backup-check";
import "./device-setup-screen.css";

interface DeviceSetupScreenProps extends SetupWayProps {
  /** The account may begin afresh, with new keys. */
  onBeginAfresh: () => void;
  onSignOut: () => void;
}

export function DeviceSetupScreen({ onBeginAfresh, onSignOut, ...props }: DeviceSetupScreenProps) {
  const text = useText();
  const { email } = props.account;
  const isDesktop = window.vantroDesktop !== undefined;
  const { backup, checkAgain } = useBackupCheck(props.creds);
  const [otherWays, setOtherWays] = useState(false);
  const [way, setWay] = useState<Way | null>(isDesktop ? null : "phone");
  const [hasNeither, setHasNeither] = useState(false);

  // Whichever way ends first counts, as long as the person hasn't turned to another account.
  const shown = useRef(true);
  useEffect(
    () => () => {
      shown.current = false;
    },
    [],
  );
  const enrolled = async (device: DeviceRecord) => {
    if (shown.current) await props.onEnrolled(device);
  };
  const setup = { ...props, onEnrolled: enrolled };

  if (hasNeither) {
    const back = () => setHasNeither(false);
    return <BeginAfresh creds={props.creds} onGranted={onBeginAfresh} onBack={back} />;
  }
  const unlocking = backup === "exists" && !otherWays;
  const WayScreen = way === "phone" ? PhoneLinkScreen : RecoveryKeyEntry;
  const headingTexts = isDesktop
    ? { title: text("desktop_setup_title"), sub: email }
    : { title: text("setup_title"), sub: text("setup_sub", { email }) };
  return (
    <div className="forms-step device-setup-screen">
      {isDesktop && !unlocking && way !== null && <BackButton onClick={() => setWay(null)} />}
      {/* Another way is another step to whoever listens, under the same title. */}
      <StepHeading key={`${unlocking} ${isDesktop && way}`} {...headingTexts} />
      {backup === "checking" ? (
        <p className="device-setup-screen-checking" role="status">
          {text("setup_checking")}
        </p>
      ) : unlocking ? (
        <KeyUnlockForm {...setup} onSignOut={onSignOut} onRecovery={() => setOtherWays(true)} />
      ) : (
        <>
          {backup === "exists" && <p>{text("setup_other_ways")}</p>}
          {backup === "missing" && <p>{text(isDesktop ? "desktop_setup_keys" : "setup_no_backup")}</p>}
          {backup === "unknown" && (
            <div className="banner warning forms-banner" role="alert">
              <span>{text("setup_check_failed")}</span>
              <button type="button" className="button secondary small" onClick={checkAgain}>
                {text("setup_try_again")}
              </button>
            </div>
          )}
          {way === null ? (
            <WayButtons onChoose={setWay} />
          ) : isDesktop ? (
            <WayScreen {...setup} />
          ) : (
            <WayTabs chosen={way} onChoose={setWay}>
              <WayScreen {...setup} />
            </WayTabs>
          )}
        </>
      )}
      {!unlocking && (
        <div className="forms-links">
          {backup === "exists" && (
            <TextLinkButton label={text("setup_back_to_email")} onClick={() => setOtherWays(false)} />
          )}
          {backup === "missing" && (
            <TextLinkButton label={text("afresh_neither")} onClick={() => setHasNeither(true)} />
          )}
          <TextLinkButton label={text("common_use_other_account")} onClick={onSignOut} />
        </div>
      )}
    </div>
  );
}
