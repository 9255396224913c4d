/** The people whom this account meets: fetched when they first turn up, and kept as the service tells of changes. */
import type { ServerMessage } from "../../../../contract/messages/message-records";
import { ApiError } from "../../api/api";
import { fetchUserProfile } from "../../api/people-api";
import { mergeUserRecord } from "../../state/state-changes";
import { type Engine, type EngineArea, engineMemory } from "../engine";
import { renameSender } from "../reading/conversation-summaries";
import { SerialChains } from "../serial-chains";
import { bumpRevision } from "./change-notices";
import { hearOwnPresence, refreshOwnUser } from "./own-user";
import { hearPresence, updateSince } from "./presences";
import { SharedLoads } from "./shared-load";
import { untilAnswered } from "./until-answered";

const fetches = engineMemory(() => new SharedLoads<void>());
/** Nobody goes by these ids any more. */
const nobody = engineMemory(() => new Set<string>());
const reviews = engineMemory(() => ({ chain: new SerialChains(), begun: new Set<string>() }));

/** Somebody who can't be fetched shows without a name until the next time. */
export async function ensureUser(engine: Engine, userId: string): Promise<void> {
  const known = engine.state.get().users[userId];
  if (known?.online === null) reviewUser(engine, userId);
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
  const { chain, begun } = reviews(engine);
  if (begun.has(userId)) return;
  begun.add(userId);
  void chain.run("", async () => {
    if (engine.state.get().users[userId]?.online !== null) return;
    await addUser(engine, userId).catch(() => begun.delete(userId));
  });
}

async function addUser(engine: Engine, userId: string): Promise<void> {
  const began = performance.now();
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

async function userUpdated(engine: Engine, userId: string): Promise<void> {
  engine.directory.invalidateUser(userId);
  if (userId === engine.device.userId) {
    void refreshOwnUser(engine);
    bumpRevision(engine, "accountRev");
  } else if (engine.state.get().users[userId]) {
    await untilAnswered(engine, () => addUser(engine, userId)).catch(() => {});
  }
  bumpRevision(engine, "profilesRev");
}

export const PEOPLE: EngineArea = {
  frames: {
    "user.updated": (engine, { userId }) => void userUpdated(engine, userId),
    "devices.changed": (engine, { userId }) => {
      engine.directory.invalidateUser(userId);
      if (userId === engine.device.userId) bumpRevision(engine, "accountRev");
    },
    presence: (engine, { userId, online, presence }) => {
      hearPresence(engine, userId, online, presence);
      if (userId === engine.device.userId)
        void hearOwnPresence(engine, online ? (presence ?? "online") : "offline");
    },
    "connections.updated": (engine) => bumpRevision(engine, "connectionsRev"),
  },
};
