import { Smile, SmilePlus } from "lucide-react";
import { react } from "../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { useText } from "../../i18n/text";
import { useMessagePlace } from "../message/message-place";
import { QuickReactions } from "../message/reactions/quick-reaction-row";
import { ReactionsDialog } from "../message/reactions/reactions-dialog";
import { isAnswerable } from "../message/text-message";
import type { ShowMessageDialog } from "../message-dialogs/message-dialog";

/** The way to all other emoji opens where the menu hung. */
export function useQuickReactionEntries(
  message: LocalMessage,
  anchor: HTMLElement,
  close: () => void,
): MenuGroup {
  const engine = useEngine();
  const text = useText();
  const { rights, pickReaction } = useMessagePlace();
  const pick = (emoji: string) => {
    close();
    void react(engine, message, emoji);
  };
  const pickOther = () => {
    close();
    pickReaction(message, anchor);
  };
  const more = {
    label: text("msg_add_reaction"),
    icon: <SmilePlus size={18} aria-hidden />,
    onSelect: pickOther,
  };
  return [
    isAnswerable(message) && rights.addReactions && { custom: <QuickReactions onPick={pick} more={more} /> },
  ];
}

/** Who has reacted, and how. */
export function useReactorEntries({ reactions }: LocalMessage, show: ShowMessageDialog): MenuGroup {
  const text = useText();
  return [
    Object.values(reactions).some((userIds) => userIds.length > 0) && {
      label: text("react_dialog_title"),
      icon: Smile,
      onSelect: () => show(ReactionsDialog),
    },
  ];
}
