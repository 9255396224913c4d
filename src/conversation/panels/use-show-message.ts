/** Leads from a panel to a message in the conversation beside it. */
import { useState } from "react";
import { describeFailedJump, jumpToMessage } from "../../application/navigation/jump-to-message";
import { navigateTo, parseRoute, useRoute } from "../../application/navigation/routes";
import { useEngine } from "../../application/state/engine-context";
import { PHONE_LAYOUT_QUERY } from "../../application/ui/viewport";

/** There the panel lies over the conversation. */
const COVERED_QUERY = `(max-width: 860px), ${PHONE_LAYOUT_QUERY}`;

export interface ShowMessage {
  /** Why the last message can't be shown. */
  warning: string | null;
  show(messageId: string): Promise<void>;
}

export function useShowMessage(conversationId: string): ShowMessage {
  const engine = useEngine();
  const { section } = useRoute();
  const [warning, setWarning] = useState<string | null>(null);
  const show = async (messageId: string) => {
    setWarning(null);
    try {
      const isShown = await jumpToMessage(engine, conversationId, messageId);
      if (isShown && window.matchMedia(COVERED_QUERY).matches && !isThreadOpen()) {
        navigateTo({ section, conversationId });
      }
    } catch (failure) {
      const gone = "That message isn't loaded in this conversation any more.";
      setWarning(describeFailedJump(failure, gone));
    }
  };
  return { warning, show };
}

/** A reply is shown there, in the place of the panel that led to it. */
const isThreadOpen = () => parseRoute(window.location.pathname).panel === "thread";
