import { X } from "lucide-react";
import { useState } from "react";
import { PERSONAL_WORKSPACE, type SavedItem } from "../../../contract/conversations/workspace-prefs";
import { findMessage } from "../../application/history/backup-copies";
import { messagePreviewText } from "../../application/messages/message-preview";
import { senderNameOf } from "../../application/messages/sender-name";
import { goToMessage } from "../../application/navigation/jump-to-message";
import { doneSavedItems, openSavedItems } from "../../application/preferences/arrangement";
import { later } from "../../application/preferences/workspace-prefs-sync";
import { ReminderTimePicker } from "../../application/reminders/reminder-time-picker";
import { reminderTimeLabel } from "../../application/reminders/reminder-times";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAsyncData } from "../../application/ui/data/async-data";
import { EmptyState } from "../../application/ui/empty-state";
import { Facts } from "../../application/ui/facts";
import { StillList } from "../../application/ui/lists/still-list";
import { MascotArt } from "../../application/ui/pictures/mascot-art";
import { useRedrawAt } from "../../application/ui/redraw-at";
import { communityName, conversationTitle } from "../../community/channels/conversation-title";

export function SavedList() {
  const isKept = useServerFeature("saved-items");
  const prefs = useAppState(({ nav }) => nav[PERSONAL_WORKSPACE]);
  const hasReminders = useAppState(({ reminders }) => reminders.available);
  const [showsDone, setShowsDone] = useState(false);
  if (!isKept) return <p className="muted">This Vantro server doesn't keep saved messages yet.</p>;
  const open = openSavedItems(prefs);
  const done = doneSavedItems(prefs);
  if (open.length + done.length === 0) {
    return (
      <EmptyState
        picture={<MascotArt pose="love" size={120} />}
        title="Nothing saved"
        text="Save a message for later from its menu (⋯ › Save for later). It shows up here on all your devices, with a reminder if you want one."
      />
    );
  }
  return (
    <>
      <Rows items={open} />
      {done.length > 0 && (
        <button
          type="button"
          className="button secondary small"
          aria-expanded={showsDone}
          onClick={() => setShowsDone(!showsDone)}
        >
          {showsDone ? "Hide done" : `Done (${done.length})`}
        </button>
      )}
      {showsDone && <Rows items={done} />}
      <p className="muted">
        {hasReminders
          ? "Reminders on saved messages go off on all your devices, even with Vantro closed."
          : "Reminders on saved messages show while Vantro is open on a device."}
      </p>
    </>
  );
}

function Rows({ items }: { items: readonly SavedItem[] }) {
  return (
    <StillList className="plain-list">
      {items.map((item) => (
        <SavedItemRow key={item.messageId} item={item} />
      ))}
    </StillList>
  );
}

function SavedItemRow({ item }: { item: SavedItem }) {
  const { conversationId, messageId, remindAt, done } = item;
  const engine = useEngine();
  const [isPicking, setPicking] = useState(false);
  const conversation = useAppState(({ conversations }) => conversations[conversationId]);
  const title = useAppState((state) => conversationTitle(state, conversationId, engine.device.userId));
  const community = useAppState((state) => communityName(state, conversationId));
  const revision = useAppState(({ messagesRev }) => messagesRev);
  const find = () => findMessage(engine, messageId);
  const { data: message, loading } = useAsyncData(find, [engine, messageId, revision]);
  const sender = useAppState(({ users }) => message && senderNameOf(message, users));

  const place = conversation ? title : "A conversation you're no longer in";
  const from = message && (message.outgoing ? "You" : (sender ?? "Someone"));
  // A direct conversation is called like whoever writes there.
  const origin = new Set([place, community, from].filter(Boolean));
  const preview = message ? messagePreviewText(message) || "Message" : loading && "…";
  const remind = (time: number | null) => {
    setPicking(false);
    void later(engine, { op: "remind", messageId, remindAt: time });
  };
  useRedrawAt(remindAt);
  const isDue = remindAt !== null && remindAt <= Date.now();
  return (
    <div className={done ? "later-row done" : "later-row"}>
      <button
        type="button"
        className="person-row"
        disabled={!conversation}
        onClick={() => void goToMessage(engine, conversationId, messageId)}
      >
        <span className="two-lines">
          <small>
            <Facts of={[...origin]} />
          </small>
          <strong dir="auto">{preview || "Open the conversation to see this message."}</strong>
        </span>
      </button>
      {remindAt !== null && !done && (
        <span className={isDue ? "tag later-due" : "tag"}>
          {isDue && "Due "}
          {reminderTimeLabel(remindAt)}
        </span>
      )}
      {!done && (
        <button type="button" className="button secondary small" onClick={() => setPicking(true)}>
          {remindAt === null ? "Remind me" : "Change"}
        </button>
      )}
      <button
        type="button"
        className="button secondary small"
        onClick={() => void later(engine, { op: "savedDone", messageId, done: !done })}
      >
        {done ? "Not done" : "Done"}
      </button>
      <button
        type="button"
        className="icon-button"
        aria-label="Remove from Later"
        onClick={() => void later(engine, { op: "unsave", messageId })}
      >
        <X size={16} aria-hidden />
      </button>
      {isPicking && (
        <ReminderTimePicker
          title="Remind me about this message"
          current={remindAt}
          onPick={remind}
          onClear={() => remind(null)}
          onClose={() => setPicking(false)}
        />
      )}
    </div>
  );
}
