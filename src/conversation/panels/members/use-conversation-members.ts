/** Everybody in a conversation. The people themselves stand in the state, where each follows their own changes. */
import { fetchConversationMembers } from "../../../application/api/conversation-api";
import { type Engine, engineMemory } from "../../../application/engine/engine";
import { failWith } from "../../../application/readable-error";
import type { Conversation } from "../../../application/records/conversations";
import type { UserSummary } from "../../../application/records/people";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { mergeUserRecord } from "../../../application/state/state-changes";
import { keepUnchanged } from "../../../application/state/unchanged";
import { useOnlineData } from "../../../application/ui/online-data";

/** What the conversation and its community add to a person. */
export type Membership = Pick<UserSummary, "id" | "role" | "orgRole">;

interface ConversationMembers {
  /** Null until they are known. */
  members: readonly Membership[] | null;
  /** Why they aren't. */
  error: string | null;
  reload: () => void;
}

/** Whoever comes back to a conversation finds its members there. */
const known = engineMemory(() => new Map<string, readonly Membership[]>());

export function useConversationMembers({ id, orgId, memberCount }: Conversation): ConversationMembers {
  const engine = useEngine();
  // While the service is away, people come and go unnoticed.
  const isAway = useAppState(({ synced, connection }) => synced && connection !== "online");
  // With a new record of the community, roles may have changed too.
  const org = useAppState(({ orgs }) => orgs.find((one) => one.id === orgId));
  const { error, reload } = useOnlineData(
    async () => isAway || loadMembers(engine, id),
    [engine, id, memberCount, org, isAway],
  );
  const members = known(engine).get(id) ?? null;
  return { members, error: members ? null : error, reload };
}

async function loadMembers(engine: Engine, conversationId: string): Promise<void> {
  const members = await fetchConversationMembers(engine, conversationId).catch(
    failWith("Couldn't load members"),
  );
  engine.state.update((state) => {
    const { users } = state;
    const changed = members.flatMap((member) => {
      const before = users[member.id];
      const next = keepUnchanged(before, mergeUserRecord(member, before));
      return next === before ? [] : [[member.id, next] as const];
    });
    return changed.length > 0 ? { ...state, users: { ...users, ...Object.fromEntries(changed) } } : state;
  });
  known(engine).set(
    conversationId,
    members.map(({ id, role, orgRole }) => ({ id, role, orgRole })),
  );
}
