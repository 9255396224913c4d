/** What the user may do with the messages of a conversation. */
import { useMemo } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { postingHold, postingStatus } from "../../application/messages/posting-rules";
import { useRedrawAt } from "../../application/ui/redraw-at";
import { usePostingCapabilities } from "../composer/posting-abilities";
import type { MessageRights } from "../message/message-place";

export function useMessageRights(conversation: Conversation): MessageRights {
  const { org, abilities } = usePostingCapabilities(conversation);
  useRedrawAt(org?.lockedUntil);
  const hold = postingHold(org, abilities, Date.now())?.kind;
  return useMemo(() => {
    const { newReactions, threads, moderate, moderateThreads } = abilities;
    const status = postingStatus(conversation, org, Date.now());
    const react = status.react && hold !== "onboarding";
    const postNow = status.post && hold === undefined;
    return {
      post: status.post,
      postNow,
      react,
      addReactions: react && newReactions,
      startThreads: postNow && threads,
      moderate,
      moderateThreads,
    };
  }, [conversation, org, abilities, hold]);
}
