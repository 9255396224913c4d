/*
 * Shows a dialog for choosing a time, from quick choices or from a date and time field. A quick
 * choice goes to onPick at once, while a typed time waits for the Set button. Closing after a pick
 * is left to the caller, as onClose isn't called here for it.
 */
import { useState } from "react";
import { HOUR_MS } from "../../../contract/time/durations";
import { ModalDialog } from "../ui/dialogs/dialog";
import { CancelButton } from "../ui/dialogs/leaving-dialogs";
import { TextField } from "../ui/forms/forms";
import { parseDateTimeLocal, reminderTimeLabel, toDateTimeLocal } from "./reminder-times";
import { quickReminderTime } from "./reminders";
import "./reminder-time-picker.css";

/**
 * A null current means that no time is set yet. The button for removing shows only with both a
 * current time and onClear.
 */
interface ReminderTimePickerProps {
  title: string;
  current: number | null;
  onPick: (time: number) => void;
  /** For a reminder that can be taken away again. */
  onClear?: () => void;
  onClose: () => void;
}

export function ReminderTimePicker({ title, current, onPick, onClear, onClose }: ReminderTimePickerProps) {
  // Held from the first render, so the offered times and their labels don't shift while the dialog
  // is open.
  const [now] = useState(Date.now);
  // Starts from the time already set, or else from tomorrow morning.
  const [typed, setTyped] = useState(() => toDateTimeLocal(current ?? quickReminderTime("tomorrow", now)));
  // Null while the field is empty or incomplete, which keeps Set disabled, as does a time that
  // isn't ahead.
  const time = parseDateTimeLocal(typed);
  const choices: [string, number][] = [
    ["In 1 hour", now + HOUR_MS],
    ["In 3 hours", now + 3 * HOUR_MS],
    ["This evening", quickReminderTime("evening", now)],
    ["Tomorrow morning", quickReminderTime("tomorrow", now)],
  ];
  return (
    <ModalDialog
      title={title}
      onClose={onClose}
      footer={
        <>
          {onClear && current !== null && (
            <button type="button" className="button plain" onClick={onClear}>
              Remove reminder
            </button>
          )}
          <CancelButton />
          <button
            type="button"
            className="button"
            disabled={time === null || time <= Date.now()}
            onClick={() => time !== null && onPick(time)}
          >
            Set
          </button>
        </>
      }
    >
      <ul className="plain-list reminder-time-picker">
        {choices.map(([label, at]) => (
          <li key={label}>
            <button type="button" className="list-row" onClick={() => onPick(at)}>
              <span className="list-row-name">{label}</span>
              <small>{reminderTimeLabel(at, now)}</small>
            </button>
          </li>
        ))}
      </ul>
      <TextField
        label="Or pick a date and time"
        type="datetime-local"
        min={toDateTimeLocal(now)}
        value={typed}
        onValue={setTyped}
      />
    </ModalDialog>
  );
}
