/** Lets a browser hear of messages while no page of the app is open. */
import { useState } from "react";
import { getRuntimeConfig } from "../../application/api/config";
import {
  activePushConfig,
  disablePush,
  isPushSupported,
  needsHomeScreenForPush,
  pushStatus,
  registerPush,
} from "../../application/notifications/push";
import { PushError } from "../../application/notifications/push-client";
import { isPushRegistered } from "../../application/notifications/push-registration";
import {
  canShowNotices,
  NOTICES_IMPOSSIBLE,
  showNotification,
} from "../../application/notifications/show-notification";
import { usePreferences } from "../../application/preferences/prefs";
import { ReadableError } from "../../application/readable-error";
import { isStandalone } from "../../application/start/install-prompt";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Card } from "../../application/ui/settings/settings-card";
import type { NoticePermission } from "./use-notice-permission";
import "./background-push-row.css";

/**
 * The keys are tied to what pushStatus can return, so a status added there without a text here
 * fails the type check.
 */
const PUSH_STATUS_TEXTS: Readonly<Record<ReturnType<typeof pushStatus>, string>> = {
  unsupported:
    "This computer can't receive notifications while Vantro is closed. You'll still get them while it's open.",
  insecure: "Background notifications need Vantro on a secure (https) address.",
  "not-offered":
    "This server doesn't send background notifications yet. You'll get them while Vantro is open.",
  "not-configured": "Background notifications aren't set up yet. You'll get them while Vantro is open.",
  denied: "Notifications are off for this computer. Allow them in Desktop settings, then come back here.",
  "needs-permission": "Turn on Desktop notifications above first.",
  off: "Turn on Desktop notifications above to get them while Vantro is closed too.",
  registering: "Turning on…",
  failed: "Background notifications couldn't be turned on.",
  "needs-registration": "Get notified of messages and calls even when Vantro isn't open.",
  on: "On: this computer is notified of messages and calls even when Vantro is closed. Message text is shown only inside Vantro.",
};
/**
 * Takes the place of the "unsupported" text where adding the app to the Home Screen would help.
 */
const NEEDS_HOME_SCREEN =
  "On iPhone and iPad (iOS 16.4 or later): add Vantro to your Home Screen (Share › Add to Home Screen), open it from there, then turn this on. In Safari itself, notifications come while Vantro is open.";

/**
 * Only a PushError carries a message meant for the user. Whatever else is thrown is reported as a
 * failure to reach the server, so a new kind of failure needs a PushError to be told apart.
 */
function describeFailure(error: unknown): string {
  return error instanceof PushError ? error.message : "Couldn't reach the server. Try again.";
}

/**
 * Works out one status from the browser, the server, the configuration, the permission and the
 * last attempt, then derives the text and the buttons from it. The test button doesn't depend on
 * that status: it needs only the granted permission and the notifications preference.
 */
export function BackgroundPushRow({ permission }: { permission: NoticePermission }) {
  const engine = useEngine();
  const serverOffers = useServerFeature("push-fcm");
  const { notifications } = usePreferences();
  // Read once for this device when the row mounts. After that, only a successful turn changes it.
  const [isRegistered, setRegistered] = useState(() => isPushRegistered(engine.device.deviceId));
  // Kept apart from the test action below because its error and busy state feed the status. With
  // one shared action, a failed test notice would show up as a failure to turn on background
  // notifications.
  const attempt = useAction(describeFailure);
  const test = useAction();
  // pushStatus gets "denied" for a permission of "unsupported"; whether the browser can do push at
  // all is passed separately as supported. A null firebase configuration counts as not configured.
  const status = pushStatus({
    supported: isPushSupported(),
    secure: window.isSecureContext,
    serverOffers,
    configured: getRuntimeConfig().firebase !== null,
    permission: permission === "unsupported" ? "denied" : permission,
    enabled: notifications,
    registered: isRegistered,
    busy: attempt.busy,
    error: attempt.error !== null,
  });
  // Looked at only once the status is "unsupported", so the Home Screen hint can't replace the
  // text of another status.
  const needsHomeScreen =
    status === "unsupported" &&
    needsHomeScreenForPush(navigator.userAgent, isStandalone(), navigator.maxTouchPoints);

  // Serves both directions, so turning on and turning off share one busy state and one error.
  const turn = (on: boolean) =>
    void attempt.run(async () => {
      await (on ? registerPush(engine, { force: true }) : disablePush(engine));
      // Comes after the await so that a failure leaves the flag as it was. If the first turn(true)
      // throws, isRegistered stays false, the status becomes "failed" and the button reads "Try
      // again"; when the next one succeeds, the flag turns true and the status "on".
      setRegistered(on);
    });
  // The status alone isn't enough: without an active push configuration there is nothing to
  // register with, so the button is left out while the status text stays.
  const canTurnOn =
    (status === "needs-registration" || status === "failed") && activePushConfig(engine) !== null;
  // There is room for one error. If both actions have failed, the one from turning on or off is
  // shown and the test's is held back.
  return (
    <Card title="When Vantro is closed">
      <p className="faint" role="status">
        {needsHomeScreen ? NEEDS_HOME_SCREEN : PUSH_STATUS_TEXTS[status]}
      </p>
      <ErrorBanner text={attempt.error ?? test.error} />
      <div className="background-push-buttons">
        {canTurnOn && (
          <button type="button" className="button small" disabled={attempt.busy} onClick={() => turn(true)}>
            {status === "failed" ? "Try again" : "Turn on"}
          </button>
        )}
        {status === "on" && (
          <button
            type="button"
            className="button secondary small"
            disabled={attempt.busy}
            onClick={() => turn(false)}
          >
            Turn off on this computer
          </button>
        )}
        {permission === "granted" && notifications && (
          <button
            type="button"
            className="button secondary small"
            disabled={attempt.busy}
            onClick={() => test.run(showTestNotice)}
          >
            Send a test notification
          </button>
        )}
      </div>
    </Card>
  );
}

async function showTestNotice(): Promise<void> {
  // Asked first because nothing is read back from showNotification below. Throwing hands the
  // reason to the test action, whose error the banner shows.
  if (!(await canShowNotices())) throw new ReadableError(NOTICES_IMPOSSIBLE);
  showNotification({
    title: "Vantro",
    body: "Notifications work on this computer.",
    tag: "vantro-test",
    href: "/settings/notifications",
  });
}
