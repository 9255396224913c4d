import { useCallback, useEffect, useMemo, useRef } from "react";
import type { LocalMessage } from "../../application/messages/local-message";
import { isCommunityChannel } from "../../application/messages/posting-rules";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { useActiveRoleChoices } from "../../community/roles/known-roles";
import type { MessagePlace, MessageRights } from "../message/message-place";
import type { RowMarks } from "./timeline-rows";

export interface TimelinePlaceProps {
  conversationId: string;
  /** Shows this thread only. */
  threadRoot?: string;
  rights: MessageRights;
  onReply?: (message: LocalMessage) => void;
  onThread?: (message: LocalMessage) => void;
  onReview?: (conversationId: string) => void;
}

export type SetMarks = (change: (marks: RowMarks) => RowMarks) => void;

/** Stays the same while the user's rights do: everything in the rows that offers something hangs on it. */
export function useTimelinePlace(
  { conversationId, threadRoot, rights, onReply, onThread, onReview }: TimelinePlaceProps,
  jump: (messageId: string) => void,
  setMarks: SetMarks,
): Omit<MessagePlace, "pickReaction"> {
  const orgId = useAppState(({ conversations }) => {
    const conversation = conversations[conversationId];
    return conversation && isCommunityChannel(conversation) ? conversation.orgId : null;
  });
  const roles = useActiveRoleChoices(useServerFeature("community-permissions") ? orgId : null);
  const latest = useRef({ onReply, onThread, onReview, jump });
  useEffect(() => {
    latest.current = { onReply, onThread, onReview, jump };
  });
  const edit = useCallback(
    (messageId: string | null) => setMarks((marks) => ({ ...marks, editing: messageId })),
    [setMarks],
  );
  const translated = useCallback(
    (messageId: string, translation: string | null) =>
      setMarks((marks) => {
        const translations = new Map(marks.translations);
        if (translation === null) translations.delete(messageId);
        else translations.set(messageId, translation);
        return { ...marks, translations };
      }),
    [setMarks],
  );
  const { post, postNow, react, addReactions, startThreads, moderate, moderateThreads } = rights;
  const canReply = onReply !== undefined;
  const canThread = onThread !== undefined && threadRoot === undefined;
  return useMemo(
    () => ({
      conversationId,
      orgId,
      roleNames: roles.map(({ name }) => name),
      rights: { post, postNow, react, addReactions, startThreads, moderate, moderateThreads },
      reply: canReply ? (message) => latest.current.onReply?.(message) : null,
      openThread: canThread ? (message) => latest.current.onThread?.(message) : null,
      jumpTo: (messageId) => latest.current.jump(messageId),
      review: () => latest.current.onReview?.(conversationId),
      edit,
      translated,
    }),
    [
      conversationId,
      orgId,
      roles,
      post,
      postNow,
      react,
      addReactions,
      startThreads,
      moderate,
      moderateThreads,
      canReply,
      canThread,
      edit,
      translated,
    ],
  );
}
