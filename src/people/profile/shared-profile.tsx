/** Sending somebody's profile as a card in a message, and that card. */
import { UserRound } from "lucide-react";
import { useState } from "react";
import type { ContactCard } from "../../../contract/messages/message-payload";
import { textFinder } from "../../../contract/text/searching";
import { contactFromUser } from "../../application/messages/rich/people-places";
import type { AppState } from "../../application/state/app-state";
import { useAppState } from "../../application/state/engine-context";
import { selector } from "../../application/state/selector";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { SearchField } from "../../application/ui/forms/search-field";
import { UserPhotoAvatar } from "../../application/ui/pictures/user-photos";
import { openProfileCard } from "./open-profile";
import "./shared-profile.css";

/**
 * Limits the rows drawn, not the search: the cut comes after the filter, so a match far down the
 * alphabet is still found.
 */
const MOST_SHOWN = 50;

/**
 * Object.values makes a new array, so sorting it in place leaves the app state as it was.
 */
const peopleByName = selector(["users"], ({ users }) =>
  Object.values(users).sort((one, other) => one.displayName.localeCompare(other.displayName)),
);

/**
 * Only the fields that a row and the card need, so a whole user record fits as well.
 */
type Person = Pick<AppState["users"][string], "id" | "displayName" | "username" | "avatarColor" | "photoRev">;

interface ShareProfileDialogProps {
  onSend: (card: ContactCard) => void;
  onClose: () => void;
}

/**
 * Lists the people in the app state by name, narrows them by the query, and turns the one picked
 * into a card for onSend. It doesn't close itself after sending: that is left to whoever passed
 * onSend.
 */
export function ShareProfileDialog({ onSend, onClose }: ShareProfileDialogProps) {
  const [query, setQuery] = useState("");
  // Undefined while the app state has no "me". Then nobody is left out of the list as oneself, and
  // there is no row for the own profile.
  const ownId = useAppState((state) => state.me?.userId);
  const people = useAppState(peopleByName);
  const isFound = textFinder(query);
  // The user is left out here because they have a row of their own. Since the list is already
  // sorted, the cut keeps the first 50 matches by name.
  const found = people
    .filter(({ id, displayName, username }) => id !== ownId && isFound(displayName, username))
    .slice(0, MOST_SHOWN);
  // The own profile stands on top only while nothing is searched for, and a query of mere spaces
  // counts as nothing. It also needs the user's own record among the people.
  const own = query.trim() ? undefined : people.find(({ id }) => id === ownId);
  const send = ({ id, displayName, username }: Person) => {
    // There may be no card for somebody, and then the press sends nothing.
    const card = contactFromUser(id, displayName, username);
    if (card) onSend(card);
  };
  return (
    <ModalDialog title="Share a profile" onClose={onClose}>
      <p className="faint">Sends a Vantro profile card: name and username only. No phone number is shared.</p>
      <SearchField label="Search people" value={query} onValue={setQuery} data-autofocus />
      <div>
        {own && <PersonRow person={own} name="My profile" onPick={() => send(own)} />}
        {found.map((person) => (
          <PersonRow key={person.id} person={person} name={person.displayName} onPick={() => send(person)} />
        ))}
      </div>
      {query.trim() && found.length === 0 && (
        <p>No one matches. You can share people you already talk to on Vantro.</p>
      )}
    </ModalDialog>
  );
}

/**
 * The name is passed apart from the person because the user's own row reads "My profile", while
 * the avatar still goes by the real display name. The picture is decorative, as the button's label
 * already says whose profile it is.
 */
function PersonRow({ person, name, onPick }: { person: Person; name: string; onPick: () => void }) {
  return (
    <button
      type="button"
      className="person-row"
      aria-label={`Share ${name} @${person.username}`}
      onClick={onPick}
    >
      <UserPhotoAvatar
        userId={person.id}
        name={person.displayName}
        colorIndex={person.avatarColor}
        photoRev={person.photoRev}
        size={32}
        decorative
      />
      <span className="two-lines">
        <strong dir="auto">{name}</strong> <small>@{person.username}</small>
      </span>
    </button>
  );
}

/** A shared profile as the conversation shows it. */
export function ProfileCardMessage({ card }: { card: Pick<ContactCard, "userId" | "name" | "username"> }) {
  const { userId, name, username } = card;
  // The button needs an id to open a profile, so a contact card without one shows nothing here. A
  // missing username only leaves its line out.
  if (!userId) return null;
  return (
    <div className="shared-profile">
      <UserRound size={20} aria-hidden />
      <span className="two-lines">
        <strong dir="auto">{name}</strong>
        {username && <span>@{username}</span>}
        <small>Vantro profile</small>
      </span>
      <button
        type="button"
        className="button secondary small"
        onClick={(event) => openProfileCard(userId, name, { anchor: event.currentTarget })}
      >
        View profile
      </button>
    </div>
  );
}
