/** Asks how the screen is to be shared. What of it, the system's own question says afterwards. */
import { TriangleAlert } from "lucide-react";
import { useState } from "react";
import { getPreferences, updatePreferences } from "../../../application/preferences/prefs";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { ModalDialog } from "../../../application/ui/dialogs/dialog";
import { CancelButton } from "../../../application/ui/dialogs/leaving-dialogs";
import { ChoiceCards } from "../../../application/ui/forms/choice-cards";
import { SwitchSetting } from "../../../application/ui/settings/setting";
import { Card } from "../../../application/ui/settings/settings-card";
import { toggleScreenShare } from "../../screen-shares";
import { screenShareAvailability } from "../../share-availability";
import { clampShareQuality, SHARE_QUALITY_PRESETS } from "../../share-quality";
import "./share-screen-dialog.css";

/**
 * Shared by both dialogs below, the explanation and the form, so the heading stays the same when
 * one replaces the other.
 */
const TITLE = "Share your screen";

export function ShareScreenDialog({ onClose }: { onClose: () => void }) {
  const engine = useEngine();
  const allowed = useAppState(({ call }) => call.shareQualities);
  // The remembered quality goes through clampShareQuality with the qualities this call allows
  // before it becomes the first choice. The initializer runs on mount only, so a later change of
  // the allowed list leaves the choice as it stands.
  const [quality, setQuality] = useState(() => clampShareQuality(getPreferences().shareQuality, allowed));
  const [audio, setAudio] = useState(() => getPreferences().shareAudio);
  // Passed as a function, not called, so React runs the check once for the first render. The
  // result stays in state because share() may replace it later.
  const [{ reason }, setAvailability] = useState(screenShareAvailability);
  // A reason takes the place of the whole form, whether it was there at opening or came from the
  // second check in share().
  if (reason) {
    const understood = (
      <button type="button" className="button" onClick={onClose}>
        Got it
      </button>
    );
    return (
      <ModalDialog title={TITLE} onClose={onClose} footer={understood}>
        <p>{reason}</p>
      </ModalDialog>
    );
  }
  // Checks once more, then remembers the answers, closes and starts. The check comes first so that
  // a refusal neither saves preferences nor closes the dialog.
  const share = () => {
    const availability = screenShareAvailability();
    // Stored even when sharing is possible. When it isn't, the new state's reason makes the next
    // render show the explanation instead of the form.
    setAvailability(availability);
    if (!availability.ok) return;
    updatePreferences({ shareQuality: quality, shareAudio: audio });
    onClose();
    // Not awaited: the dialog is already told to close, so nothing here waits for the outcome.
    void toggleScreenShare(engine, { quality, audio });
  };
  const answers = (
    <>
      <CancelButton />
      <button type="button" className="button" onClick={share}>
        Share
      </button>
    </>
  );
  // Keeps the order of the allowed list and joins each id with its preset, so the cards offer
  // nothing that the call rules out.
  const choices = allowed.map((id) => ({ id, ...SHARE_QUALITY_PRESETS[id] }));
  return (
    <ModalDialog title={TITLE} onClose={onClose} footer={answers} wide>
      <div className="share-screen-dialog">
        <p className="banner warning">
          <TriangleAlert size={16} aria-hidden />
          Everyone in the call sees what you share, including notifications that appear on it.
        </p>
        <ChoiceCards label="Quality" choices={choices} chosen={quality} onChoose={setQuality} />
        <Card>
          <SwitchSetting
            title="Include sound"
            hint="The shared screen's sound, as its own track, where this computer offers it. Muting yourself doesn't silence it: stop sharing to stop the sound."
            on={audio}
            onChange={setAudio}
          />
        </Card>
      </div>
    </ModalDialog>
  );
}
