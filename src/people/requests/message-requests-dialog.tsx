/*
 * Lists the conversations that count as message requests in a dialog and leads to the one that is
 * pressed. The dialog itself holds only ids; a row looks up its own preview and person in the
 * shared state, so a new preview rerenders that row and not the whole list. Both share one
 * onClose, which a row calls before it navigates.
 */
import { messageRequestConversations } from "../../application/lists/conversation-lists";
import { otherDmMember } from "../../application/lists/conversation-names";
import { navigateTo } from "../../application/navigation/routes";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { EmptyState } from "../../application/ui/empty-state";
import { StillList } from "../../application/ui/lists/still-list";
import { MascotArt } from "../../application/ui/pictures/mascot-art";
import { PersonSummary } from "../person-summary";

export default function MessageRequestsDialog({ onClose }: { onClose: () => void }) {
  // The map builds a new array at each run, so the ids are compared one by one; by identity alone,
  // the list would look changed after each change of state.
  const ids = useAppState((state) => messageRequestConversations(state).map(({ id }) => id), shallowEqual);
  return (
    <ModalDialog title="Message requests" onClose={onClose}>
      <p className="muted">
        People your settings don't let message you directly. They arrive without a notification; nothing you
        do is shown to them unless you accept.
      </p>
      <StillList
        className="plain-list"
        empty={<EmptyState picture={<MascotArt pose="love" size={120} />} title="No message requests." />}
      >
        {ids.map((id) => (
          <RequestRow key={id} id={id} onClose={onClose} />
        ))}
      </StillList>
    </ModalDialog>
  );
}

function RequestRow({ id, onClose }: { id: string; onClose: () => void }) {
  const { device } = useEngine();
  const preview = useAppState(({ local }) => local[id]?.lastPreview);
  const person = useAppState(({ conversations, users }) => {
    const conversation = conversations[id];
    const member = conversation && otherDmMember(conversation, device.userId);
    // The record in users wins over the copy held by the conversation. With neither, the row says
    // "Someone".
    return member && (users[member.id] ?? member);
  });
  const open = () => {
    onClose();
    navigateTo({ section: "dms", conversationId: id });
  };
  // An empty preview falls back as well, not only a missing one.
  const line = preview || "Wants to message you";
  return (
    <button type="button" className="person-row" onClick={open}>
      {person ? (
        <PersonSummary person={person} size={36} line={line} />
      ) : (
        <span className="two-lines">
          <strong>Someone</strong>
          <small dir="auto">{line}</small>
        </span>
      )}
    </button>
  );
}
