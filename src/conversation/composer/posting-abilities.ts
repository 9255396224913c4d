/** What the user may post in an open conversation, what holds them back there, and which roles they can call. */
import { useMemo } from "react";
import type { Org } from "../../../contract/communities/community-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { type ComposerNotice, useComposerNotice } from "../../application/engine/messages/composer-notice";
import {
  isCommunityChannel,
  type PostingCapabilities,
  type PostingHold,
  postingCapabilities,
  postingHold,
} from "../../application/messages/posting-rules";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { useCommunityAccess } from "../../community/permissions/access";
import { useMentionableRoles } from "./mentions/mentionable-roles";
import type { MentionableRole } from "./mentions/mentions";
import { useNowUntil } from "./use-now";

export interface PostingAbilities {
  abilities: PostingCapabilities;
  hold: PostingHold | null;
  /** Why the last message was refused. */
  note: ComposerNotice | null;
  roles: readonly MentionableRole[];
}

export function usePostingAbilities(conversation: Conversation): PostingAbilities {
  const { org, abilities } = usePostingCapabilities(conversation);
  const hasRolePermissions = useServerFeature("community-permissions");
  const now = useNowUntil(org?.lockedUntil ?? 0);
  return {
    abilities,
    hold: postingHold(org, abilities, now),
    note: useComposerNotice(conversation.id),
    roles: useMentionableRoles(hasRolePermissions && org ? org.id : null, abilities.mentionAnyRole),
  };
}

/** With the community of a channel, which may hold back everybody for now. */
export function usePostingCapabilities(conversation: Conversation): {
  org: Org | undefined;
  abilities: PostingCapabilities;
} {
  const orgId = isCommunityChannel(conversation) ? conversation.orgId : null;
  const org = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId));
  const access = useCommunityAccess(orgId);
  const hasRolePermissions = useServerFeature("community-permissions");
  const abilities = useMemo(
    () => postingCapabilities(conversation, access, hasRolePermissions),
    [conversation, access, hasRolePermissions],
  );
  return { org, abilities };
}
