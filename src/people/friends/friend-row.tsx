/*
 * Draws one person as a row with avatar, name, status and whatever buttons its list asks for. The
 * person given is the record from a fetch, and the app's state is looked up by id for a newer one,
 * so status and presence change without fetching the list again. isFriendOnline decides the words
 * here and also who belongs in the online list, which keeps the two in agreement.
 */
import { Ellipsis, MessageCircle } from "lucide-react";
import type { ReactNode } from "react";
import type { UserSummary } from "../../../contract/people/people-records";
import type { KnownUser } from "../../application/state/app-state";
import { useAppState } from "../../application/state/engine-context";
import type { MenuEntry } from "../../application/ui/menus/menu";
import { MenuButton } from "../../application/ui/menus/menu-button";
import { UserDisplayName } from "../look/user-name";
import { PersonAvatar } from "../person-summary";

interface FriendRowProps {
  person: UserSummary;
  /**
   * Takes the place of the person's own status and of the online or offline text.
   */
  line?: string;
  /** Whether somebody is there is no matter for who blocked them. */
  isBlocked?: boolean;
  /** Opens the conversation with them. */
  onMessage?: () => void;
  menu?: MenuEntry[];
  children?: ReactNode;
}

/**
 * Sets both fields and is spread last into the avatar's person, so it wins over the given and the
 * known record.
 */
const AWAY = { online: false, presence: "offline" } as const;

export function FriendRow({ person, line, isBlocked, onMessage, menu, children }: FriendRowProps) {
  const { id, displayName, username } = person;
  // Falls back to the given person until the state has a record for this id.
  const known = useAppState(({ users }) => users[id]) ?? person;
  // Missing parts are dropped before joining, so a text without an emoji gives "At lunch" with no
  // space in front.
  const ownWords = [known.statusEmoji, known.statusText].filter(Boolean).join(" ");
  // A given line wins even when it is empty, because of ??. Empty own words do fall through to the
  // presence, because of ||.
  const status = line ?? (ownWords || (isFriendOnline(known) ? "Online" : "Offline"));
  return (
    <div className="person-row friends-row">
      <PersonAvatar person={{ ...person, ...known, ...(isBlocked && AWAY) }} size={36} withPresence />
      <span className="two-lines">
        <strong dir="auto">
          <UserDisplayName userId={id} name={displayName} withMarks />{" "}
          {username && <small>@{username}</small>}
        </strong>
        <small dir="auto">{status}</small>
      </span>
      {children}
      {onMessage && (
        <button
          type="button"
          className="icon-button friends-round"
          aria-label={`Message ${displayName}`}
          title="Message"
          onClick={onMessage}
        >
          <MessageCircle size={18} aria-hidden />
        </button>
      )}
      {menu && (
        <MenuButton
          label={displayName}
          buttonLabel={`More for ${displayName}`}
          className="icon-button friends-round"
          entries={menu}
        >
          <Ellipsis size={18} aria-hidden />
        </MenuButton>
      )}
    </div>
  );
}

/**
 * Both fields may be missing. An unknown online counts as away, while an unknown presence doesn't:
 * online true alone gives true, and online true with presence "offline" gives false.
 */
export function isFriendOnline({
  online,
  presence,
}: Partial<Pick<KnownUser, "online" | "presence">>): boolean {
  return online === true && presence !== "offline";
}
