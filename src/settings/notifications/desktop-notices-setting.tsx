/** Whether the system shows notices of messages and calls. The browser, or the desktop app, has to allow them. */
import { openDesktopSettings } from "../../application/navigation/desktop-settings";
import { updatePreferences, usePreferences } from "../../application/preferences/prefs";
import { Setting, SwitchSetting } from "../../application/ui/settings/setting";
import type { LabelKey } from "../../i18n/catalog/keys";
import { useText } from "../../i18n/text";
import type { NoticePermission } from "./use-notice-permission";

const HINTS: Readonly<Record<NoticePermission, LabelKey>> = {
  unsupported: "nt_desktop_unsupported",
  denied: "nt_desktop_blocked",
  default: "nt_desktop_sub",
  granted: "nt_desktop_sub",
};

/** Once allowed, notices stay off only where the user has turned them off. */
async function turnNotices(on: boolean): Promise<void> {
  if (on && Notification.permission === "default") await Notification.requestPermission();
  const isOn = on && Notification.permission === "granted";
  updatePreferences({ notifications: isOn, notifyChoice: isOn ? "on" : "off" });
}

export function DesktopNoticesSetting({ permission }: { permission: NoticePermission }) {
  const text = useText();
  const { notifications } = usePreferences();
  const isPossible = permission === "granted" || permission === "default";
  if (permission === "denied" && window.vantroDesktop) {
    return (
      <Setting title={text("nt_desktop")} hint="Off for this computer. Allow them in the desktop settings.">
        <button type="button" className="button secondary small" onClick={openDesktopSettings}>
          {text("desktop_desktop_settings")}
        </button>
      </Setting>
    );
  }
  return (
    <SwitchSetting
      title={text("nt_desktop")}
      hint={text(HINTS[permission])}
      on={notifications && isPossible}
      disabled={!isPossible}
      onChange={(on) => void turnNotices(on)}
    />
  );
}
