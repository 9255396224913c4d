import { type KeyboardEvent, useState } from "react";
import { describeWith } from "../../application/readable-error";
import { createReminder, editReminder } from "../../application/reminders/reminder-changes";
import { parseDateTimeLocal, toDateTimeLocal } from "../../application/reminders/reminder-times";
import {
  defaultReminderTime,
  isValidReminderTitle,
  LONGEST_REMINDER_NOTE,
  LONGEST_REMINDER_TITLE,
  REMINDER_RECURRENCES,
  type ReminderItem,
  type ReminderRecurrence,
} from "../../application/reminders/reminders";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { TextField } from "../../application/ui/forms/forms";
import { SelectField } from "../../application/ui/forms/select-field";
import { TextArea } from "../../application/ui/forms/text-area";

const REPEAT_LABELS: Readonly<Record<ReminderRecurrence | "", string>> = {
  "": "Once",
  daily: "Every day",
  weekdays: "Weekdays",
  weekly: "Every week",
  monthly: "Every month",
};
const REPEAT_OPTIONS = (["", ...REMINDER_RECURRENCES] as const).map((value) => ({
  value,
  label: REPEAT_LABELS[value],
}));

const describeSaving = describeWith("Couldn't save the reminder.");

interface ReminderEditorProps {
  /** Null for a new one. */
  reminder: ReminderItem | null;
  onClose: () => void;
}

export function ReminderEditor({ reminder, onClose }: ReminderEditorProps) {
  const engine = useEngine();
  const [title, setTitle] = useState(reminder?.content?.title ?? "");
  const [note, setNote] = useState(reminder?.content?.note ?? "");
  const [when, setWhen] = useState(() => toDateTimeLocal(reminder?.dueAt ?? defaultReminderTime()));
  const [repeat, setRepeat] = useState<ReminderRecurrence | "">(reminder?.recurrence ?? "");
  const saving = useAction(describeSaving);
  const dueAt = parseDateTimeLocal(when);

  const problem = () => {
    if (!isValidReminderTitle(title)) return "Give it a title.";
    if (dueAt === null) return "Pick a date and time.";
    return reminder || dueAt > Date.now() ? null : "Pick a time in the future.";
  };
  const save = () =>
    saving.submit(problem(), async () => {
      const recurrence = repeat || null;
      const given = { title: title.trim(), note: note.trim() || null };
      const time = dueAt ?? 0;
      if (reminder?.content) {
        await editReminder(engine, reminder.id, { ...reminder.content, ...given }, time, recurrence);
      } else await createReminder(engine, { ...given, dueAt: time, recurrence });
      onClose();
    });
  /** While the button is off, the form doesn't hear of the key. */
  const explain = ({ key }: KeyboardEvent) => {
    if (key === "Enter") saving.setError(problem());
  };
  return (
    <FormDialog
      title={reminder ? "Edit reminder" : "New reminder"}
      submit={{ label: "Save", busyLabel: "Saving…", disabled: problem() !== null }}
      action={saving}
      onSubmit={save}
      onClose={onClose}
    >
      <TextField
        label="Title"
        maxLength={LONGEST_REMINDER_TITLE}
        value={title}
        onValue={setTitle}
        dir="auto"
        first
        onKeyDown={explain}
      />
      <TextArea
        label="Note"
        rows={3}
        placeholder="Optional"
        maxLength={LONGEST_REMINDER_NOTE}
        value={note}
        onValue={setNote}
      />
      <TextField label="When" type="datetime-local" value={when} onValue={setWhen} onKeyDown={explain} />
      <SelectField label="Repeat" value={repeat} options={REPEAT_OPTIONS} onValue={setRepeat} />
      <p className="muted">
        What it says is encrypted on this computer; the server only knows when it's due. It goes off on all
        your devices.
      </p>
    </FormDialog>
  );
}
