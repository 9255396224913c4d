/** Whether the system shows notices of messages and calls. The browser, or the desktop app, has to allow them. */
import { useEffect, useState } from "react";
import { canShowNotices, NOTICES_IMPOSSIBLE } from "../../application/notifications/show-notification";
import { updatePreferences, usePreferences } from "../../application/preferences/prefs";
import { DesktopSettingsButton } from "../../application/ui/links/desktop-settings-button";
import { Setting, SwitchSetting } from "../../application/ui/settings/setting";
import { useText } from "../../i18n/text";
import type { NoticePermission } from "./use-notice-permission";

/** Once allowed, notices stay off only where the user has turned them off. */
async function turnNotices(on: boolean): Promise<void> {
  // Only "default" leads to a question; a permission already granted or denied is used as it
  // stands.
  if (on && Notification.permission === "default") await Notification.requestPermission();
  // Read again after the await, as the answer may have changed it. If the user switches on and
  // then refuses the question, isOn is false and the preference is saved as off.
  const isOn = on && Notification.permission === "granted";
  updatePreferences({ notifications: isOn, notifyChoice: isOn ? "on" : "off" });
}

/**
 * A denied permission can't be asked for again from the page, so a button to the settings stands
 * in for the switch.
 */
export function DesktopNoticesSetting({ permission }: { permission: NoticePermission }) {
  const text = useText();
  const { notifications } = usePreferences();
  // Starts as true so that the warning doesn't flash up before the answer is there. If the check
  // fails, it stays true and the ordinary hint is kept.
  const [isShown, setShown] = useState(true);
  useEffect(() => void canShowNotices().then(setShown, () => {}), []);
  if (permission === "denied") {
    return (
      <Setting title={text("nt_desktop")} hint={text("nt_desktop_blocked")}>
        <DesktopSettingsButton part="behavior" />
      </Setting>
    );
  }
  // Where notices are unsupported, the switch is locked and shown as off, even if the stored
  // preference is on.
  const isPossible = permission !== "unsupported";
  return (
    <SwitchSetting
      title={text("nt_desktop")}
      hint={isShown ? text(isPossible ? "nt_desktop_sub" : "nt_desktop_unsupported") : NOTICES_IMPOSSIBLE}
      on={notifications && isPossible}
      disabled={!isPossible}
      onChange={(on) => void turnNotices(on)}
    />
  );
}
