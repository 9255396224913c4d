/** Taking a message elsewhere: its words, its link, or all of it. */
import { Copy, Hash, Link } from "lucide-react";
import type { LocalMessage } from "../../application/messages/local-message";
import { usePreferences } from "../../application/preferences/prefs";
import { useEngine } from "../../application/state/engine-context";
import { copyAndTell, copyText } from "../../application/ui/clipboard";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { useText } from "../../i18n/text";
import { ForwardArrow } from "../message/arrows";
import { copyMessageLink, isShareableMessage } from "../message/message-link";
import { isTextMessage } from "../message/text-message";
import type { ShowMessageDialog } from "../message-dialogs/message-dialog";

export const ForwardDialog = lazyDialog(() => import("../message-dialogs/forward-dialog"));

export function useForwardEntries(message: LocalMessage, show: ShowMessageDialog): MenuGroup {
  const text = useText();
  return [
    isTextMessage(message) && {
      label: text("msg_forward_dots"),
      icon: ForwardArrow,
      onSelect: () => show(ForwardDialog),
    },
  ];
}

export function useCopyTextEntries(message: LocalMessage): MenuGroup {
  const text = useText();
  return [
    isTextMessage(message) &&
      message.text !== "" && {
        label: text("msg_copy_text"),
        icon: Copy,
        onSelect: () => void copyText(message.text),
      },
  ];
}

export function useCopyLinkEntries(message: LocalMessage): MenuGroup {
  const engine = useEngine();
  const text = useText();
  return [
    isTextMessage(message) &&
      isShareableMessage(message) && {
        label: text("msg_copy_link"),
        icon: Link,
        onSelect: () => void copyMessageLink(engine, message),
      },
  ];
}

/** For those who build on the service. */
export function useCopyIdEntries({ id }: LocalMessage): MenuGroup {
  const engine = useEngine();
  const { builderMode } = usePreferences();
  return [
    builderMode && {
      label: "Copy message ID",
      icon: Hash,
      onSelect: () => void copyAndTell(engine, id, "Message ID copied."),
    },
  ];
}
