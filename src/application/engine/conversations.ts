/** The conversations of the account: fetched one by one where the list hasn't brought them, opened and joined. */
import { type Conversation, ConversationAnswer } from "../../../contract/conversations/conversation-records";
import { ApiError } from "../api/api";
import { path } from "../api/path";
import { otherDmMember } from "../lists/conversation-names";
import type { AppState } from "../state/app-state";
import { addPeople, forgetCallIn } from "../state/state-changes";
import { keepUnchanged } from "../state/unchanged";
import { announcedCalls } from "./connection/announced-calls";
import { loadChannels, refreshConversations, tellEntered } from "./connection/places";
import { conversationChanges } from "./connection/record-changes";
import { ChangedThings, SharedLoads, TOLD_TOGETHER_MS } from "./connection/shared-load";
import { untilAnswered } from "./connection/until-answered";
import { conversationMembers } from "./conversation-members";
import { type Engine, type EngineArea, engineMemory } from "./engine";

/** So many channels of one community are asked for together. */
const SEVERAL = 3;
/** The list of all conversations is long, but not as long as so many answers. */
const MANY = 20;

const MOST_TRIES = 3;

const memory = engineMemory((engine) => ({
  fetches: new SharedLoads<Conversation | null>(),
  /** They are asked for in a moment. */
  changed: new ChangedThings((ids) => loadChanged(engine, ids), TOLD_TOGETHER_MS),
}));

/** Null for a conversation that the user can't see. */
export async function ensureConversation(engine: Engine, id: string): Promise<Conversation | null> {
  return engine.state.get().conversations[id] ?? (await fetchConversation(engine, id));
}

/** The service has opened it for the user, and answered with it: it shows at once. */
export function enterConversation(engine: Engine, conversation: Conversation): string {
  const { id } = conversation;
  if (!Object.hasOwn(engine.state.get().conversations, id)) {
    engine.state.update((state) => withConversation(state, conversation));
    tellEntered(engine, [conversation]);
  }
  return id;
}

export function fetchConversation(engine: Engine, id: string): Promise<Conversation | null> {
  return memory(engine).fetches.join(id, async () => {
    for (let tries = 1; ; tries += 1) {
      const began = performance.now();
      const conversation = await askFor(engine, id);
      const isKnown = Object.hasOwn(engine.state.get().conversations, id);
      if (conversationChanges(engine).hasSince(began, id)) {
        // It has changed while the service was answering. Where that doesn't end, each answer is news.
        const isAskedAgain = memory(engine).changed.has(id);
        if (!isAskedAgain || (!isKnown && tries < MOST_TRIES)) continue;
      } else memory(engine).changed.delete(id);
      engine.state.update((state) =>
        conversation ? withConversation(state, conversation) : withoutConversation(state, id),
      );
      if (conversation?.joined && !isKnown) tellEntered(engine, [conversation]);
      return conversation;
    }
  });
}

async function askFor({ api }: Engine, id: string): Promise<Conversation | null> {
  try {
    return (await api.json("GET", path`/v1/conversations/${id}`, ConversationAnswer)).conversation;
  } catch (error) {
    if (error instanceof ApiError && (error.status === 404 || error.status === 403)) return null;
    throw error;
  }
}

function withConversation(state: AppState, conversation: Conversation): AppState {
  const conversations = { ...state.conversations, [conversation.id]: conversation };
  return {
    ...addPeople(state, conversation.members ?? []),
    conversations: keepUnchanged(state.conversations, conversations),
    calls: keepUnchanged(state.calls, { ...state.calls, ...announcedCalls([conversation], state.calls) }),
  };
}

function withoutConversation(state: AppState, id: string): AppState {
  if (!(id in state.conversations)) return state;
  const { [id]: _, ...conversations } = state.conversations;
  return forgetCallIn({ ...state, conversations }, id);
}

/** The user has ended it, or left it. */
export function forgetConversation(engine: Engine, id: string): void {
  conversationChanges(engine).note(id);
  engine.state.update((state) => withoutConversation(state, id));
}

/**
 * Carries out a change that is answered with the conversation, which shows at once. When others have changed it at the
 * same moment, it is asked for again.
 */
export async function changeConversation(
  engine: Engine,
  change: () => Promise<Conversation>,
): Promise<Conversation> {
  const began = performance.now();
  const conversation = await change();
  if (conversationChanges(engine).hasSince(began, conversation.id)) {
    await conversationChanged(engine, conversation.id);
  } else {
    conversationChanges(engine).note(conversation.id);
    engine.state.update((state) => withConversation(state, conversation));
  }
  return conversation;
}

/** Never fails: it stays as it was. */
export async function conversationChanged(engine: Engine, id: string): Promise<void> {
  conversationChanges(engine).note(id);
  await memory(engine).changed.again(id);
}

async function loadChanged(engine: Engine, changed: readonly string[]): Promise<void> {
  const { conversations } = engine.state.get();
  const communities = new Map<string | null, string[]>();
  for (const id of changed) {
    const orgId = conversations[id]?.orgId ?? null;
    communities.set(orgId, [...(communities.get(orgId) ?? []), id]);
  }
  const loads = [...communities].flatMap(([orgId, ids]): (() => Promise<unknown>)[] => {
    if (orgId !== null && ids.length >= SEVERAL) return [() => loadChannels(engine, orgId)];
    if (ids.length >= MANY) return [() => refreshConversations(engine)];
    return ids.map((id) => () => fetchConversation(engine, id));
  });
  await Promise.all(loads.map((load) => untilAnswered(engine, load)));
}

/** Answers its id. One that exists opens at once. */
export async function openDirectConversation(engine: Engine, userId: string): Promise<string> {
  const known = Object.values(engine.state.get().conversations).find(
    (conversation) => otherDmMember(conversation, engine.device.userId)?.id === userId,
  );
  if (known) return known.id;
  const { conversation } = await engine.api.json("POST", "/v1/conversations/dm", ConversationAnswer, {
    body: { userId },
  });
  return enterConversation(engine, conversation);
}

export const CONVERSATIONS: EngineArea = {
  frames: {
    "conv.updated": (engine, { conversationId }) => {
      conversationMembers(engine).markStale(conversationId);
      engine.directory.invalidateConversation(conversationId);
      conversationChanges(engine).note(conversationId);
      void memory(engine).changed.told(conversationId);
    },
  },
};
