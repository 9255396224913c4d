/** What draws the user's attention in this browser, where it stands for the whole account, and what others see. */
import { PageFrame, PageSection } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import { useText } from "../../i18n/text";
import { PreferenceSwitch } from "../preference-settings";
import { BackgroundPushRow } from "./background-push-row";
import { DesktopNoticesSetting } from "./desktop-notices-setting";
import { NotificationOverview } from "./notification-overview";
import { SoundCard } from "./sound-card";
import { useNoticePermission } from "./use-notice-permission";

/**
 * Keeps no settings itself: each switch names the preference field that it changes, and
 * `SoundCard` and `NotificationOverview` get what they show without props.
 */
export default function NotificationsPage({ title }: { title: string }) {
  const text = useText();
  // Read once here and handed to both the desktop setting and the background push row, so that the
  // two can't disagree. Besides the browser's three answers it can be "unsupported", where the
  // window has no `Notification`. The hook updates it when the browser reports a change; where the
  // permission can't be queried, it stays as it was at mount.
  const permission = useNoticePermission();
  return (
    <PageFrame title={title}>
      <Card>
        <DesktopNoticesSetting permission={permission} />
        <PreferenceSwitch field="notificationText" title={text("nt_text")} hint={text("nt_text_sub")} />
        <PreferenceSwitch field="groupNotifications" title={text("nt_groups")} hint={text("nt_groups_sub")} />
        <PreferenceSwitch field="messageSound" title={text("nt_sound")} hint={text("nt_sound_sub")} />
        <PreferenceSwitch field="callRingtone" title={text("nt_ring")} hint={text("nt_ring_sub")} />
      </Card>
      <SoundCard />
      <BackgroundPushRow permission={permission} />
      <NotificationOverview />
      <PageSection title={text("nt_conversations")}>
        <Card>
          <PreferenceSwitch field="readReceipts" title={text("nt_receipts")} hint={text("nt_receipts_sub")} />
          <PreferenceSwitch field="typing" title={text("nt_typing")} hint={text("nt_typing_sub")} />
        </Card>
      </PageSection>
    </PageFrame>
  );
}
