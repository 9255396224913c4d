/*
 * Lets the user write a status, take a suggested one or clear the current one. The fields live in
 * local state, filled from a status that is still active. The form, the suggestions and the Clear
 * button all call `save` with their own values, and it turns the chosen end into a time, sends all
 * of it and closes the dialog. A failure is shown in the form, which stays open with what was
 * typed.
 */
import { useId, useState } from "react";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { DialogForm, FormButtons } from "../../application/ui/dialogs/form-dialog";
import { FormField, TextField } from "../../application/ui/forms/forms";
import { describeOwnChange } from "./describe-own-change";
import {
  activeStatusText,
  STATUS_ENDS,
  STATUS_PRESETS,
  type StatusEnd,
  setOwnStatus,
  statusClearTime,
} from "./own-status";
import "./own-dialogs.css";

const LONGEST_TEXT = 140;
/**
 * More than one, since a single emoji can take several UTF-16 units: 🌱 takes two, and joined ones
 * take more.
 */
const LONGEST_EMOJI = 16;

export default function StatusDialog({ onClose }: { onClose: () => void }) {
  const engine = useEngine();
  const me = useAppState((state) => state.me);
  // False without a user record, without any status and for one that is over. It also decides
  // whether "Clear status" is offered.
  const isActive = me !== null && activeStatusText(me) !== null;
  // The buttons stand in the dialog's footer, outside the form; the shared id ties them to it.
  const formId = useId();
  // A status that is over isn't offered again. The last step turns false and null into "", as a
  // controlled field needs a string.
  const [emoji, setEmoji] = useState((isActive && me.statusEmoji) || "");
  const [words, setWords] = useState((isActive && me.statusText) || "");
  // Starts at "never" on each opening: the record holds a time, not which of these choices led to
  // it.
  const [end, setEnd] = useState<StatusEnd>("never");
  const saving = useAction(describeOwnChange);
  // Takes the values as arguments instead of reading the state. A suggestion saves at once, and
  // values set in the same click wouldn't be in the state yet.
  const save = (nextWords: string, nextEmoji: string, nextEnd: StatusEnd) =>
    saving.run(async () => {
      // Blanks around the words go, and a part that is nothing but blanks becomes null. save("",
      // "", "never") thus sends three nulls, which clears the status.
      await setOwnStatus(
        engine,
        nextWords.trim() || null,
        nextEmoji.trim() || null,
        statusClearTime(nextEnd),
      );
      // Reached only when the request went through.
      onClose();
    });
  // One of the two parts is enough. With both blank there is nothing to save, and clearing has its
  // own button.
  const submit = {
    label: "Save status",
    busyLabel: "Saving…",
    disabled: !words.trim() && !emoji.trim(),
  };
  return (
    <ModalDialog
      title="Set a status"
      onClose={onClose}
      footer={
        <>
          {isActive && (
            <button
              type="button"
              className="button plain dialog-foot-start"
              disabled={saving.busy}
              onClick={() => void save("", "", "never")}
            >
              Clear status
            </button>
          )}
          <FormButtons {...{ formId, submit }} busy={saving.busy} />
        </>
      }
    >
      <DialogForm id={formId} error={saving.error} onSubmit={() => void save(words, emoji, end)}>
        <div className="own-dialogs-status">
          <TextField
            label="Emoji"
            placeholder="💬"
            maxLength={LONGEST_EMOJI}
            value={emoji}
            onValue={setEmoji}
          />
          <TextField
            label="What's your status?"
            maxLength={LONGEST_TEXT}
            value={words}
            onValue={setWords}
            dir="auto"
            first
          />
        </div>
        <FormField id="status-end" label="Clear after">
          <select
            id="status-end"
            className="select"
            value={end}
            onChange={({ target }) => setEnd(STATUS_ENDS.find(([id]) => id === target.value)?.[0] ?? "never")}
          >
            {STATUS_ENDS.map(([id, label]) => (
              <option key={id} value={id}>
                {label}
              </option>
            ))}
          </select>
        </FormField>
        <section aria-label="Suggestions">
          <h3 className="group-heading">Suggestions</h3>
          {STATUS_PRESETS.map((preset) => (
            <button
              key={preset.text}
              type="button"
              className="list-row"
              disabled={saving.busy}
              onClick={() => void save(preset.text, preset.emoji, preset.end)}
            >
              <span aria-hidden>{preset.emoji}</span>
              <span className="list-row-name">{preset.text}</span>
              <small>{STATUS_ENDS.find(([id]) => id === preset.end)?.[1]}</small>
            </button>
          ))}
        </section>
      </DialogForm>
    </ModalDialog>
  );
}
