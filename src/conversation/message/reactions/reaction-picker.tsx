/** All emoji that a message can be given, beside the button that asked for them. */
import { react } from "../../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../../application/messages/local-message";
import { useEngine } from "../../../application/state/engine-context";
import { EmojiMenu } from "../../../expressions/emoji/emoji-menu";
import { useMessagePlace } from "../message-place";

interface ReactionPickerProps {
  message: LocalMessage;
  anchor: HTMLElement;
  onClose: () => void;
}

export function ReactionPicker({ message, ...menu }: ReactionPickerProps) {
  const engine = useEngine();
  const { orgId } = useMessagePlace();
  const pick = (emoji: string) => void react(engine, message, emoji);
  return <EmojiMenu {...menu} label="Reactions" orgId={orgId} onPick={pick} />;
}
