/** Brings a few people together in a conversation with a name. */
import { useState } from "react";
import { GROUP_LIMITS } from "../../../contract/conversations/group-limits";
import { errorMessageOr, ReadableError } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { wayOut } from "../../application/ui/data/way-out";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { NameField } from "../../application/ui/forms/name-field";
import { useSameRequest } from "../../application/ui/forms/same-request";
import type { GoTo } from "../../application/ui/keys/message-boxes";
import { ChoiceList } from "../../application/ui/lists/choice-list";
import { ChosenChips } from "../../application/ui/lists/chosen-chips";
import { jsonEqual } from "../../application/ui/settings/json-equal";
import { createGroup } from "../../community/channels/groups-api";
import {
  NO_STRANGER_FOUND,
  PERSON,
  type Person,
  peopleGroup,
  useEverybody,
} from "../../community/pickers/person-choice";
import { groupAddRefusal } from "./refusals";

interface NewGroupDialogProps {
  /** Picked from the start. */
  initial?: readonly Person[];
  onClose: () => void;
}

export default function NewGroupDialog({ initial = [], onClose }: NewGroupDialogProps) {
  const engine = useEngine();
  const action = useAction();
  const everybody = useEverybody();
  const once = useSameRequest();
  const [name, setName] = useState("");
  const [picked, setPicked] = useState(initial);
  const isPicked = (person: Person) => picked.some(({ id }) => id === person.id);

  const toggle = (person: Person) => {
    // It was about who is in it.
    action.setError(null);
    const others = picked.filter(({ id }) => id !== person.id);
    if (others.length < picked.length) setPicked(others);
    // Whoever makes the group is in it, too.
    else if (picked.length < GROUP_LIMITS.members - 1) setPicked([...picked, person]);
  };
  const create = async (goTo: GoTo) => {
    const ids = picked.map(({ id }) => id);
    const made = once({ name, ids }, (requestId) => createGroup(engine, name, ids, requestId));
    const conversationId = await made.catch((error) => {
      const refusal = groupAddRefusal(error, (id) => picked.find((person) => person.id === id)?.displayName);
      const text = refusal ? `${refusal} Take them out to make the group.` : "Couldn't create the group.";
      throw new ReadableError(refusal ? text : errorMessageOr(error, text));
    });
    onClose();
    goTo({ section: "dms", conversationId });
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
      isWritten={!jsonEqual(picked, initial)}
      onSubmit={() => action.submit(problem(), (left) => wayOut(left, create))}
      onClose={onClose}
    >
      <NameField
        label="Group name"
        value={name}
        onValue={setName}
        maxLength={GROUP_LIMITS.name}
        autoComplete="off"
        data-autofocus
      />
      <ChosenChips label="People in the group" kind={PERSON} chosen={picked} onRemove={toggle} />
      <ChoiceList
        {...PERSON}
        label="People found"
        searchLabel="Find people"
        placeholder="Add people by name or @username"
        from={everybody}
        start={NOBODY}
        // Groups are made of people of this server.
        isOffered={({ id, homeServer }) => id !== engine.device.userId && !homeServer}
        empty={(words) => words && NO_STRANGER_FOUND}
        isChosen={isPicked}
        multiple
        clears
        onPick={toggle}
      />
    </FormDialog>
  );
}

const NOBODY = peopleGroup([]);
