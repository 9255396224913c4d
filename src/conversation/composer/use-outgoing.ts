/** How anything goes out from a composer: as an answer to what is answered there, or in its thread. */
import { useState } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { setTyping } from "../../application/engine/connection/typing";
import { sendText, type TextOptions } from "../../application/engine/messages/compose";
import type { LocalMessage } from "../../application/messages/local-message";
import { richFallbackText } from "../../application/messages/rich/build";
import type { RichContent } from "../../application/messages/rich-content";
import { errorMessageOr } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { UploadCancelled } from "../../media/transfers/transfer-rules";
import { hasSlowMode } from "./open-notes";
import { writingIn } from "./writing";

const FAILED = "Couldn't send.";

interface OutgoingOptions {
  conversation: Conversation;
  threadRoot?: string;
  replyTo: LocalMessage | null;
  onCancelReply: () => void;
}

type ReplyOptions = Pick<TextOptions, "replyTo" | "threadRoot">;

export interface Outgoing {
  /** Where slow mode counts from it; 0 before the first. */
  lastSentAt: number;
  /** What is answered goes with what is being sent: what is written from now on is no answer to it. */
  takeAnswered(): LocalMessage | null;
  /** It wasn't answered after all. */
  answerAgain(answered: LocalMessage | null): void;
  /** Answers whether it went out. A failure is told to the user, who then answers the same message as before. */
  send(
    post: (options: ReplyOptions) => Promise<unknown>,
    failure?: string,
    answered?: LocalMessage | null,
  ): Promise<boolean>;
  /** A message that is a thing of its own, such as a poll. The text is for those who can't show it. */
  sendRich(rich: RichContent, failure?: string, text?: string): Promise<boolean>;
}

export function useOutgoing(options: OutgoingOptions): Outgoing {
  const { conversation, threadRoot, replyTo, onCancelReply } = options;
  const { id: conversationId } = conversation;
  const engine = useEngine();
  const [lastSentAt, setLastSentAt] = useState(0);
  const takeAnswered = () => {
    if (replyTo) onCancelReply();
    return replyTo;
  };
  const answerAgain = (answered: LocalMessage | null) => {
    const writing = writingIn(engine, conversationId, threadRoot);
    // The user may have turned to another message meanwhile.
    if (answered && !writing.answered) writing.answer(answered);
  };
  const send: Outgoing["send"] = async (post, failure = FAILED, answered = takeAnswered()) => {
    try {
      await post({ replyTo: answered?.id, threadRoot });
    } catch (error) {
      answerAgain(answered);
      // The user's own wish is no failure.
      if (!(error instanceof UploadCancelled)) engine.notice("error", errorMessageOr(error, failure));
      return false;
    }
    if (!threadRoot && hasSlowMode(conversation)) setLastSentAt(Date.now());
    setTyping(engine, conversationId, false);
    return true;
  };
  const sendRich: Outgoing["sendRich"] = (rich, failure, text = richFallbackText(rich)) =>
    send((reply) => sendText(engine, conversationId, text, { ...reply, rich }), failure);
  return { lastSentAt, takeAnswered, answerAgain, send, sendRich };
}
