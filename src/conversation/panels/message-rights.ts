/** What the user may do with the messages of a conversation. */
import { useMemo } from "react";
import { postingCapabilities, postingHold, postingStatus } from "../../application/messages/posting-rules";
import type { Conversation } from "../../application/records/conversations";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { useRedrawAt } from "../../application/ui/redraw-at";
import { useCommunityAccess } from "../../community/permissions/access";
import type { MessageRights } from "../message/message-place";

export function useMessageRights(conversation: Conversation): MessageRights {
  const { orgId } = conversation;
  const org = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId));
  const access = useCommunityAccess(conversation.type === "CHANNEL" ? orgId : null);
  const hasPermissions = useServerFeature("community-permissions");
  const abilities = useMemo(
    () => postingCapabilities(conversation, access, hasPermissions),
    [conversation, access, hasPermissions],
  );
  useRedrawAt(org?.lockedUntil);
  const hold = postingHold(org, abilities, Date.now())?.kind;
  return useMemo(() => {
    const { newReactions, moderate } = abilities;
    const status = postingStatus(conversation, org, Date.now());
    const react = status.react && hold !== "onboarding";
    const postNow = status.post && hold === undefined;
    return { post: status.post, postNow, react, addReactions: react && newReactions, moderate };
  }, [conversation, org, abilities, hold]);
}
