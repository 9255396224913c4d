/** Plans a meeting in three steps: where, what and when, and how others will see it. */
import { Clock, NotebookPen, Repeat, Users, Volume2 } from "lucide-react";
import { useId, useState } from "react";
import { MINUTE_MS } from "../../../contract/time/durations";
import { localTimeZone } from "../../../contract/time/zoned-time";
import { meetingStepComplete, validateMeetingForm } from "../../application/meetings/meeting-form";
import { describeRecurrence, formatMeetingTimeRange } from "../../application/meetings/meeting-texts";
import { createMeeting } from "../../application/meetings/meetings-api";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { useSameRequest } from "../../application/ui/forms/same-request";
import { jsonEqual } from "../../application/ui/settings/json-equal";
import { reloadMeetings } from "./known-meetings";
import { fieldsOf, type MeetingDraft, newMeeting, startOf } from "./meeting-draft";
import { Problems, RoomField, useRooms, WhatAndWhenFields } from "./meeting-fields";
import { useMeetingWords } from "./meeting-words";
import "./schedule-meeting-dialog.css";

const STEPS = ["Where", "What and when", "Preview"] as const;
const LAST_STEP = STEPS.length - 1;

interface ScheduleMeetingDialogProps {
  orgId: string;
  onClose: () => void;
}

export function ScheduleMeetingDialog({ orgId, onClose }: ScheduleMeetingDialogProps) {
  const engine = useEngine();
  const words = useMeetingWords();
  const formId = useId();
  const action = useAction();
  const askOnce = useSameRequest();
  const withRepeat = useServerFeature("event-repeat");
  const timeZone = localTimeZone();
  const [firstRoom] = useRooms(orgId);
  const [step, setStep] = useState(0);
  const [proposed] = useState(() => newMeeting(firstRoom?.id ?? null, Date.now(), timeZone));
  const [draft, setDraft] = useState(proposed);
  const change = (changes: Partial<MeetingDraft>) => setDraft((current) => ({ ...current, ...changes }));
  const problems = validateMeetingForm({ ...draft, timeZone }, Date.now());

  const create = async () => {
    const startsAt = startOf(draft, timeZone);
    if (startsAt === null) return;
    const fields = fieldsOf(draft, { startsAt, timeZone, withRepeat });
    await askOnce(fields, (requestId) => createMeeting(engine, orgId, fields, requestId));
    reloadMeetings(engine, orgId);
    onClose();
  };
  const goOn = () => {
    if (!meetingStepComplete(step, draft.roomId, problems)) return;
    if (step < LAST_STEP) setStep(step + 1);
    else void action.run(create);
  };
  const footer = (
    <>
      {step > 0 && (
        <button type="button" className="button secondary" onClick={() => setStep(step - 1)}>
          Back
        </button>
      )}
      <button
        // A button of its own: who clicks twice on "Next" hasn't seen the preview yet.
        key={step < LAST_STEP ? "next" : "create"}
        type="submit"
        form={formId}
        className="button"
        disabled={action.busy || !meetingStepComplete(step, draft.roomId, problems)}
      >
        {step < LAST_STEP ? "Next" : action.busy ? "Saving…" : words.create}
      </button>
    </>
  );
  return (
    <ModalDialog
      title={words.schedule}
      width="min(560px, 100%)"
      isWritten={!jsonEqual(draft, proposed)}
      footer={footer}
      onClose={onClose}
    >
      <form
        id={formId}
        className="forms-step"
        noValidate
        onSubmit={(event) => {
          event.preventDefault();
          goOn();
        }}
      >
        <Steps current={step} />
        <ErrorBanner text={action.error} />
        {step === 0 && <RoomField orgId={orgId} draft={draft} change={change} />}
        {step === 1 && (
          <>
            <WhatAndWhenFields orgId={orgId} draft={draft} change={change} timeZone={timeZone} />
            <Problems problems={problems} />
          </>
        )}
        {step === LAST_STEP && <Preview orgId={orgId} draft={draft} timeZone={timeZone} />}
      </form>
    </ModalDialog>
  );
}

function Steps({ current }: { current: number }) {
  return (
    <ol className="schedule-meeting-steps" aria-label="Steps">
      {STEPS.map((name, place) => (
        <li
          key={name}
          className={place < current ? "done" : undefined}
          aria-current={place === current ? "step" : undefined}
        >
          {name}
        </li>
      ))}
    </ol>
  );
}

interface PreviewProps {
  orgId: string;
  draft: MeetingDraft;
  timeZone: string;
}

function Preview({ orgId, draft, timeZone }: PreviewProps) {
  const words = useMeetingWords();
  const room = useRooms(orgId).find(({ id }) => id === draft.roomId);
  const { title, notes, minutes, repeat, invited } = draft;
  const start = startOf(draft, timeZone);
  return (
    <section className="schedule-meeting-preview" aria-label={words.preview}>
      <small>{words.preview}</small>
      <h3 dir="auto">{title.trim() || "Untitled"}</h3>
      {start !== null && (
        <p>
          <Clock size={18} aria-hidden />
          {formatMeetingTimeRange(start, start + minutes * MINUTE_MS, timeZone)}
        </p>
      )}
      <p>
        <Volume2 size={18} aria-hidden />#{room?.name ?? "room"}
      </p>
      {start !== null && repeat !== "none" && repeat !== "unknown" && (
        <p>
          <Repeat size={18} aria-hidden />
          {describeRecurrence(repeat, start, timeZone)}
        </p>
      )}
      {notes.trim() && (
        <p className="schedule-meeting-notes">
          <NotebookPen size={18} aria-hidden />
          <span dir="auto">{notes}</span>
        </p>
      )}
      {invited.length > 0 && (
        <p>
          <Users size={18} aria-hidden />
          <span>Invited: {invited.map(({ name }) => name).join(", ")}</span>
        </p>
      )}
    </section>
  );
}
