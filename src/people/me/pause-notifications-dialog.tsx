/*
 * Lets the user silence notifications for a fixed time, or end a pause that is running. The
 * choices and the Resume button go through one `pause` function, which sends the end to the server
 * and then closes the dialog. A failure appears in the banner above the choices, and the buttons
 * are disabled while a request is under way.
 */
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { getDateFormatters } from "../../i18n/dates";
import { pauseNotificationsUntil } from "../presence";
import { describeOwnChange } from "./describe-own-change";
import { notificationPauseEnd, PAUSE_ENDS } from "./own-status";
import "./own-dialogs.css";

export default function PauseNotificationsDialog({ onClose }: { onClose: () => void }) {
  const engine = useEngine();
  // 0 stands for "no pause": it is never later than now, so the banner stays away.
  const pausedUntil = useAppState(({ me }) => me?.notificationsPausedUntil ?? 0);
  const saving = useAction(describeOwnChange);
  // A time starts or moves the pause, null ends it. The promise is dropped on purpose, as the
  // outcome is read from `saving`.
  const pause = (until: number | null) =>
    void saving.run(async () => {
      // Closing comes after the wait: a rejected request skips it, and the dialog stays open with
      // the choices at hand.
      await pauseNotificationsUntil(engine, until);
      onClose();
    });
  return (
    <ModalDialog title="Pause notifications" onClose={onClose}>
      <p className="muted">Messages still arrive; your devices stay quiet. Calls still ring.</p>
      <ErrorBanner text={saving.error} />
      {pausedUntil > Date.now() && (
        <div className="banner own-dialogs-paused">
          <span>Notifications paused until {formatPauseEnd(pausedUntil)}</span>
          <button
            type="button"
            className="button secondary small"
            disabled={saving.busy}
            onClick={() => pause(null)}
          >
            Resume
          </button>
        </div>
      )}
      <div className="dialog-choices">
        {PAUSE_ENDS.map(([end, label]) => (
          <button
            key={end}
            type="button"
            className="button secondary"
            disabled={saving.busy}
            onClick={() => pause(notificationPauseEnd(end))}
          >
            {label}
          </button>
        ))}
      </div>
    </ModalDialog>
  );
}

/**
 * The weekday is needed because a pause can end on another day, as "tomorrow, 9:00" does.
 */
function formatPauseEnd(time: number): string {
  const { weekday, time: clock } = getDateFormatters();
  return `${weekday.format(time)}, ${clock.format(time)}`;
}
