/** Finds a person, here or on another server, and opens the conversation with them. */
import { UsersRound } from "lucide-react";
import { useEffect, useState } from "react";
import { resolveFederatedAddress, searchUsers } from "../application/api/people-api";
import { openDirectConversation } from "../application/engine/conversations";
import type { Engine } from "../application/engine/engine";
import { navigateTo } from "../application/navigation/routes";
import { useShellDialogs } from "../application/navigation/shell-dialogs";
import { errorMessageOr, ReadableError } from "../application/readable-error";
import type { UserSummary } from "../application/records/people";
import { useAppState, useCommunityChannelsEnabled, useEngine } from "../application/state/engine-context";
import { useAction } from "../application/ui/action";
import { ModalDialog } from "../application/ui/dialog";
import { ErrorBanner } from "../application/ui/forms";
import { SearchField } from "../application/ui/search-field";
import { classifyPeopleQuery, normalizeFederatedAddress } from "../people/people-query";
import { PersonSummary } from "../people/person-summary";
import { findUserByPhone } from "../people/privacy";
import "./new-message-dialog.css";

const SEARCH_DELAY_MS = 220;
const PHONE_FORM = "Phone numbers start with + and the country code, for example +44 20 7946 0000.";

export default function NewMessageDialog({ onClose }: { onClose: () => void }) {
  const engine = useEngine();
  const dialogs = useShellDialogs();
  const federated = useAppState(({ server }) => Boolean(server?.federation));
  const [typed, setTyped] = useState("");
  const query = typed.trim();
  const search = usePeopleSearch(query, federated);
  const opening = useAction(describeOpening);
  const open = ({ id }: UserSummary) =>
    opening.run(async () => {
      const conversationId = await openDirectConversation(engine, id);
      onClose();
      navigateTo({ section: "dms", conversationId });
    });
  const error = opening.error ?? search.error;
  return (
    <ModalDialog title="New message" className="new-message" onClose={onClose}>
      <SearchField
        label="Find people"
        placeholder={federated ? "Name, @username, phone or @name:server" : "Name, @username or phone number"}
        value={typed}
        onValue={(text) => {
          setTyped(text);
          opening.setError(null);
        }}
        data-autofocus
      />
      <ErrorBanner text={error} />
      {search.found.length > 0 && (
        <ul className="plain-list" aria-label="People">
          {search.found.map((person) => (
            <li key={person.id}>
              <PersonRow person={person} disabled={opening.busy} onChoose={() => void open(person)} />
            </li>
          ))}
        </ul>
      )}
      {query && search.isDone && search.found.length === 0 && !error && (
        <NobodyFound query={query} federated={federated} />
      )}
      {!query && (
        <>
          <p className="muted">Search for a colleague, or start a group conversation.</p>
          {dialogs.has("newGroup") && (
            <button type="button" className="person-row" onClick={() => dialogs.open({ kind: "newGroup" })}>
              <UsersRound size={20} aria-hidden />
              <span className="two-lines">
                <strong>New group</strong>
                <small>Up to 50 people on this server</small>
              </span>
            </button>
          )}
        </>
      )}
    </ModalDialog>
  );
}

function describeOpening(error: unknown): string {
  return errorMessageOr(error, "Couldn't open the conversation");
}

interface PeopleFound {
  found: readonly UserSummary[];
  error: string | null;
  /** The answer to what is typed now has come. */
  isDone: boolean;
}

const NOTHING: PeopleFound = { found: [], error: null, isDone: false };

function usePeopleSearch(query: string, federated: boolean): PeopleFound {
  const engine = useEngine();
  const [state, setState] = useState(NOTHING);
  useEffect(() => {
    if (!query) {
      setState(NOTHING);
      return;
    }
    setState((earlier) => ({ ...earlier, isDone: false }));
    let isCurrent = true;
    const search = async () => {
      try {
        const found = await findPeople(engine, query, federated);
        if (isCurrent) setState({ found, error: null, isDone: true });
      } catch (error) {
        if (isCurrent) setState({ found: [], error: errorMessageOr(error, "Search failed"), isDone: true });
      }
    };
    const timer = setTimeout(() => void search(), SEARCH_DELAY_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [engine, query, federated]);
  return state;
}

async function findPeople(engine: Engine, query: string, federated: boolean): Promise<UserSummary[]> {
  switch (classifyPeopleQuery(query)) {
    case "address":
      return federated ? [await resolveFederatedAddress(engine, normalizeFederatedAddress(query))] : [];
    case "phone": {
      if (!query.startsWith("+")) throw new ReadableError(PHONE_FORM);
      const person = await findUserByPhone(engine, query);
      return person ? [person] : [];
    }
    case "name":
      return searchUsers(engine, query);
  }
}

interface PersonRowProps {
  person: UserSummary;
  disabled: boolean;
  onChoose: () => void;
}

function PersonRow({ person, disabled, onChoose }: PersonRowProps) {
  return (
    <button type="button" className="person-row" disabled={disabled} onClick={onChoose}>
      <PersonSummary person={person} size={36} withPresence />
    </button>
  );
}

function NobodyFound({ query, federated }: { query: string; federated: boolean }) {
  const place = useCommunityChannelsEnabled() ? "community" : "workspace";
  const words = {
    phone:
      "No one found with that number. People only appear here by phone if they allow it (Settings › Privacy).",
    address: federated
      ? "No one found at that address."
      : "This Vantro server doesn't connect to other servers, so addresses like @name:server can't be reached.",
    name: `No one found. People appear here when you share a ${place}, or by their exact @username.`,
  };
  return (
    <p className="muted" role="status">
      {words[classifyPeopleQuery(query)]}
    </p>
  );
}
