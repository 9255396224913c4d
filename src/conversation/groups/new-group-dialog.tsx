/** Brings a few people together in a conversation with a name. */
import { Check, X } from "lucide-react";
import { useState } from "react";
import { searchUsers } from "../../application/api/people-api";
import { navigateTo } from "../../application/navigation/routes";
import { errorMessageOr, ReadableError } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/action";
import { useAsyncData } from "../../application/ui/async-data";
import { FormDialog } from "../../application/ui/form-dialog";
import { TextField } from "../../application/ui/forms";
import { SearchField } from "../../application/ui/search-field";
import { useSettled } from "../../application/ui/use-settled";
import { createGroup } from "../../community/channels/groups-api";
import { newRequestId } from "../../community/org-api";
import { type Person, PersonContent } from "./person";
import { groupAddRefusal } from "./refusals";
import "./new-group-dialog.css";

export const LONGEST_NAME = 60;
/** With the one who makes the group they are fifty. */
const MOST_PICKED = 49;
const SEARCH_PAUSE_MS = 220;

interface NewGroupDialogProps {
  /** Picked from the start. */
  initial?: readonly Person[];
  onClose: () => void;
}

export default function NewGroupDialog({ initial = [], onClose }: NewGroupDialogProps) {
  const engine = useEngine();
  const action = useAction();
  const [requestId] = useState(newRequestId);
  const [name, setName] = useState("");
  const [typed, setTyped] = useState("");
  const [picked, setPicked] = useState(initial);
  const found = useFound(typed);

  const toggle = (person: Person) => {
    const others = picked.filter(({ id }) => id !== person.id);
    if (others.length < picked.length) setPicked(others);
    else if (picked.length < MOST_PICKED) setPicked([...picked, person]);
  };
  const create = async () => {
    const ids = picked.map(({ id }) => id);
    const conversationId = await createGroup(engine, name, ids, requestId).catch((error) => {
      const refusal = groupAddRefusal(error, (id) => picked.find((person) => person.id === id)?.displayName);
      const text = refusal ? `${refusal} Take them out to make the group.` : "Couldn't create the group.";
      throw new ReadableError(refusal ? text : errorMessageOr(error, text));
    });
    onClose();
    navigateTo({ section: "dms", conversationId });
  };
  const problem = () => {
    if (!name.trim()) return "Give the group a name.";
    return picked.length === 0 ? "Add at least one person." : null;
  };
  const count = picked.length > 0 ? ` (${picked.length + 1})` : "";
  return (
    <FormDialog
      title="New group"
      submit={{ label: `Create group${count}`, busyLabel: "Creating…" }}
      action={action}
      onSubmit={() => action.submit(problem(), create)}
      onClose={onClose}
    >
      <TextField
        label="Group name"
        value={name}
        onValue={setName}
        maxLength={LONGEST_NAME}
        autoComplete="off"
        data-autofocus
      />
      {picked.length > 0 && (
        <ul className="new-group-dialog-picked" aria-label="People in the group">
          {picked.map((person) => (
            <li key={person.id}>
              <button
                type="button"
                className="chip"
                aria-label={`Remove ${person.displayName}`}
                onClick={() => toggle(person)}
              >
                <span dir="auto">{person.displayName}</span>
                <X size={12} aria-hidden />
              </button>
            </li>
          ))}
        </ul>
      )}
      <SearchField
        label="Find people"
        placeholder="Add people by name or @username"
        value={typed}
        onValue={setTyped}
        // It would make the group while its people are still looked for.
        onKeyDown={(event) => event.key === "Enter" && event.preventDefault()}
      />
      {found.length > 0 && (
        <ul className="new-group-dialog-found" aria-label="People found">
          {found.map((person) => {
            const isPicked = picked.some(({ id }) => id === person.id);
            return (
              <li key={person.id}>
                <button
                  type="button"
                  className="person-row"
                  aria-pressed={isPicked}
                  onClick={() => toggle(person)}
                >
                  <PersonContent person={person}>{isPicked && <Check size={16} aria-hidden />}</PersonContent>
                </button>
              </li>
            );
          })}
        </ul>
      )}
    </FormDialog>
  );
}

/** Groups are made of people of this server. */
function useFound(typed: string): readonly Person[] {
  const engine = useEngine();
  const words = typed.trim();
  const settled = useSettled(words, SEARCH_PAUSE_MS);
  const { data } = useAsyncData(() => searchUsers(engine, settled).catch(() => []), [engine, settled]);
  if (!words || !data) return [];
  return data.filter(({ id, homeServer }) => id !== engine.device.userId && !homeServer);
}
