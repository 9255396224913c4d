/** The system notices of this account, in as many words as the user allows. */
import { getPreferences } from "../prefs";
import { routePath } from "../routes";

/** `database` tells whose account it is when several are saved here. */
export function showMessageNotice(
  title: string,
  body: string,
  conversationId: string,
  database: string,
): void {
  const { notifications, notificationText, messageSound } = getPreferences();
  if (!notifications || document.hasFocus()) return;
  void window.vantroDesktop
    ?.notify({
      title: notificationText ? title : "Vantro",
      body: notificationText ? body : "New message",
      tag: `${database}:${conversationId}`,
      href: routePath({ section: "home", conversationId }),
      silent: !messageSound,
    })
    .catch(() => {});
}
