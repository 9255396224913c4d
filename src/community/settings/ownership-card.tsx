/** Handing a community over to somebody else. */
import { useCallback, useState } from "react";
import type { Org } from "../../../contract/communities/community-records";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { TextField } from "../../application/ui/forms/forms";
import { ChoiceList } from "../../application/ui/lists/choice-list";
import { Card } from "../../application/ui/settings/settings-card";
import { fetchCommunityMembers } from "../members/members-api";
import { transferOwnership } from "../org-api";
import type { MemberRecord } from "../org-records";
import { PERSON } from "../pickers/person-choice";
import "./ownership-card.css";

/**
 * Handed to ChoiceList as its most. Members beyond it are reached by searching, as the words typed
 * go along with the request.
 */
const MOST_LISTED = 8;

/**
 * The card holds just the button. What is picked and typed lives in the dialog's own state, so it
 * starts out blank when it is opened anew.
 */
export function OwnershipCard({ org }: { org: Org }) {
  const { show, ui } = useOwnDialog();
  return (
    <Card
      title="Ownership"
      sub="Hand this community to another member. They become the owner and you become an admin."
      actions={
        <button
          type="button"
          className="button secondary small"
          onClick={() => show((onClose) => <TransferOwnershipDialog org={org} onClose={onClose} />)}
        >
          Transfer ownership…
        </button>
      }
    >
      {ui}
    </Card>
  );
}

interface TransferOwnershipDialogProps {
  org: Org;
  onClose: () => void;
}

/**
 * Handing over takes two steps, a member picked and the community's name typed, in either order.
 * Both are needed because the person can't undo it themselves.
 */
function TransferOwnershipDialog({ org: { id, name }, onClose }: TransferOwnershipDialogProps) {
  const engine = useEngine();
  const action = useAction();
  // Null means that nobody is picked yet and the member list is shown. "Change" sets it back to
  // null and leaves the typed name alone.
  const [next, setNext] = useState<MemberRecord | null>(null);
  const [typed, setTyped] = useState("");
  // Spaces around either name are ignored, but case counts: " Club" matches "Club" and "club"
  // doesn't.
  const isReady = next !== null && typed.trim() === name.trim();
  const transfer = async () => {
    // onSubmit has already checked isReady. This check is for the compiler, which doesn't know
    // inside this function that next is set.
    if (!next) return;
    // Sends the name as typed, untrimmed. The notice and the closing come after the await, so a
    // refused transfer announces nothing and leaves the dialog open with the choice and the text
    // still in it.
    await transferOwnership(engine, id, next.id, typed);
    engine.notice("info", `${next.displayName} owns ${name} now.`);
    onClose();
  };
  return (
    <FormDialog
      title="Transfer ownership"
      submit={{ label: "Transfer", busyLabel: "Transferring…", danger: true, disabled: !isReady }}
      action={action}
      isWritten={next !== null}
      onSubmit={() => isReady && void action.run(transfer)}
      onClose={onClose}
    >
      {next ? (
        <p className="ownership-card-next">
          <span>
            New owner: <strong dir="auto">{next.displayName}</strong>
          </span>
          <button type="button" className="link-button" onClick={() => setNext(null)}>
            Change
          </button>
        </p>
      ) : (
        <MemberChoice orgId={id} onPick={setNext} />
      )}
      <p>
        You'll be an admin from then on. You can't take this back yourself: only the new owner can hand the
        community on.
      </p>
      <TextField
        label="Type the community's name to confirm"
        placeholder={name}
        autoComplete="off"
        spellCheck={false}
        data-unmissed
        dir="auto"
        value={typed}
        onValue={setTyped}
      />
    </FormDialog>
  );
}

function MemberChoice({ orgId, onPick }: { orgId: string; onPick: (member: MemberRecord) => void }) {
  const engine = useEngine();
  // Keeps the same function while engine and community stay the same. Typing in the name field
  // renders this component again, and a new function each time would look to the list like a new
  // source.
  const find = useCallback(
    async (words: string) => {
      const members = await fetchCommunityMembers(engine, orgId, words);
      // Leaves out bots, oneself, and those who are owners already. Guests are left out as well,
      // which is why the text for an empty list says that they must be made members first.
      const items = members.filter(({ id, orgRole, bot }) => {
        return !bot && id !== engine.device.userId && orgRole !== "OWNER" && orgRole !== "GUEST";
      });
      // The list takes its items in groups. There is one here, and it needs no heading.
      return [{ key: "members", title: null, items }];
    },
    [engine, orgId],
  );
  return (
    <ChoiceList<MemberRecord>
      {...PERSON}
      label="Members"
      searchLabel="Search members"
      empty={() => "No members found (guests must be made members first)."}
      from={find}
      most={MOST_LISTED}
      effect={() => ({ text: "Choose", state: "offered" })}
      onPick={onPick}
    />
  );
}
