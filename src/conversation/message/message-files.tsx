/** The files of a message, drawn by the area of files and media. */
import type { ComponentType } from "react";
import { react } from "../../application/engine/own-changes";
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import type { AttachmentRef } from "../../media/attachment-ref";
import type { Speaker } from "../timeline/speakers";
import { useMessagePlace } from "./message-place";
import { QUICK_REACTIONS } from "./quick-reactions";

export interface MessageAttachmentsProps {
  message: LocalMessage;
  refs: readonly AttachmentRef[];
  /** What the viewer of a picture says and offers beside it. */
  viewer: {
    sender: string;
    at: number;
    text: string;
    quick: readonly string[];
    /** The emoji that the user has reacted with. */
    reacted: readonly string[];
    onReact: ((emoji: string) => void) | null;
  };
}

const MessageAttachments = null as ComponentType<MessageAttachmentsProps> | null;

export function MessageFiles({ message, speaker }: { message: LocalMessage; speaker: Speaker }) {
  const engine = useEngine();
  const { rights } = useMessagePlace();
  const { attachments, sortTs, text, reactions } = message;
  if (!MessageAttachments || attachments.length === 0) return null;
  const { userId } = engine.device;
  const reacted = Object.keys(reactions).filter((emoji) => reactions[emoji]?.includes(userId));
  const onReact = rights.addReactions ? (emoji: string) => void react(engine, message, emoji) : null;
  const viewer = { sender: speaker.name, at: sortTs, text, quick: QUICK_REACTIONS, reacted, onReact };
  return <MessageAttachments message={message} refs={attachments} viewer={viewer} />;
}
