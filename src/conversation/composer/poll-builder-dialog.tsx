/** Asks for everything that a poll is made of, and sends it. */
import { Plus } from "lucide-react";
import { type FormEvent, useId, useState } from "react";
import type { PollDefinition } from "../../../contract/messages/message-payload";
import { cleanLine } from "../../../contract/text/cutting";
import { MINUTE_MS } from "../../../contract/time/durations";
import { buildPoll, POLL_LIMITS } from "../../application/messages/rich/polls";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { CancelButton } from "../../application/ui/dialogs/leaving-dialogs";
import { FormField, TextField } from "../../application/ui/forms/forms";
import { intoNewFields } from "../../application/ui/forms/new-fields";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import { useRowKeys } from "../../application/ui/settings/row-keys";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import "./poll-builder-dialog.css";

const ENDINGS = [
  { minutes: 0, label: "When I close the poll" },
  { minutes: 60, label: "After 1 hour" },
  { minutes: 1440, label: "After 24 hours" },
  { minutes: 4320, label: "After 3 days" },
  { minutes: 10_080, label: "After 7 days" },
];

interface PollBuilderDialogProps {
  onSend: (poll: PollDefinition) => void;
  onClose: () => void;
}

export default function PollBuilderDialog({ onSend, onClose }: PollBuilderDialogProps) {
  const id = useId();
  const [question, setQuestion] = useState("");
  const [options, setOptions] = useState<readonly string[]>(["", ""]);
  const [minutes, setMinutes] = useState(0);
  const [isMulti, setMulti] = useState(false);
  const isReady = buildPoll(question, options, isMulti) !== null;
  const send = (event: FormEvent) => {
    event.preventDefault();
    const endsAt = minutes > 0 ? Date.now() + minutes * MINUTE_MS : undefined;
    const poll = buildPoll(question, options, isMulti, endsAt);
    if (poll) onSend(poll);
  };
  return (
    <ModalDialog
      title="New poll"
      onClose={onClose}
      footer={
        <>
          <CancelButton />
          <button type="submit" form={id} className="button" disabled={!isReady}>
            Send poll
          </button>
        </>
      }
    >
      <form id={id} className="poll-builder-dialog" noValidate onSubmit={send}>
        <TextField
          label="Question"
          maxLength={POLL_LIMITS.question}
          data-autofocus
          dir="auto"
          value={question}
          onValue={setQuestion}
        />
        <Options options={options} onChange={setOptions} />
        <FormField id={`${id}-end`} label="Close voting">
          <select
            id={`${id}-end`}
            className="select"
            value={minutes}
            onChange={({ target }) => setMinutes(Number(target.value))}
          >
            {ENDINGS.map((ending) => (
              <option key={ending.minutes} value={ending.minutes}>
                {ending.label}
              </option>
            ))}
          </select>
        </FormField>
        <Card>
          <SwitchSetting title="Allow several answers" on={isMulti} onChange={setMulti} />
        </Card>
        <p className="field-hint">
          Voters can show their name or choose Anonymous voter in results. Only you can close the poll early.
        </p>
      </form>
    </ModalDialog>
  );
}

interface OptionsProps {
  options: readonly string[];
  onChange: (options: readonly string[]) => void;
}

function Options({ options, onChange }: OptionsProps) {
  const keys = useRowKeys(options);
  const { option: longest, fewestOptions, mostOptions } = POLL_LIMITS;
  return (
    <fieldset className="poll-builder-dialog-options">
      <legend className="field-label">Options</legend>
      {options.map((option, index) => {
        const label = `Option ${index + 1}`;
        return (
          <div key={keys[index]}>
            <input
              className="input"
              aria-label={label}
              placeholder={label}
              maxLength={longest}
              dir="auto"
              value={option}
              onChange={({ target }) => onChange(options.with(index, target.value))}
            />
            {options.length > fewestOptions && (
              <RemoveButton
                label={`Remove option ${index + 1}`}
                onClick={() => onChange(options.toSpliced(index, 1))}
              />
            )}
          </div>
        );
      })}
      {hasDouble(options) && (
        <p className="poll-builder-dialog-problem" role="alert">
          Each answer must be different.
        </p>
      )}
      {options.length < mostOptions && (
        <button
          type="button"
          className="button secondary small"
          onClick={intoNewFields(() => onChange([...options, ""]))}
        >
          <Plus size={14} aria-hidden />
          Add option
        </button>
      )}
    </fieldset>
  );
}

function hasDouble(options: readonly string[]): boolean {
  const texts = options.map((text) => cleanLine(text, POLL_LIMITS.option).toLowerCase()).filter(Boolean);
  return new Set(texts).size < texts.length;
}
