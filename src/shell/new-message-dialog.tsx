/** Finds a person, here or on another server, and opens the conversation with them. */
import { UsersRound } from "lucide-react";
import { useCallback } from "react";
import type { UserSummary } from "../../contract/people/people-records";
import { resolveFederatedAddress, searchUsers } from "../application/api/people-api";
import type { Engine } from "../application/engine/engine";
import { useShellDialogs } from "../application/navigation/shell-dialogs";
import { describeWith, failWith, ReadableError } from "../application/readable-error";
import { useAppState, useCommunityChannelsEnabled, useEngine } from "../application/state/engine-context";
import { useAction } from "../application/ui/data/action";
import { ModalDialog } from "../application/ui/dialogs/dialog";
import { ChoiceList } from "../application/ui/lists/choice-list";
import { PERSON, type Person, peopleGroup } from "../community/pickers/person-choice";
import { classifyPeopleQuery, normalizeFederatedAddress } from "../people/people-query";
import { findUserByPhone } from "../people/privacy";
import { writeTo } from "../people/write-to";

const PHONE_FORM = "Phone numbers start with + and the country code, for example +44 20 7946 0000.";

const describeOpening = describeWith("Couldn't open the conversation");

export default function NewMessageDialog({ onClose }: { onClose: () => void }) {
  const engine = useEngine();
  const federated = useAppState(({ server }) => Boolean(server?.federation));
  const opening = useAction(describeOpening);
  const find = useCallback(
    async (query: string) =>
      peopleGroup(await findPeople(engine, query, federated).catch(failWith("Search failed"))),
    [engine, federated],
  );
  const open = ({ id }: Person) => opening.run((left) => writeTo(engine, id, onClose, left));
  return (
    <ModalDialog title="New message" onClose={onClose}>
      <ChoiceList
        {...PERSON}
        label="People"
        searchLabel="Find people"
        placeholder={federated ? "Name, @username, phone or @name:server" : "Name, @username or phone number"}
        from={find}
        start={NOBODY}
        empty={(query) => (query ? <NobodyFound query={query} federated={federated} /> : <NothingTyped />)}
        error={opening.error}
        isDisabled={() => opening.busy}
        onPick={(person) => void open(person)}
      />
    </ModalDialog>
  );
}

const NOBODY = peopleGroup([]);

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

function NothingTyped() {
  const dialogs = useShellDialogs();
  return (
    <>
      <p>Search for a colleague, or start a group conversation.</p>
      <button type="button" className="person-row" onClick={() => dialogs.open({ kind: "newGroup" })}>
        <UsersRound size={20} aria-hidden />
        <span className="two-lines">
          <strong>New group</strong>
          <small>Up to 50 people on this server</small>
        </span>
      </button>
    </>
  );
}

function NobodyFound({ query, federated }: { query: string; federated: boolean }) {
  const place = useCommunityChannelsEnabled() ? "community" : "workspace";
  const words = {
    phone:
      "No one found with that number. People only appear here by phone if they allow it (Settings › Privacy & security).",
    address: federated
      ? "No one found at that address."
      : "This Vantro server doesn't connect to other servers, so addresses like @name:server can't be reached.",
    name: `No one found. People appear here when you share a ${place}, or by their exact @username.`,
  };
  return words[classifyPeopleQuery(query)];
}
