/** The people whom this account meets: fetched when they first turn up, and kept as the service tells of changes. */
import { ApiError } from "../../api/api";
import { fetchUserProfile } from "../../api/people-api";
import { mergeUserRecord } from "../../state/state-changes";
import { type Engine, type EngineArea, engineMemory } from "../engine";
import { bumpRevision } from "./change-notices";
import { hearOwnPresence, refreshOwnUser } from "./own-user";
import { hearPresence, updateSince } from "./presences";
import { SharedLoads } from "./shared-load";

const fetches = engineMemory(() => new SharedLoads<void>());
/** Nobody goes by these ids any more, or a webhook speaks under them. */
const nobody = engineMemory(() => new Set<string>());

/** Somebody who can't be fetched shows without a name until the next time. */
export async function ensureUser(engine: Engine, userId: string): Promise<void> {
  if (engine.state.get().users[userId] || nobody(engine).has(userId)) return;
  await fetches(engine)
    .join(userId, () => addUser(engine, userId))
    .catch((error) => {
      if (error instanceof ApiError && error.status === 404) nobody(engine).add(userId);
    });
}

export async function ensureUsers(engine: Engine, userIds: Iterable<string>): Promise<void> {
  await Promise.all([...new Set(userIds)].map((userId) => ensureUser(engine, userId)));
}

async function addUser(engine: Engine, userId: string): Promise<void> {
  const began = performance.now();
  const user = await fetchUserProfile(engine, userId);
  updateSince(engine, began, (state) => {
    const known = state.users[userId];
    const notificationsPaused = user.notificationsPaused ?? known?.notificationsPaused ?? null;
    const next = mergeUserRecord({ ...user, notificationsPaused }, known);
    return { ...state, users: { ...state.users, [userId]: next } };
  });
}

async function userUpdated(engine: Engine, userId: string): Promise<void> {
  engine.directory.invalidateUser(userId);
  if (userId === engine.device.userId) void refreshOwnUser(engine);
  else if (engine.state.get().users[userId]) await addUser(engine, userId).catch(() => {});
  bumpRevision(engine, "profilesRev");
}

export const PEOPLE: EngineArea = {
  frames: {
    "user.updated": (engine, { userId }) => userUpdated(engine, userId),
    "devices.changed": ({ directory }, { userId }) => directory.invalidateUser(userId),
    presence: (engine, { userId, online, presence }) => {
      hearPresence(engine, userId, online, presence);
      if (userId === engine.device.userId)
        void hearOwnPresence(engine, online ? (presence ?? "online") : "offline");
    },
    "connections.updated": (engine) => bumpRevision(engine, "connectionsRev"),
  },
};
