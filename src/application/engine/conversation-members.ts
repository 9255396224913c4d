/** Everybody in a conversation, for whoever shows them, and whoever looks for one of them. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { UserSummary } from "../../../contract/people/people-records";
import { fetchConversationMembers } from "../api/conversation-api";
import { serviceCache } from "../state/service-cache";
import { addPeople } from "../state/state-changes";
import { updateSince } from "./connection/presences";
import type { Engine } from "./engine";

const CROWD = 1000;

/** Among so many, somebody comes, goes or changes all the time, and each time all of them would be loaded again. */
export function freshAmong(people: number): number | undefined {
  return people > CROWD ? 60_000 : undefined;
}

export const conversationMembers = serviceCache<readonly UserSummary[]>({
  async load(engine, conversationId) {
    const began = performance.now();
    const members = await fetchConversationMembers(engine, conversationId);
    updateSince(engine, began, (state) => addPeople(state, members));
    return members;
  },
  // Their roles in the community may have changed.
  follows: "communitiesRev",
  freshMs: (members) => freshAmong(members.length),
});

export async function membersOf(engine: Engine, conversationId: string): Promise<readonly UserSummary[]> {
  const conversation = engine.state.get().conversations[conversationId];
  return (conversation && listedMembers(conversation)) ?? conversationMembers(engine).fetch(conversationId);
}

/** Large conversations leave their members out: then null. */
export function listedMembers({ members, memberCount }: Conversation): readonly UserSummary[] | null {
  return members && memberCount <= members.length ? members : null;
}
