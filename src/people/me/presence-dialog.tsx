/*
 * Lets the user choose how they appear and for how long. Picking a card changes only local state;
 * the request goes out with the second step, a duration for the timed modes or Save for "auto",
 * which has no duration to choose. Both end in `save`, which closes the dialog once setPresence is
 * through.
 */
import { useState } from "react";
import { errorMessageOr } from "../../application/readable-error";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ChoiceCards } from "../../application/ui/forms/choice-cards";
import { ErrorBanner } from "../../application/ui/forms/forms";
import {
  effectivePresenceMode,
  PRESENCE_DURATIONS,
  PRESENCE_MODE_TEXTS,
  PRESENCE_MODES,
  setPresence,
} from "../presence";

/**
 * Joins each id with its label and hint once, since neither changes while the app runs.
 */
const CHOICES = PRESENCE_MODES.map((id) => ({ id, ...PRESENCE_MODE_TEXTS[id] }));

function describeFailure(error: unknown): string {
  return errorMessageOr(error, "Couldn't change your presence.");
}

export default function PresenceDialog({ onClose }: { onClose: () => void }) {
  const engine = useEngine();
  // The mode in force and not the stored one: a "dnd" whose time is over opens the dialog on
  // "auto".
  const current = useAppState(({ me }) =>
    effectivePresenceMode(me?.presenceMode, me?.presenceUntil, Date.now()),
  );
  // Only the first render takes `current` as the start. A later change of the user's record
  // doesn't move the card they have picked.
  const [mode, setMode] = useState(current);
  const saving = useAction(describeFailure);
  const save = (duration: number | null) =>
    void saving.run(async () => {
      // The time counts from the click, not from when the dialog was opened.
      const until = duration === null ? null : Date.now() + duration;
      // `current` tells setPresence that "do not disturb" is being left, so that it also ends the
      // pause that came with it.
      await setPresence(engine, mode, until, current === "dnd");
      onClose();
    });
  return (
    <ModalDialog
      title="Presence"
      onClose={onClose}
      footer={
        mode === "auto" && (
          <button type="button" className="button" disabled={saving.busy} onClick={() => save(null)}>
            Save
          </button>
        )
      }
    >
      <ErrorBanner text={saving.error} />
      <ChoiceCards label="How you appear" choices={CHOICES} chosen={mode} onChoose={setMode} />
      {mode !== "auto" && (
        <section className="dialog-choices" aria-label="For how long">
          <h3 className="field-label">For how long</h3>
          {PRESENCE_DURATIONS.map(({ label, ms }) => (
            <button
              key={label}
              type="button"
              className="button secondary"
              disabled={saving.busy}
              onClick={() => save(ms)}
            >
              {label}
            </button>
          ))}
        </section>
      )}
    </ModalDialog>
  );
}
