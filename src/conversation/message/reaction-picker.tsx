/** All emoji that a message can be given, beside the button that asked for them. */
import type { KeyboardEvent } from "react";
import { react } from "../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import { FOCUSABLE_SELECTOR } from "../../application/ui/focus";
import { PopupMenu } from "../../application/ui/menu";
import { useCommunityExpressions } from "../../expressions/library/expression-lists";
import { EmojiPicker } from "../../expressions/picker";
import { useMessagePlace } from "./message-place";
import "./reaction-picker.css";

interface ReactionPickerProps {
  message: LocalMessage;
  anchor: HTMLElement;
  onClose: () => void;
}

export function ReactionPicker({ message, anchor, onClose }: ReactionPickerProps) {
  const engine = useEngine();
  const { orgId } = useMessagePlace();
  const community = useCommunityExpressions(orgId, true);
  const pick = (emoji: string) => {
    onClose();
    void react(engine, message, emoji);
  };
  const custom = (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps a key from the menu around it
    <div className="reaction-picker" onKeyDown={moveInside}>
      <EmojiPicker onPick={pick} community={community} />
    </div>
  );
  return (
    <PopupMenu
      anchor={anchor}
      entries={[{ custom }]}
      label="Reactions"
      align="end"
      onClose={onClose}
      onDone={onClose}
    />
  );
}

/** The Tab key closes a menu; here it first leads through what there is beside the emoji. */
function moveInside(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== "Tab") return;
  const elements = event.currentTarget.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR);
  const stops = [...elements].filter(({ tabIndex }) => tabIndex >= 0);
  if (event.target !== stops.at(event.shiftKey ? 0 : -1)) event.stopPropagation();
}
