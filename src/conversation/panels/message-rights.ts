/** What the user may do with the messages of a conversation. */
import { useMemo } from "react";
import { postingCapabilities, postingStatus } from "../../application/messages/posting-rules";
import type { Conversation } from "../../application/records/conversations";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { useCommunityAccess } from "../../community/permissions/access";
import type { MessageRights } from "../message/message-place";

export function useMessageRights(conversation: Conversation): MessageRights {
  const { orgId } = conversation;
  const org = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId));
  const access = useCommunityAccess(conversation.type === "CHANNEL" ? orgId : null);
  const hasPermissions = useServerFeature("community-permissions");
  return useMemo(() => {
    const { post, react } = postingStatus(conversation, org, Date.now());
    const { newReactions, moderate } = postingCapabilities(conversation, access, hasPermissions);
    return { post, react, addReactions: react && newReactions, moderate };
  }, [conversation, org, access, hasPermissions]);
}
