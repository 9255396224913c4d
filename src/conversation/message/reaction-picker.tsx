/** The emoji that a message can be given, beside the button that asked for them. */
import type { ComponentType } from "react";
import { react } from "../../application/engine/own-changes";
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import { PopupMenu } from "../../application/ui/menu";
import { QuickReactions } from "./quick-reaction-row";

/** Offers all emoji, and in a community its own. */
const EmojiPicker = null as ComponentType<{ onPick: (emoji: string) => void }> | null;

export const hasEmojiPicker = EmojiPicker !== null;

interface ReactionPickerProps {
  message: LocalMessage;
  anchor: HTMLElement;
  onClose: () => void;
}

export function ReactionPicker({ message, anchor, onClose }: ReactionPickerProps) {
  const engine = useEngine();
  const pick = (emoji: string) => {
    onClose();
    void react(engine, message, emoji);
  };
  const custom = EmojiPicker ? <EmojiPicker onPick={pick} /> : <QuickReactions onPick={pick} />;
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
