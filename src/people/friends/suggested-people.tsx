/*
 * Draws two lists of people whom the user could befriend, as rows of a FriendGroup.
 * SuggestedPeople shows those whom the service suggests and also puts them into the shared state,
 * while KnownPeople asks for no suggestions and picks from the users whom that state already
 * holds. Both fetch again when the engine or place.revision changes, and both filter with
 * place.matches. Requests go out through the same AddButton, which hands its work and the words
 * for success to place.run.
 */
import type { UserSummary } from "../../../contract/people/people-records";
import { updateSince } from "../../application/engine/connection/presences";
import type { Engine } from "../../application/engine/engine";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { addPeople } from "../../application/state/state-changes";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { SkeletonRows } from "../../application/ui/skeleton";
import { pluralize } from "../../i18n/pluralize";
import {
  type ConnectionList,
  connectionStateWith,
  fetchSuggestedPeople,
  requestConnection,
  type SuggestedPerson,
} from "../connections";
import { blockUser, fetchBlockedUsers } from "../privacy";
import { FriendGroup, type FriendsPlace } from "./friend-lists";
import { FriendRow } from "./friend-row";

/**
 * Bounds the rows that KnownPeople draws, not its count: with 250 matches, count is 250 and 100
 * rows are made.
 */
const MOST_SHOWN = 100;

function communitiesInCommonText(count: number): string {
  return pluralize(count, "community in common", "communities in common");
}

/** Names and pictures are drawn in the look of the people whom the page knows. */
async function meetSuggestedPeople(engine: Engine): Promise<SuggestedPerson[]> {
  // Read before the request goes out, so the time passed to updateSince covers the whole wait.
  // Read after the await, it would miss whatever changed in the state meanwhile.
  const began = performance.now();
  const suggested = await fetchSuggestedPeople(engine);
  const people = suggested.map(({ user }) => user);
  updateSince(engine, began, (state) => addPeople(state, people));
  return suggested;
}

export function SuggestedPeople({ place }: { place: FriendsPlace }) {
  const engine = useEngine();
  // The fetch itself doesn't use place.revision; it stands in the list so that a new revision
  // loads the suggestions again.
  const { data, error } = useOnlineData(() => meetSuggestedPeople(engine), [engine, place.revision]);
  // Data is tested before the error, so suggestions that are there stay on the page even if an
  // error comes with them.
  if (!data) {
    return error ? (
      <ErrorBanner text={`Suggestions couldn't be loaded. ${error}`} />
    ) : (
      <SkeletonRows count={6} />
    );
  }
  const shown = data.filter(({ user }) => place.matches(user));
  return (
    <FriendGroup
      place={place}
      title="People you may know"
      count={shown.length}
      emptyText="No suggestions yet. People who share communities with you and let themselves be suggested show here."
    >
      {shown.map(({ user, sharedCommunities }) => (
        <FriendRow
          key={user.id}
          person={user}
          line={communitiesInCommonText(sharedCommunities)}
          onMessage={() => place.message(user)}
        >
          <AddButton person={user} label="Add friend" place={place} />
        </FriendRow>
      ))}
    </FriendGroup>
  );
}

interface AddButtonProps {
  person: UserSummary;
  label: string;
  place: FriendsPlace;
}

/**
 * The spoken label joins both parts, as in "Add friend Ada", because the visible text is the same
 * on each row. All rows share place.busy, so one running action disables the buttons of the others
 * too.
 */
function AddButton({ person: { id, displayName }, label, place }: AddButtonProps) {
  const engine = useEngine();
  return (
    <button
      type="button"
      className="button secondary small"
      aria-label={`${label} ${displayName}`}
      disabled={place.busy}
      onClick={() =>
        place.run(() => requestConnection(engine, { userId: id }), `Friend request sent to ${displayName}.`)
      }
    >
      {label}
    </button>
  );
}

/** For a service that suggests nobody: whom this device has met. */
export function KnownPeople({ list, place }: { list: ConnectionList; place: FriendsPlace }) {
  const engine = useEngine();
  const users = useAppState((state) => state.users);
  const { data: blocked } = useOnlineData(() => fetchBlockedUsers(engine), [engine, place.revision]);
  // The username test comes early because the records are merely cast to UserSummary, for
  // place.matches and for the rows. Somebody with a connection in any state but "none" is left
  // out. Until the block list has loaded, blocked is undefined and its test lets everybody pass.
  const shown = Object.values(users).filter(
    (person) =>
      person.username !== "" &&
      person.id !== engine.device.userId &&
      connectionStateWith(list, person.id) === "none" &&
      !blocked?.includes(person.id) &&
      place.matches(person as UserSummary),
  ) as UserSummary[];
  // The request sits in the callback that place.ask receives, so choosing "Block" in the menu
  // opens the question and sends nothing by itself.
  const block = ({ id, displayName }: UserSummary) => {
    const text = "Their messages are dropped before they reach you, and they aren't told.";
    place.ask({ title: `Block ${displayName}?`, text, confirm: "Block", danger: true }, () =>
      place.run(() => blockUser(engine, id), `${displayName} is blocked.`),
    );
  };
  return (
    <FriendGroup
      place={place}
      title="From your communities"
      count={shown.length}
      emptyText="No one to suggest yet. People you share communities and groups with show here."
    >
      {shown.slice(0, MOST_SHOWN).map((person) => (
        <FriendRow
          key={person.id}
          person={person}
          onMessage={() => place.message(person)}
          menu={[
            {
              label: "Block",
              danger: true,
              onSelect: () => block(person),
            },
          ]}
        >
          <AddButton person={person} label="Add" place={place} />
        </FriendRow>
      ))}
    </FriendGroup>
  );
}
