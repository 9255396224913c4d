/** The people whom this account meets: fetched when they first turn up, and kept as the service tells of changes. */
import type { ServerMessage } from "../../../../contract/messages/message-records";
import { ApiError } from "../../api/api";
import { fetchUserProfile } from "../../api/people-api";
import { mergeUserRecord } from "../../state/state-changes";
import { type Engine, type EngineArea, engineMemory } from "../engine";
import { renameSender } from "../reading/conversation-summaries";
import { readingPlace } from "../reading/reading-place";
import { SerialChains } from "../serial-chains";
import { bumpRevision } from "./change-notices";
import { ownUserTold } from "./own-user";
import { refreshConversationsLater } from "./places";
import { hearPresence, updateSince } from "./presences";
import { ChangedThings, SharedLoads, TOLD_TOGETHER_MS } from "./shared-load";
import { untilAnswered } from "./until-answered";

const fetches = engineMemory(() => new SharedLoads<void>());
/** Nobody goes by these ids any more. */
const nobody = engineMemory(() => new Set<string>());
const reviews = engineMemory(() => ({
  chain: new SerialChains(),
  begun: new Set<string>(),
  /** They have changed since they were asked for. */
  outdated: new Set<string>(),
}));
const changed = engineMemory(
  (engine) => new ChangedThings((ids) => loadChanged(engine, ids), TOLD_TOGETHER_MS),
);

/** Each is a request. When more people change at once, only those in sight are asked for at once. */
const MOST_ASKED = 20;

/** Somebody who can't be fetched shows without a name until the next time. */
export async function ensureUser(engine: Engine, userId: string): Promise<void> {
  const known = engine.state.get().users[userId];
  if (known?.online === null || reviews(engine).outdated.has(userId)) reviewUser(engine, userId);
  if (known || nobody(engine).has(userId)) return;
  await fetches(engine)
    .join(userId, () => addUser(engine, userId))
    .catch((error) => {
      if (error instanceof ApiError && error.status === 404) nobody(engine).add(userId);
    });
}

export async function ensureUsers(engine: Engine, userIds: Iterable<string>): Promise<void> {
  await Promise.all([...new Set(userIds)].map((userId) => ensureUser(engine, userId)));
}

/** Whoever has sent these. Webhooks bring their names along, and nobody goes by their ids. */
export function ensureSenders(engine: Engine, messages: readonly ServerMessage[]): Promise<void> {
  const people = messages.filter(({ payload }) => payload.webhook == null);
  return ensureUsers(
    engine,
    people.map(({ senderUserId }) => senderUserId),
  );
}

/**
 * Known from an earlier time alone: by now they may have another name, or no account. There can be many of them, and
 * nobody waits for the answer, so they are asked for one after another, and once.
 */
function reviewUser(engine: Engine, userId: string): void {
  const { chain, begun, outdated } = reviews(engine);
  if (begun.has(userId)) return;
  begun.add(userId);
  void chain.run("", async () => {
    if (engine.state.get().users[userId]?.online !== null && !outdated.has(userId)) return;
    await addUser(engine, userId).catch(() => {
      begun.delete(userId);
      outdated.add(userId);
    });
  });
}

async function addUser(engine: Engine, userId: string): Promise<void> {
  const began = performance.now();
  reviews(engine).outdated.delete(userId);
  const user = await fetchUserProfile(engine, userId);
  const before = engine.state.get().users[userId]?.displayName;
  updateSince(engine, began, (state) => {
    const known = state.users[userId];
    const notificationsPaused = user.notificationsPaused ?? known?.notificationsPaused ?? null;
    const next = mergeUserRecord({ ...user, notificationsPaused }, known);
    return { ...state, users: { ...state.users, [userId]: next } };
  });
  if (before !== undefined && before !== user.displayName) await renameSender(engine, before);
}

function userUpdated(engine: Engine, userId: string): void {
  engine.directory.invalidateUser(userId);
  if (userId === engine.device.userId) {
    ownUserTold(engine);
    bumpRevision(engine, "accountRev");
  } else if (engine.state.get().users[userId]) void changed(engine).told(userId);
  bumpRevision(engine, "profilesRev");
}

async function loadChanged(engine: Engine, ids: readonly string[]): Promise<void> {
  const asked = ids.length > MOST_ASKED ? inSight(engine, new Set(ids)) : ids;
  if (asked !== ids) {
    // The others follow with the list of all conversations, and when the user meets them again.
    const { begun, outdated } = reviews(engine);
    for (const id of ids) {
      begun.delete(id);
      outdated.add(id);
    }
    refreshConversationsLater(engine);
  }
  await Promise.allSettled(asked.map((id) => untilAnswered(engine, () => addUser(engine, id))));
}

/** Who has written last in the open conversation. */
function inSight(engine: Engine, ids: ReadonlySet<string>): readonly string[] {
  const { conversationId } = readingPlace(engine);
  const shown = engine.state.get().messages[conversationId ?? ""]?.items ?? [];
  const senders = shown.map(({ senderUserId }) => senderUserId).filter((id) => ids.has(id));
  return [...new Set(senders.reverse())].slice(0, MOST_ASKED);
}

export const PEOPLE: EngineArea = {
  frames: {
    "user.updated": (engine, { userId }) => userUpdated(engine, userId),
    "devices.changed": (engine, { userId }) => {
      engine.directory.invalidateUser(userId);
      if (userId === engine.device.userId) bumpRevision(engine, "accountRev");
    },
    presence: (engine, { userId, online, presence }) => {
      hearPresence(engine, userId, online, presence);
      // Another device may have chosen it. What is told says neither "invisible" nor how long it lasts.
      if (userId === engine.device.userId) ownUserTold(engine);
    },
    "connections.updated": (engine) => bumpRevision(engine, "connectionsRev"),
  },
};
