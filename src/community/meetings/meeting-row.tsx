/** One meeting of the list: when and where it is, who comes, and whether the user does. */
import { CalendarPlus, Pencil, Volume2, X } from "lucide-react";
import { Fragment, useEffect, useRef } from "react";
import {
  MEETING_RESPONSES,
  type MeetingRecord,
  type MeetingResponse,
} from "../../../contract/communities/meeting-records";
import { localTimeZone } from "../../../contract/time/zoned-time";
import { exportMeetingIcs, meetingFileName } from "../../application/meetings/calendar-file";
import { describeRecurrence, formatMeetingTimeRange } from "../../application/meetings/meeting-texts";
import { cancelMeeting, respondToMeeting } from "../../application/meetings/meetings-api";
import { navigateTo } from "../../application/navigation/routes";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { QuestionDialog } from "../../application/ui/dialogs/question";
import { Facts } from "../../application/ui/facts";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { useRadioKeys } from "../../application/ui/forms/radio-keys";
import { offerFile } from "../../application/ui/offer-file";
import { pointOut } from "../../application/ui/point-out";
import { useReducedMotion } from "../../people/look/motion";
import { EditMeetingDialog } from "./edit-meeting-dialog";
import { isMeetingSought, reloadMeetings } from "./known-meetings";
import "./meeting-row.css";

/** Of an invited person; a newer service may send others. */
const MEETING_RESPONSE_LABELS: ReadonlyMap<string, string> = new Map([
  ["accepted", "Going"],
  ["tentative", "Maybe"],
  ["declined", "Not going"],
  ["pending", "No answer yet"],
]);

/**
 * Answering and cancelling share one action, so while either runs the answer buttons and the
 * cancel button are disabled, and an error of either shows in the same banner. The row doesn't
 * change its meeting itself: the new state arrives with the reloaded list.
 */
export function MeetingRow({ meeting }: { meeting: MeetingRecord }) {
  const engine = useEngine();
  const action = useAction();
  const { show, ui } = useOwnDialog();
  const { id, orgId, title, description, room, startsAt, participants, myResponse, canEdit } = meeting;
  const act = (step: () => Promise<unknown>) =>
    void action.run(async () => {
      // The reload waits for the step, or the list could be fetched before the change is made.
      // When the step fails, there is no reload and the row stays as it was.
      await step();
      reloadMeetings(engine, orgId);
    });
  // Nothing is sent from here. The request goes out when the user agrees, and the text warns of
  // the later times if the meeting repeats.
  const askToCancel = () =>
    show((onClose) => (
      <QuestionDialog
        // "Cancel" is the way out.
        title={`Call off "${title}"?`}
        text={`It's cancelled for everybody${meeting.repeat ? ", with all its later times" : ""}.`}
        confirm="Call off"
        danger
        onAgree={() => act(() => cancelMeeting(engine, id))}
        onClose={onClose}
      />
    ));
  const row = useRef<HTMLDivElement>(null);
  const isStill = useReducedMotion();
  // Points the row out when a link elsewhere led to this meeting. isMeetingSought forgets the id
  // as soon as it matches, so a later run of the effect, say after isStill changes, doesn't do it
  // again. The row is checked first, so that the id isn't used up without anything to point at.
  useEffect(() => {
    if (row.current && isMeetingSought(engine, id)) pointOut(row.current, isStill);
  }, [engine, id, isStill]);
  return (
    <div ref={row} className="meeting-row">
      <DaySheet startsAt={startsAt} />
      <strong dir="auto">{title}</strong>
      <span className="meeting-row-tools">
        <button
          type="button"
          className="icon-button"
          aria-label="Add to my calendar"
          title="Add to my calendar (.ics)"
          onClick={() => downloadMeeting(meeting)}
        >
          <CalendarPlus size={18} aria-hidden />
        </button>
        {canEdit && (
          <>
            <button
              type="button"
              className="icon-button"
              aria-label={`Edit ${title}`}
              onClick={() => show((onClose) => <EditMeetingDialog meeting={meeting} onClose={onClose} />)}
            >
              <Pencil size={18} aria-hidden />
            </button>
            <button
              type="button"
              className="icon-button"
              aria-label={`Cancel ${title}`}
              disabled={action.busy}
              onClick={askToCancel}
            >
              <X size={18} aria-hidden />
            </button>
          </>
        )}
      </span>
      <div className="meeting-row-body">
        <p>
          <Facts of={factsOf(meeting)} />
        </p>
        {description && (
          <p className="meeting-row-notes" dir="auto">
            {description}
          </p>
        )}
        <p>
          <People participants={participants} />
        </p>
        <ErrorBanner text={action.error} />
        <div className="meeting-row-answers">
          {myResponse !== null && (
            <Answers
              answer={myResponse}
              isBusy={action.busy}
              onAnswer={(response) => act(() => respondToMeeting(engine, id, response))}
            />
          )}
          {room && (
            <button
              type="button"
              className="button secondary small"
              title="Open the voice room"
              onClick={() => navigateTo({ section: "home", conversationId: room.id })}
            >
              <Volume2 size={14} aria-hidden />
              Room
            </button>
          )}
        </div>
      </div>
      {ui}
    </div>
  );
}

interface AnswersProps {
  /**
   * A plain string, since the service may send an answer that this app doesn't offer. No button is
   * checked then.
   */
  answer: string;
  isBusy: boolean;
  onAnswer: (response: MeetingResponse) => void;
}

/**
 * Acts as a radio group built of buttons. The checked one follows the answer in the record, not
 * the click, so it moves once the list has been reloaded.
 */
function Answers({ answer, isBusy, onAnswer }: AnswersProps) {
  const radioKeys = useRadioKeys(MEETING_RESPONSES, answer);
  return (
    <div className="meeting-row-choice" role="radiogroup" aria-label="Your answer">
      {MEETING_RESPONSES.map((response) => (
        // biome-ignore lint/a11y/useSemanticElements: an answer is sent at once, and not while the keys pass it by
        <button
          key={response}
          type="button"
          role="radio"
          aria-checked={response === answer}
          {...radioKeys(response)}
          disabled={isBusy}
          onClick={() => onAnswer(response)}
        >
          {MEETING_RESPONSE_LABELS.get(response)}
        </button>
      ))}
    </div>
  );
}

/** The day on which it begins here, as a small sheet of a calendar. The line beside it says it in words. */
function DaySheet({ startsAt }: { startsAt: number }) {
  // No time zone is given, so the day is the one where the user is: a start at 20:00 UTC on 5
  // March shows 5 in London and 6 in Kathmandu. Month and day are formatted apart because each has
  // its own element.
  const part = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat("en-GB", options).format(startsAt);
  return (
    <span className="meeting-row-day" aria-hidden>
      <small>{part({ month: "short" })}</small>
      <b>{part({ day: "numeric" })}</b>
    </span>
  );
}

/**
 * Entries that don't apply come out as false, null or undefined rather than being left out. The
 * time range is told in the user's zone, but the repeat in the meeting's own, since a weekday
 * there can be another one here. A series is described by its first start, or by this one if no
 * first is given.
 */
function factsOf(meeting: MeetingRecord) {
  const { startsAt, endsAt, firstStartsAt = startsAt, timeZone, repeat, room, organizer } = meeting;
  return [
    formatMeetingTimeRange(startsAt, endsAt, localTimeZone()),
    repeat === "unknown" && "repeats (set in a newer app)",
    repeat && repeat !== "unknown" && describeRecurrence(repeat, firstStartsAt, timeZone),
    room ? `#${room.name ?? "room"}` : "room gone",
    `organized by ${organizer.name ?? "someone"}`,
  ];
}

/**
 * Gives, for example, "Ada (going), someone (no answer yet)". A response without a label is shown
 * as it was sent. The bdi keeps a name written from right to left from reordering the brackets and
 * commas around it.
 */
function People({ participants }: Pick<MeetingRecord, "participants">) {
  if (participants.length === 0) return "Open to the room";
  return participants.map(({ id, name, response }, place) => (
    <Fragment key={id}>
      {place > 0 && ", "}
      <bdi>{name ?? "someone"}</bdi> ({MEETING_RESPONSE_LABELS.get(response)?.toLowerCase() ?? response})
    </Fragment>
  ));
}

/**
 * The file is made in the browser from the record that the row already has, without asking the
 * server for it.
 */
function downloadMeeting(meeting: MeetingRecord): void {
  const file = new Blob([exportMeetingIcs(meeting, Date.now())], { type: "text/calendar" });
  offerFile(file, meetingFileName(meeting.title));
}
