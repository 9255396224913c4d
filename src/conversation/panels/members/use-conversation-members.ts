/** Everybody in a conversation. The people themselves stand in the state, where each follows their own changes. */
import { useCallback } from "react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import type { UserSummary } from "../../../../contract/people/people-records";
import { conversationMembers } from "../../../application/engine/conversation-members";
import { useEngine } from "../../../application/state/engine-context";
import { useServed } from "../../../application/state/use-served";

/** What the conversation and its community add to a person. */
export type Membership = Pick<UserSummary, "id" | "role" | "orgRole">;

interface ConversationMembers {
  /** Null until they are known. */
  members: readonly Membership[] | null;
  /** Why they aren't. */
  error: string | null;
  reload: () => void;
}

export function useConversationMembers({ id }: Conversation): ConversationMembers {
  const engine = useEngine();
  const { value: members, error } = useServed(conversationMembers, id);
  const reload = useCallback(() => {
    void conversationMembers(engine).refresh(id);
  }, [engine, id]);
  return { members, error: members ? null : error, reload };
}
