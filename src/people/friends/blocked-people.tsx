import * as v from "valibot";
import { UserSummary } from "../../../contract/people/people-records";
import { fetchUserProfile } from "../../application/api/people-api";
import type { Engine } from "../../application/engine/engine";
import { useEngine } from "../../application/state/engine-context";
import { useOnlineData } from "../../application/ui/data/online-data";
import { FailedState } from "../../application/ui/empty-state";
import { SkeletonRows } from "../../application/ui/skeleton";
import { fetchBlockedUsers, unblockUser } from "../privacy";
import { FriendGroup, type FriendsPlace } from "./friend-lists";
import { FriendRow } from "./friend-row";

/** Somebody whose profile can't be had any more can still be let in again. */
async function fetchBlocked(engine: Engine): Promise<UserSummary[]> {
  const ids = await fetchBlockedUsers(engine);
  return Promise.all(
    ids.map(async (id) => {
      const person = await fetchUserProfile(engine, id).catch(() => null);
      const { username = "", displayName = "Someone", avatarColor = 0 } = person ?? {};
      return v.parse(UserSummary, { id, username, displayName, avatarColor });
    }),
  );
}

export function BlockedPeople({ place }: { place: FriendsPlace }) {
  const engine = useEngine();
  const { data, error, reload } = useOnlineData(() => fetchBlocked(engine), [engine, place.revision]);
  if (!data) return error ? <FailedState onRetry={reload} /> : <SkeletonRows count={3} />;
  const shown = data.filter(place.matches);
  return (
    <FriendGroup place={place} title="Blocked" count={shown.length} emptyText="You haven't blocked anyone.">
      {shown.map((person) => (
        <FriendRow key={person.id} person={person} line="Blocked" isBlocked>
          <button
            type="button"
            className="button secondary small"
            aria-label={`Unblock ${person.displayName}`}
            disabled={place.busy}
            onClick={() =>
              place.run(() => unblockUser(engine, person.id), `${person.displayName} is unblocked.`)
            }
          >
            Unblock
          </button>
        </FriendRow>
      ))}
    </FriendGroup>
  );
}
