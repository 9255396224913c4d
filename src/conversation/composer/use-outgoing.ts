/** How anything goes out from a composer: as an answer to what is answered there, or in its thread. */
import { useEffect, useRef, useState } from "react";
import { setTyping } from "../../application/engine/connection/typing";
import { sendText, type TextOptions } from "../../application/engine/messages/compose";
import type { LocalMessage } from "../../application/messages/local-message";
import { richFallbackText } from "../../application/messages/rich/build";
import type { RichContent } from "../../application/messages/rich-content";
import { errorMessageOr } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { UploadCancelled } from "../../media/transfers/transfer-rules";

const FAILED = "Couldn't send.";

interface OutgoingOptions {
  conversationId: string;
  threadRoot?: string;
  replyTo: LocalMessage | null;
  onCancelReply: () => void;
}

type ReplyOptions = Pick<TextOptions, "replyTo" | "threadRoot">;

export interface Outgoing {
  /** 0 before the first. */
  lastSentAt: number;
  /** Answers whether it went out. A failure is told to the user. */
  send(post: (options: ReplyOptions) => Promise<unknown>, failure?: string): Promise<boolean>;
  /** A message that is a thing of its own, such as a poll. The text is for those who can't show it. */
  sendRich(rich: RichContent, failure?: string, text?: string): Promise<boolean>;
}

export function useOutgoing(options: OutgoingOptions): Outgoing {
  const { conversationId, threadRoot, replyTo, onCancelReply } = options;
  const engine = useEngine();
  const [lastSentAt, setLastSentAt] = useState(0);
  const answered = replyTo?.id;
  const latestAnswered = useRef(answered);
  useEffect(() => {
    latestAnswered.current = answered;
  }, [answered]);

  const send: Outgoing["send"] = async (post, failure = FAILED) => {
    try {
      await post({ replyTo: answered, threadRoot });
    } catch (error) {
      // The user's own wish is no failure.
      if (!(error instanceof UploadCancelled)) engine.notice("error", errorMessageOr(error, failure));
      return false;
    }
    if (!threadRoot) setLastSentAt(Date.now());
    // While this one went out, the user may have turned to another message.
    if (answered && latestAnswered.current === answered) onCancelReply();
    setTyping(engine, conversationId, false);
    return true;
  };
  const sendRich: Outgoing["sendRich"] = (rich, failure, text = richFallbackText(rich)) =>
    send((reply) => sendText(engine, conversationId, text, { ...reply, rich }), failure);
  return { lastSentAt, send, sendRich };
}
