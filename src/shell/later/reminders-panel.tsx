import { Check, Ellipsis, Plus } from "lucide-react";
import { useState } from "react";
import { describeWith } from "../../application/readable-error";
import {
  completeReminder,
  dismissReminder,
  removeReminder,
  rescheduleReminder,
} from "../../application/reminders/reminder-changes";
import { reminderSubject } from "../../application/reminders/reminder-subject";
import { reminderTimeLabel } from "../../application/reminders/reminder-times";
import {
  groupReminders,
  isFinished,
  type QuickReminderChoice,
  quickReminderTime,
  type ReminderItem,
  type ReminderRecurrence,
} from "../../application/reminders/reminders";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useAsyncData } from "../../application/ui/data/async-data";
import { StillList } from "../../application/ui/lists/still-list";
import { MenuButton } from "../../application/ui/menus/menu-button";
import { ReminderEditor } from "./reminder-editor";
import { RemindersUnlockCard } from "./reminders-unlock-card";

const SHOWN_DONE = 20;

const SNOOZE_CHOICES: readonly [QuickReminderChoice, string][] = [
  ["10m", "10 minutes"],
  ["1h", "1 hour"],
  ["evening", "This evening"],
  ["tomorrow", "Tomorrow morning"],
];

const REPEAT_WORDS: Readonly<Record<ReminderRecurrence, string>> = {
  daily: "every day",
  weekdays: "weekdays",
  weekly: "every week",
  monthly: "every month",
};

const describeChange = describeWith("Couldn't change it.");

export function RemindersPanel() {
  const { available, locked, items } = useAppState((state) => state.reminders);
  /** Undefined while nothing is edited, null for a new one. */
  const [edited, setEdited] = useState<ReminderItem | null>();
  if (!available) return <p className="muted">This Vantro server doesn't keep reminders yet.</p>;
  if (locked) return <RemindersUnlockCard />;
  const { overdue, upcoming, done } = groupReminders(items);
  return (
    <>
      <button type="button" className="button" onClick={() => setEdited(null)}>
        <Plus size={16} aria-hidden /> New reminder
      </button>
      <ReminderSection title="Overdue" items={overdue} onEdit={setEdited} />
      <ReminderSection title="Upcoming" items={upcoming} emptyText="Nothing coming up." onEdit={setEdited} />
      <ReminderSection title="Done" items={done.slice(0, SHOWN_DONE)} onEdit={setEdited} />
      {edited !== undefined && <ReminderEditor reminder={edited} onClose={() => setEdited(undefined)} />}
    </>
  );
}

interface ReminderSectionProps {
  title: string;
  items: readonly ReminderItem[];
  emptyText?: string;
  onEdit: (reminder: ReminderItem) => void;
}

function ReminderSection({ title, items, emptyText, onEdit }: ReminderSectionProps) {
  if (items.length === 0 && !emptyText) return null;
  return (
    <section aria-label={title}>
      <h2 className="group-heading">
        {title} {items.length > 0 && <span className="mark">{items.length}</span>}
      </h2>
      <StillList className="plain-list" empty={<p className="muted">{emptyText}</p>}>
        {items.map((item) => (
          <ReminderRow key={item.id} item={item} onEdit={() => onEdit(item)} />
        ))}
      </StillList>
    </section>
  );
}

function ReminderRow({ item, onEdit }: { item: ReminderItem; onEdit: () => void }) {
  const engine = useEngine();
  const action = useAction(describeChange);
  const { id, content, deliveryFailed } = item;
  const revision = useAppState(({ messagesRev }) => messagesRev);
  const { data: subject } = useAsyncData(
    async () => content && reminderSubject(engine, content),
    [engine, content, revision],
  );
  const title = subject ?? content?.title ?? "A reminder this computer can't read";
  const remove = () => void action.run(() => removeReminder(engine, id));
  return (
    <div className={isFinished(item) ? "later-row done" : "later-row"}>
      <span className="two-lines">
        <strong dir="auto">{title}</strong>
        {content?.note && <small dir="auto">{content.note}</small>}
        <small>{timeLine(item)}</small>
        {deliveryFailed && <small className="later-due">Couldn't reach every device when it went off.</small>}
        {action.error && <small role="alert">{action.error}</small>}
      </span>
      {isFinished(item) ? (
        <button type="button" className="button secondary small" disabled={action.busy} onClick={remove}>
          Delete
        </button>
      ) : (
        <>
          <MenuButton
            label="Snooze"
            className="button secondary small"
            entries={SNOOZE_CHOICES.map(([choice, label]) => ({
              label,
              onSelect: () =>
                void action.run(() => rescheduleReminder(engine, id, quickReminderTime(choice))),
            }))}
          >
            Snooze
          </MenuButton>
          <button
            type="button"
            className="button secondary small"
            disabled={action.busy}
            onClick={() => void action.run(() => completeReminder(engine, id))}
          >
            <Check size={14} aria-hidden /> Done
          </button>
          <MenuButton
            label="Reminder"
            buttonLabel={`More for ${content ? title : "reminder"}`}
            entries={[
              ...(content ? [{ label: "Edit", onSelect: onEdit }] : []),
              {
                label: "Stop reminding",
                onSelect: () => void action.run(() => dismissReminder(engine, id)),
              },
              "separator",
              { label: "Delete", danger: true, onSelect: remove },
            ]}
          >
            <Ellipsis size={16} aria-hidden />
          </MenuButton>
        </>
      )}
    </div>
  );
}

function timeLine(item: ReminderItem): string {
  const { state, firedAt, dueAt, recurrence, content } = item;
  const when = {
    fired: `Went off ${reminderTimeLabel(firedAt ?? dueAt)}`,
    done: "Done",
    dismissed: "Stopped",
    scheduled: reminderTimeLabel(dueAt),
  }[state];
  return [when, recurrence && REPEAT_WORDS[recurrence], content?.source === "later" && "saved message"]
    .filter(Boolean)
    .join(" · ");
}
