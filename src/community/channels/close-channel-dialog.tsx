/** Tells before a channel becomes private who is still in it then. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { UserSummary } from "../../../contract/people/people-records";
import { fetchStaying } from "../../application/api/conversation-api";
import { useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { LongList } from "../../application/ui/lists/long-list";
import { SkeletonRows } from "../../application/ui/skeleton";
import { pluralize } from "../../i18n/pluralize";
import { PersonSummary } from "../../people/person-summary";

interface CloseChannelDialogProps {
  channel: Conversation;
  onClose: () => void;
  onConfirm: () => void;
}

export function CloseChannelDialog({ channel, onClose, onConfirm }: CloseChannelDialogProps) {
  const engine = useEngine();
  const { id, name, memberCount } = channel;
  const staying = useOnlineData(() => fetchStaying(engine, id), [engine, id]);
  const footer = (
    <>
      <button type="button" className="button secondary" data-autofocus onClick={onClose}>
        Keep it open
      </button>
      <button type="button" className="button danger" disabled={staying.data === null} onClick={onConfirm}>
        Make it private
      </button>
    </>
  );
  return (
    <ModalDialog title={`Make #${name || "channel"} private?`} onClose={onClose} footer={footer}>
      <Loaded from={staying} shape={<SkeletonRows of="people" count={3} />}>
        {(people) => (
          <>
            <p>{leavingText(memberCount - people.length)}</p>
            <LongList
              label="Who stays"
              items={people}
              keyOf={({ id }) => id}
              nameOf={({ displayName }) => displayName}
              row={personRow}
            />
          </>
        )}
      </Loaded>
    </ModalDialog>
  );
}

const personRow = (person: UserSummary) => (
  <div className="person-row">
    <PersonSummary person={person} />
  </div>
);

function leavingText(leaving: number): string {
  if (leaving <= 0) return "Everybody who is in it now stays:";
  const who = pluralize(leaving, "person loses", "people lose");
  return `${who} it: they are in it only because it is for everybody. These stay:`;
}
