/** The conversations of the account: fetched one by one where the list hasn't brought them, opened and joined. */
import { ApiError } from "../api/api";
import { fetchConversationMembers, requestToJoin } from "../api/conversation-api";
import { path } from "../api/path";
import { Conversation } from "../records/conversations";
import type { UserSummary } from "../records/people";
import { record } from "../records/reading";
import type { AppState } from "../state/app-state";
import { addPeople, removeCommunity } from "../state/state-changes";
import { keepUnchanged } from "../state/unchanged";
import { refreshAfterChange, refreshAll } from "./connection/refresh";
import { SharedLoads } from "./connection/shared-load";
import { type Engine, type EngineArea, engineMemory } from "./engine";

const ConversationAnswer = record({ conversation: Conversation });

const fetches = engineMemory(() => new SharedLoads<Conversation | null>());
/** The members of conversations that came without a whole list. */
const members = engineMemory(() => new Map<string, Promise<UserSummary[]>>());

/** Null for a conversation that the user can't see. */
export async function ensureConversation(engine: Engine, id: string): Promise<Conversation | null> {
  return engine.state.get().conversations[id] ?? (await fetchConversation(engine, id));
}

export function fetchConversation(engine: Engine, id: string): Promise<Conversation | null> {
  return fetches(engine).join(id, async () => {
    try {
      const { conversation } = await engine.api.json(
        "GET",
        path`/v1/conversations/${id}`,
        ConversationAnswer,
      );
      engine.state.update((state) => withConversation(state, conversation));
      return conversation;
    } catch (error) {
      if (!(error instanceof ApiError) || (error.status !== 404 && error.status !== 403)) throw error;
      engine.state.update((state) => withoutConversation(state, id));
      return null;
    }
  });
}

function withConversation(state: AppState, conversation: Conversation): AppState {
  const conversations = { ...state.conversations, [conversation.id]: conversation };
  return {
    ...addPeople(state, conversation.members ?? []),
    conversations: keepUnchanged(state.conversations, conversations),
  };
}

function withoutConversation(state: AppState, id: string): AppState {
  if (!(id in state.conversations)) return state;
  const { [id]: _, ...conversations } = state.conversations;
  return { ...state, conversations };
}

/** Answers the id also when the conversation has become invisible to the user meanwhile. */
export async function openDirectConversation(engine: Engine, userId: string): Promise<string> {
  const { conversation } = await engine.api.json("POST", "/v1/conversations/dm", ConversationAnswer, {
    body: { userId },
  });
  await ensureConversation(engine, conversation.id);
  return conversation.id;
}

export async function joinConversation(engine: Engine, conversationId: string): Promise<void> {
  await requestToJoin(engine, conversationId);
  await refreshAfterChange(engine);
}

export async function membersOf(engine: Engine, conversationId: string): Promise<readonly UserSummary[]> {
  const conversation = engine.state.get().conversations[conversationId];
  if (conversation?.members && conversation.memberCount <= conversation.members.length) {
    return conversation.members;
  }
  const known = members(engine).get(conversationId);
  if (known) return known;
  const fetched = fetchConversationMembers(engine, conversationId);
  members(engine).set(conversationId, fetched);
  // The next one who asks tries again.
  fetched.catch(() => members(engine).delete(conversationId));
  return fetched;
}

export const CONVERSATIONS: EngineArea = {
  frames: {
    // The queue's items behind it must not wait for the refresh.
    hello: (engine) => void refreshAll(engine),
    "conv.updated": async (engine, { conversationId }) => {
      members(engine).delete(conversationId);
      engine.directory.invalidateConversation(conversationId);
      await fetchConversation(engine, conversationId);
    },
    "org.updated": (engine) => {
      members(engine).clear();
      return refreshAfterChange(engine);
    },
    "org.deleted": ({ state }, { orgId }) => state.update((current) => removeCommunity(current, orgId)),
  },
};
