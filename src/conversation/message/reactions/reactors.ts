/** The people behind one emoji. */
import { useEffect } from "react";
import { ensureUsers } from "../../../application/engine/connection/people";
import type { AppState } from "../../../application/state/app-state";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { useCommunityMemberDisplay } from "../../../community/members/member-display";
import { type Translate, useText } from "../../../i18n/text";
import { useMessagePlace } from "../message-place";

export interface Reactor {
  id: string;
  me: boolean;
  name: string;
}

const MOST_NAMES = 8;

/** The user first. */
export function reactorsOf(
  userIds: readonly string[],
  ownId: string,
  users: AppState["users"],
  nicknames: ReadonlyMap<string, string>,
  text: Translate,
): Reactor[] {
  const nameOf = (id: string) =>
    nicknames.get(id) || users[id]?.displayName || users[id]?.username || text("react_someone");
  return [...new Set(userIds)]
    .map((id) => ({ id, me: id === ownId, name: id === ownId ? text("react_you") : nameOf(id) }))
    .sort((one, other) => Number(other.me) - Number(one.me));
}

/** Fetches who isn't known, and follows their names. */
export function useReactors(userIds: readonly string[]): Reactor[] {
  const engine = useEngine();
  const text = useText();
  const users = useAppState((state) => state.users);
  const { nicknames } = useCommunityMemberDisplay(useMessagePlace().orgId);
  useEffect(() => void ensureUsers(engine, userIds), [engine, userIds]);
  return reactorsOf(userIds, engine.device.userId, users, nicknames, text);
}

export function splitReactors(reactors: readonly Reactor[], most = MOST_NAMES): [Reactor[], number] {
  return [reactors.slice(0, most), Math.max(0, reactors.length - most)];
}
