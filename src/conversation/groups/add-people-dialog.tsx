/** Adds people to a group or a channel, one by one. */
import { Check } from "lucide-react";
import { useRef, useState } from "react";
import { searchUsers } from "../../application/api/people-api";
import { errorMessageOr, failWith, ReadableError } from "../../application/readable-error";
import type { Conversation } from "../../application/records/conversations";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/action";
import type { AsyncData } from "../../application/ui/async-data";
import { ModalDialog } from "../../application/ui/dialog";
import { ErrorBanner } from "../../application/ui/forms";
import { useOnlineData } from "../../application/ui/online-data";
import { SearchField } from "../../application/ui/search-field";
import { SkeletonRows } from "../../application/ui/skeleton";
import { useSettled } from "../../application/ui/use-settled";
import { addMember } from "../../community/channels/groups-api";
import { fetchCommunityMembers } from "../../community/members/members-api";
import { type Person, PersonContent } from "./person";
import { groupAddRefusal } from "./refusals";
import "./add-people-dialog.css";

const MOST_SHOWN = 30;

export interface AddPeopleDialogProps {
  conversation: Conversation;
  /** Who is in it already. */
  memberIds: readonly string[];
  onAdded: () => void;
  onClose: () => void;
}

export function AddPeopleDialog({ conversation, memberIds, onAdded, onClose }: AddPeopleDialogProps) {
  const engine = useEngine();
  const action = useAction();
  const [typed, setTyped] = useState("");
  const [added, setAdded] = useState<readonly string[]>([]);
  const [adding, setAdding] = useState<string | null>(null);
  const content = useRef<HTMLDivElement>(null);
  const isChannel = conversation.type === "CHANNEL";
  const search = usePeople(conversation, typed.trim());
  const isNew = ({ id }: Person) => added.includes(id) || !memberIds.includes(id);
  const people = search.data?.filter(isNew).slice(0, MOST_SHOWN) ?? [];

  const add = ({ id, displayName }: Person) => {
    setAdding(id);
    // The pressed button goes away; the next name can be typed at once.
    content.current?.querySelector("input")?.focus();
    void action.run(async () => {
      await addMember(engine, conversation.id, id).catch((error) => {
        const refusal = groupAddRefusal(error, () => displayName);
        throw new ReadableError(refusal ?? errorMessageOr(error, `Couldn't add ${displayName}.`));
      });
      setAdded((before) => [...before, id]);
      onAdded();
    });
  };
  const done = (
    <button type="button" className="button" onClick={onClose}>
      Done
    </button>
  );
  return (
    <ModalDialog
      title={isChannel ? "Add people to this channel" : "Add people to this group"}
      onClose={onClose}
      footer={done}
    >
      <div ref={content} className="add-people-dialog">
        <SearchField
          label="Search people"
          placeholder={isChannel ? "Search this community's members" : "Search by name or @username"}
          value={typed}
          onValue={setTyped}
          data-autofocus
        />
        <ErrorBanner text={action.error ?? search.error} />
        {search.data === null && search.loading && <SkeletonRows of="people" />}
        {search.data !== null && people.length === 0 && (
          <p className="muted" role="status">
            {typed.trim() || isChannel ? "Nobody to add here." : "Type a name or username."}
          </p>
        )}
        <ul>
          {people.map((person) => (
            <li key={person.id} className="person-row">
              <PersonContent person={person}>
                {added.includes(person.id) ? (
                  <span className="tag">
                    <Check size={12} aria-hidden /> Added
                  </span>
                ) : (
                  <button
                    type="button"
                    className="button secondary small"
                    aria-label={`Add ${person.displayName}`}
                    disabled={action.busy}
                    onClick={() => add(person)}
                  >
                    {action.busy && adding === person.id ? "Adding…" : "Add"}
                  </button>
                )}
              </PersonContent>
            </li>
          ))}
        </ul>
        <p className="faint">New members see the conversation's earlier messages too.</p>
      </div>
    </ModalDialog>
  );
}

/** A channel is for members of its community. */
function usePeople({ type, orgId }: Conversation, words: string): AsyncData<readonly Person[]> {
  const engine = useEngine();
  const settled = useSettled(words);
  const community = type === "CHANNEL" ? orgId : null;
  return useOnlineData<readonly Person[]>(() => {
    const found = community
      ? fetchCommunityMembers(engine, community, settled)
      : searchUsers(engine, settled);
    return found.catch(failWith("Couldn't search."));
  }, [engine, community, settled]);
}
