/** Brings people into a community: those whom the user knows directly, all others by a link. */
import { Check } from "lucide-react";
import { useState } from "react";
import { searchUsers } from "../../application/api/people-api";
import { activeDirectConversations } from "../../application/lists/conversation-lists";
import { otherDmMember } from "../../application/lists/conversation-names";
import { errorMessageOr, failWith } from "../../application/readable-error";
import type { AppState, KnownUser } from "../../application/state/app-state";
import {
  shallowEqual,
  useAppState,
  useEngine,
  useServerFeature,
} from "../../application/state/engine-context";
import { useAsyncData } from "../../application/ui/async-data";
import { ModalDialog } from "../../application/ui/dialog";
import { ErrorBanner } from "../../application/ui/forms";
import { SearchField } from "../../application/ui/search-field";
import { useSettled } from "../../application/ui/use-settled";
import { PersonSummary } from "../../people/person-summary";
import { COMMUNITY_ADMIN_FEATURES } from "../moderation/safety";
import { type AddOutcome, addMembersDirectly } from "./invitations-api";
import { InvitePanel, QuickInviteBox } from "./invite-links";
import "./invite-friends-dialog.css";

const SHORTEST_SEARCH = 2;

interface InviteFriendsDialogProps {
  orgId: string;
  onClose: () => void;
  /** Somebody is in the community now. */
  onAdded?: () => void;
}

type Person = Pick<KnownUser, "id" | "displayName" | "username" | "avatarColor" | "photoRev">;

export default function InviteFriendsDialog({ orgId, onClose, onAdded }: InviteFriendsDialogProps) {
  const engine = useEngine();
  const name = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId)?.name ?? "");
  const withPanel = useServerFeature(COMMUNITY_ADMIN_FEATURES.settings);
  const [typed, setTyped] = useState("");
  const [outcomes, setOutcomes] = useState<Readonly<Record<string, AddOutcome | "adding">>>({});
  const [error, setError] = useState<string | null>(null);
  const people = usePeople(typed);

  const setOutcome = (userId: string, outcome?: AddOutcome | "adding") =>
    setOutcomes(({ [userId]: _, ...others }) => (outcome ? { ...others, [userId]: outcome } : others));
  const invite = async ({ id, displayName }: Person) => {
    setError(null);
    setOutcome(id, "adding");
    try {
      const [result] = await addMembersDirectly(engine, orgId, [id]);
      const outcome = result?.outcome ?? "not_available";
      setOutcome(id, outcome);
      if (outcome === "added") onAdded?.();
    } catch (failure) {
      setOutcome(id);
      setError(errorMessageOr(failure, `Couldn't add ${displayName}. Try again.`));
    }
  };
  return (
    <ModalDialog title={`Invite friends to ${name}`} onClose={onClose}>
      <div className="invite-friends-dialog">
        <SearchField
          label="Search for friends"
          value={typed}
          onValue={setTyped}
          maxLength={40}
          data-autofocus
        />
        <ErrorBanner text={error ?? people.error} />
        <ul aria-label={people.isSearch ? "People found" : "People you message"}>
          {people.list.map((person) => (
            <InvitePersonRow
              key={person.id}
              person={person}
              outcome={outcomes[person.id]}
              onInvite={() => void invite(person)}
            />
          ))}
        </ul>
        {people.list.length === 0 && (
          <p className="faint invite-friends-dialog-empty" role="status">
            {people.emptyText}
          </p>
        )}
        <section aria-label="Invitation link">
          <p className="field-label">Or, send a community invite link to a friend</p>
          {withPanel ? <InvitePanel orgId={orgId} /> : <QuickInviteBox orgId={orgId} />}
        </section>
      </div>
    </ModalDialog>
  );
}

function usePeople(typed: string) {
  const engine = useEngine();
  const ownId = engine.device.userId;
  const acquaintances = useAppState((state) => peopleWrittenTo(state, ownId), shallowEqual);
  const words = typed.trim();
  const settled = useSettled(words, 300);
  const isSearch = words.length >= SHORTEST_SEARCH;
  const search = useAsyncData(async () => {
    if (settled.length < SHORTEST_SEARCH) return [];
    return searchUsers(engine, settled).catch(failWith("Couldn't search right now."));
  }, [engine, settled]);
  const isSearching = isSearch && (search.loading || settled !== words);
  const found = (search.data ?? []).filter(({ id }) => id !== ownId);
  const emptyText = isSearch ? "No one found. Try their exact @username." : "Search by name or @username.";
  return {
    isSearch,
    list: isSearch ? found : acquaintances,
    error: isSearch ? search.error : null,
    emptyText: isSearching ? "Searching…" : emptyText,
  };
}

/** Whoever was written to last comes first. */
function peopleWrittenTo(state: AppState, ownId: string): readonly Person[] {
  return activeDirectConversations(state)
    .flatMap((conversation) => otherDmMember(conversation, ownId) ?? [])
    .map((person) => state.users[person.id] ?? person);
}

interface InvitePersonRowProps {
  person: Person;
  outcome?: AddOutcome | "adding";
  onInvite: () => void;
}

function InvitePersonRow({ person, outcome, onInvite }: InvitePersonRowProps) {
  const { displayName } = person;
  return (
    <li className="person-row">
      <PersonSummary person={person} />
      {outcome === undefined || outcome === "adding" ? (
        <button
          type="button"
          className="button secondary small"
          aria-label={`Invite ${displayName}`}
          disabled={outcome === "adding"}
          onClick={onInvite}
        >
          {outcome ? "Adding…" : "Invite"}
        </button>
      ) : (
        <span className="invite-friends-dialog-outcome" role="status">
          {outcome === "added" && <Check size={14} aria-hidden />}
          {OUTCOME_TEXTS[outcome]}
        </span>
      )}
    </li>
  );
}

const OUTCOME_TEXTS: Readonly<Record<AddOutcome, string>> = {
  added: "Added",
  already_member: "Already a member",
  not_available: "Send them the link below",
};
