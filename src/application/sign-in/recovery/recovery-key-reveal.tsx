/** The new account's recovery key, shown this once. */
import { Download, TriangleAlert } from "lucide-react";
import { useState } from "react";
import { useText } from "../../../i18n/text";
import { StepHeading } from "../../account/step-heading";
import { useLeaveGuard } from "../../navigation/page-hold";
import { CopyButton } from "../../ui/copy";
import { offerFile } from "../../ui/offer-file";
import "./recovery-key-reveal.css";

/**
 * The test moves its clock by this same number, so change both together.
 */
const COPIED_FOR_MS = 1500;

interface RecoveryKeyRevealProps {
  /** Groups of symbols with dashes between them. */
  code: string;
  /** False also where that isn't known any more. */
  hasPassword?: boolean;
  /**
   * Disables the last button while the caller still works on `onDone`, so a second click can't
   * start it again.
   */
  busy?: boolean;
  onDone: () => void;
}

/**
 * An absent `hasPassword` counts as false and gets the text for accounts without a password. The
 * code is split at its dashes for display only: "ABCD-EF2" shows as "ABCD" and "EF2", while
 * copying and saving use the whole code, dashes included.
 */
export function RecoveryKeyReveal({ code, hasPassword, busy = false, onDone }: RecoveryKeyRevealProps) {
  const text = useText();
  // Only the checkbox sets this. Copying or saving the key doesn't tick it, and unticking it
  // disables the last button again.
  const [kept, setKept] = useState(false);
  // Holds the page until the box is ticked, and holds it again if the tick is taken back.
  useLeaveGuard(!kept);

  return (
    <div className="forms-step">
      <StepHeading
        title={text("reveal_title")}
        sub={text(hasPassword ? "reveal_sub" : "reveal_sub_no_password")}
      />
      <div className="recovery-key-reveal">
        <figure aria-label={text("common_recovery_key")} dir="ltr">
          {code.split("-").map((group, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the key never changes, and its groups may be alike
            <span key={index}>{group}</span>
          ))}
        </figure>
        <div className="recovery-key-reveal-actions">
          <CopyButton text={code} shownForMs={COPIED_FOR_MS} />
          <button type="button" className="button secondary small" onClick={() => saveRecoveryKey(code)}>
            <Download size={14} aria-hidden />
            {text("reveal_save_file")}
          </button>
        </div>
      </div>
      <div className="banner warning forms-banner">
        <TriangleAlert size={16} aria-hidden />
        <span>{text("reveal_warning")}</span>
      </div>
      <label className="check">
        <input type="checkbox" checked={kept} onChange={(event) => setKept(event.target.checked)} />
        {text("reveal_stored")}
      </label>
      <button type="button" className="button large wide" disabled={!kept || busy} onClick={onDone}>
        {text("reveal_open")}
      </button>
    </div>
  );
}

/**
 * The wording is fixed and doesn't follow the chosen language. The empty strings become blank
 * lines when joined, and the last one ends the file with a line break; the test compares the text
 * to the letter.
 */
function saveRecoveryKey(code: string): void {
  const lines = [
    "Vantro recovery key",
    "",
    code,
    "",
    "Keep this somewhere safe. Anyone with it can read your messages.",
    "",
  ];
  offerFile(new Blob([lines.join("\n")], { type: "text/plain" }), "vantro-recovery-key.txt");
}
