/** Adds people to a group or a channel, one by one. */
import { useState } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { errorMessageOr, ReadableError } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ChoiceList } from "../../application/ui/lists/choice-list";
import type { ChoiceEffect } from "../../application/ui/lists/choices";
import { addMember } from "../../community/channels/groups-api";
import {
  PERSON,
  type Person,
  peopleGroup,
  useEverybody,
  useMembers,
} from "../../community/pickers/person-choice";
import { groupAddRefusal } from "./refusals";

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
  const [added, setAdded] = useState<readonly string[]>([]);
  const [adding, setAdding] = useState<string | null>(null);
  // A channel is for members of its community.
  const orgId = conversation.type === "CHANNEL" ? conversation.orgId : null;
  const members = useMembers(orgId ?? "");
  const everybody = useEverybody();
  const isAdded = ({ id }: Person) => added.includes(id);

  const add = ({ id, displayName }: Person) => {
    setAdding(id);
    void action.run(async () => {
      await addMember(engine, conversation.id, id).catch((error) => {
        const refusal = groupAddRefusal(error, () => displayName);
        throw new ReadableError(refusal ?? errorMessageOr(error, `Couldn't add ${displayName}.`));
      });
      setAdded((before) => [...before, id]);
      onAdded();
    });
  };
  const effect = (person: Person): ChoiceEffect => {
    if (isAdded(person)) return { text: "Added", state: "done" };
    return { text: action.busy && adding === person.id ? "Adding…" : "Add", state: "offered" };
  };
  return (
    <ModalDialog
      title={orgId ? "Add people to this channel" : "Add people to this group"}
      onClose={onClose}
      footer={
        <button type="button" className="button" onClick={onClose}>
          Done
        </button>
      }
    >
      <div className="forms-step">
        <ChoiceList
          {...PERSON}
          label="People"
          searchLabel="Search people"
          placeholder={orgId ? "Search this community's members" : "Search by name or @username"}
          from={orgId ? members : everybody}
          start={orgId ? undefined : NOBODY}
          most={MOST_SHOWN}
          isOffered={(person) => isAdded(person) || !memberIds.includes(person.id)}
          isDisabled={() => action.busy}
          empty={(words) => (words || orgId ? "Nobody to add here." : "Type a name or username.")}
          error={action.error}
          effect={effect}
          onPick={(person) => !isAdded(person) && add(person)}
        />
        <p className="faint">New members see the conversation's earlier messages too.</p>
      </div>
    </ModalDialog>
  );
}

const NOBODY = peopleGroup([]);
