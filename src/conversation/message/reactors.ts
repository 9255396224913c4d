/** The people behind one emoji. */
import { useEffect } from "react";
import { ensureUsers } from "../../application/engine/people";
import type { AppState } from "../../application/state/app-state";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useText } from "../../i18n/text";

export interface Reactor {
  id: string;
  me: boolean;
  name: string;
}

const MOST_NAMES = 8;

/** The user first. Who isn't known is fetched, and followed, only while `open`. */
export function useReactors(userIds: readonly string[], open: boolean): Reactor[] {
  const engine = useEngine();
  const text = useText();
  const ownId = engine.device.userId;
  // Hundreds of closed chips stand in a timeline, and none of them should hear of every presence.
  useAppState(open ? selectUsers : selectNothing);
  const { users } = engine.state.get();
  useEffect(() => {
    if (open) void ensureUsers(engine, userIds);
  }, [engine, userIds, open]);
  return [...new Set(userIds)]
    .map((id) => {
      const user = users[id];
      const name = user?.displayName || user?.username || text("react_someone");
      return { id, me: id === ownId, name: id === ownId ? text("react_you") : name };
    })
    .sort((one, other) => Number(other.me) - Number(one.me));
}

const selectUsers = ({ users }: AppState) => users;
const selectNothing = () => null;

export function splitReactors(reactors: readonly Reactor[], most = MOST_NAMES): [Reactor[], number] {
  return [reactors.slice(0, most), Math.max(0, reactors.length - most)];
}
