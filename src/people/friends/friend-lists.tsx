/*
 * Draws the friends who are online, all friends, and the pending requests in both directions, as
 * groups of FriendRow. The three lists take the same fetched ConnectionList and narrow it with
 * place.matches before counting, so a heading gives the number of rows below it. They hold no
 * state of their own: what a button does goes back to the page through FriendsPlace, where run
 * carries out a change and ask puts a question before it. Who is online is read from the app's
 * state, because the fetched list doesn't follow people as they come and go.
 */
import { Check, X } from "lucide-react";
import type { ReactElement } from "react";
import type { UserSummary } from "../../../contract/people/people-records";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import type { Question } from "../../application/ui/dialogs/question";
import { StillList } from "../../application/ui/lists/still-list";
import type { MenuEntry } from "../../application/ui/menus/menu";
import { useText } from "../../i18n/text";
import { acceptConnection, type ConnectionList, removeConnection } from "../connections";
import { FriendRow, isFriendOnline } from "./friend-row";

/** What every tab of the friends' page can do. */
export interface FriendsPlace {
  /** Grows with what has changed. */
  revision: number;
  /**
   * Disables what changes a connection: removing, accepting, declining and cancelling. Writing to
   * a friend stays possible meanwhile.
   */
  busy: boolean;
  /** Whether what is searched for means this person. */
  matches: (person: UserSummary) => boolean;
  /**
   * Decides which words an empty group shows, since a search can empty a group that has people in
   * it.
   */
  isSearched: boolean;
  /**
   * Without success the step ends with no message, as it does for removals here.
   */
  run: (step: () => Promise<unknown>, success?: string) => void;
  /** Asks before something that isn't easily undone. */
  ask: (question: Question, act: () => void) => void;
  /**
   * Takes the whole person, and isn't wrapped in run by the rows here.
   */
  message: (person: UserSummary) => void;
}

interface FriendGroupProps {
  place: FriendsPlace;
  title: string;
  count: number;
  emptyText: string;
  children: readonly ReactElement[];
}

/**
 * While a search is on, "No one matches." takes the place of emptyText, which would otherwise tell
 * somebody with friends that they have none. The count stays in the heading at 0, as in "All
 * friends — 0".
 */
export function FriendGroup({ place, title, count, emptyText, children }: FriendGroupProps) {
  return (
    <section aria-label={title}>
      <h2 className="group-heading">
        {title} — {count}
      </h2>
      <StillList
        className="plain-list"
        empty={<p className="muted">{place.isSearched ? "No one matches." : emptyText}</p>}
      >
        {children}
      </StillList>
    </section>
  );
}

/**
 * Shared by the online and the full list, so both say the same to somebody without friends.
 */
const NO_FRIENDS = "No friends yet. Add one by their username, or connect from a profile.";

interface FriendListProps {
  list: ConnectionList;
  place: FriendsPlace;
}

/**
 * Works in two steps: the ids of those online come from the app's state, then the fetched list is
 * narrowed to these ids and to the search.
 */
export function OnlineFriends({ list, place }: FriendListProps) {
  const text = useText();
  // The selector builds a new array at each call, so shallowEqual compares the ids in it. Without
  // it, any change of the state would look like a new list and draw the tab again. Somebody the
  // state doesn't know yet is read as an empty record, which counts as offline.
  const online = useAppState(
    ({ users }) => list.connected.filter(({ id }) => isFriendOnline(users[id] ?? {})).map(({ id }) => id),
    shallowEqual,
  );
  // Keeps the order of the fetched list. With ada, ben and eve connected, ada and eve online and a
  // search that matches eve alone, one row is left and the count is 1.
  const shown = list.connected.filter((person) => online.includes(person.id) && place.matches(person));
  const rows = useFriendRows(shown, place);
  // The empty text depends on the list before any narrowing, so having friends who are all away
  // isn't mistaken for having none.
  return (
    <FriendGroup
      place={place}
      title={text("people_online")}
      count={shown.length}
      emptyText={list.connected.length > 0 ? "Nobody's online right now." : NO_FRIENDS}
    >
      {rows}
    </FriendGroup>
  );
}

export function AllFriends({ list, place }: FriendListProps) {
  const shown = list.connected.filter(place.matches);
  const rows = useFriendRows(shown, place);
  return (
    <FriendGroup place={place} title="All friends" count={shown.length} emptyText={NO_FRIENDS}>
      {rows}
    </FriendGroup>
  );
}

/**
 * Uses a hook, so it has to be called on every render of a list, also when there are no people and
 * the result is an empty array.
 */
function useFriendRows(people: readonly UserSummary[], place: FriendsPlace): ReactElement[] {
  const engine = useEngine();
  return people.map((person) => {
    const title = `Remove ${person.displayName} from your friends?`;
    const question = { title, text: "They aren't told.", confirm: "Remove", danger: true };
    const menu: MenuEntry[] = [
      {
        label: "Remove friend",
        danger: true,
        disabled: place.busy,
        // The removal is handed over as a function and starts when the question calls it. Choosing
        // the menu entry alone changes nothing.
        onSelect: () => place.ask(question, () => place.run(() => removeConnection(engine, person.id))),
      },
    ];
    return <FriendRow key={person.id} person={person} menu={menu} onMessage={() => place.message(person)} />;
  });
}

/**
 * The search looks at the person inside a request, not at the request. Both directions are
 * narrowed separately, so one group can say that no one matches while the other has rows.
 */
export function PendingRequests({ list, place }: FriendListProps) {
  const engine = useEngine();
  const incoming = list.incoming.filter(({ user }) => place.matches(user));
  const outgoing = list.outgoing.filter(({ user }) => place.matches(user));
  // Declining a request and cancelling one are the same call with the other person's id. No
  // success text is given: the row that goes away after the refresh is the answer.
  const remove = (id: string) => place.run(() => removeConnection(engine, id));
  return (
    <>
      <FriendGroup
        place={place}
        title="Waiting for you"
        count={incoming.length}
        emptyText="No requests waiting for you."
      >
        {incoming.map(({ user }) => {
          // The titles are the same in all rows, so the labels below carry the name to tell the
          // buttons apart for a screen reader.
          const { id, displayName } = user;
          return (
            <FriendRow key={id} person={user} line="Wants to connect">
              <button
                type="button"
                className="icon-button friends-round yes"
                aria-label={`Accept ${displayName}`}
                title="Accept"
                disabled={place.busy}
                onClick={() =>
                  place.run(() => acceptConnection(engine, id), `You're connected with ${displayName}.`)
                }
              >
                <Check size={18} aria-hidden />
              </button>
              <button
                type="button"
                className="icon-button friends-round"
                aria-label={`Decline ${displayName}`}
                title="Decline"
                disabled={place.busy}
                onClick={() => remove(id)}
              >
                <X size={18} aria-hidden />
              </button>
            </FriendRow>
          );
        })}
      </FriendGroup>
      <FriendGroup place={place} title="Sent" count={outgoing.length} emptyText="No requests sent.">
        {outgoing.map(({ user }) => (
          <FriendRow key={user.id} person={user} line="Request sent">
            <button
              type="button"
              className="icon-button friends-round"
              aria-label={`Cancel the request to ${user.displayName}`}
              title="Cancel"
              disabled={place.busy}
              onClick={() => remove(user.id)}
            >
              <X size={18} aria-hidden />
            </button>
          </FriendRow>
        ))}
      </FriendGroup>
    </>
  );
}
