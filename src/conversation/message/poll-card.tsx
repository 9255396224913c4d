/** A poll: the question, the answers with their votes, and the user's own. */
import { ChartColumnBig, Check, Clock, Lock } from "lucide-react";
import { type CSSProperties, useEffect, useState } from "react";
import type { PollDefinition } from "../../../contract/messages/message-payload";
import { MINUTE_MS } from "../../../contract/time/durations";
import { closePoll, vote } from "../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../application/messages/local-message";
import { firstWords } from "../../application/messages/message-preview";
import {
  countPollVoters,
  isPollClosed,
  pollBallots,
  pollPercent,
  tallyPollVotes,
} from "../../application/messages/rich/polls";
import type { RichContent } from "../../application/messages/rich-content";
import { errorMessageOr } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { type Action, useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { useRadioKeys } from "../../application/ui/forms/radio-keys";
import { Switch } from "../../application/ui/forms/switch";
import { getDateFormatters } from "../../i18n/dates";
import { pluralize } from "../../i18n/pluralize";
import { useMessagePlace } from "./message-place";
import { PollVotesDialog } from "./poll-votes-dialog";
import "./poll-card.css";

/** The clock that wakes the card may run a little early. */
const AFTER_END = 25;

const voteFailure = (error: unknown) => errorMessageOr(error, "Couldn't save your vote. Try again.");
const closeFailure = (error: unknown) => errorMessageOr(error, "Couldn't close this poll. Try again.");

interface PollCardProps {
  message: LocalMessage;
  poll: PollDefinition;
}

export function PollCard({ message, poll }: PollCardProps) {
  const engine = useEngine();
  const { rights } = useMessagePlace();
  const [isShowingVotes, setShowingVotes] = useState(false);
  const closing = useAction(closeFailure);
  const [isAsking, setAsking] = useState(false);
  const rich = message.rich ?? {};
  const now = usePollClock(rich);
  const isClosed = isPollClosed(rich, now);
  const { voting, chosen, press, remove, isAnonymous, changeAnonymous } = useOwnVote(message, poll);
  const voters = countPollVoters(rich);
  const mayVote = rights.react && !isClosed;

  const close = async () => {
    await closing.run(() => closePoll(engine, message));
    setAsking(false);
  };

  return (
    <fieldset className="poll-card" aria-label={`Poll: ${poll.question}`} aria-busy={voting.busy}>
      <div className="poll-card-head">
        <ChartColumnBig size={16} aria-hidden />
        <span>POLL · {poll.multi ? "MULTIPLE ANSWERS" : "SINGLE ANSWER"}</span>
        {isClosed ? (
          <span className="tag">
            <Lock size={12} aria-hidden /> Closed
          </span>
        ) : (
          <span className="tag live">Open</span>
        )}
      </div>
      <strong dir="auto">{firstWords(poll.question)}</strong>
      <p>{instructionOf(poll, isClosed)}</p>
      <Answers
        rich={rich}
        poll={poll}
        chosen={chosen}
        isClosed={isClosed}
        isDisabled={!mayVote}
        isBusy={voting.busy}
        onPress={press}
      />
      <div className="poll-card-foot">
        <span>{pluralize(voters, "person voted", "people voted")}</span>
        <button type="button" className="link-button" onClick={() => setShowingVotes(true)}>
          View votes
        </button>
      </div>
      {poll.multi && voters > 0 && <p>Percentages are of voters. Multiple answers can total over 100%.</p>}
      {mayVote && (
        <label className="poll-card-anonymous">
          <span className="two-lines">
            <span>Vote anonymously</span>
            <small>Hide your name in poll results</small>
          </span>
          <Switch
            aria-label="Vote anonymously"
            aria-disabled={voting.busy}
            on={isAnonymous}
            onChange={changeAnonymous}
          />
        </label>
      )}
      <div className="poll-card-foot">
        <TimeLeft poll={poll} isClosed={isClosed} now={now} />
        {mayVote && chosen.length > 0 && (
          <button type="button" className="link-button" aria-disabled={voting.busy} onClick={remove}>
            Remove my vote
          </button>
        )}
        {message.outgoing && rights.post && !isClosed && (
          <button type="button" className="link-button" onClick={() => setAsking(true)}>
            Close poll
          </button>
        )}
      </div>
      {(voting.error ?? closing.error) && (
        <p className="poll-card-error" role="alert">
          {voting.error ?? closing.error}
        </p>
      )}
      {isShowingVotes && <PollVotesDialog rich={rich} poll={poll} onClose={() => setShowingVotes(false)} />}
      {isAsking && <CloseDialog action={closing} onConfirm={close} onClose={() => setAsking(false)} />}
    </fieldset>
  );
}

function useOwnVote(message: LocalMessage, poll: PollDefinition) {
  const engine = useEngine();
  const voting = useAction(voteFailure);
  const { userId } = engine.device;
  const rich = message.rich ?? {};
  const chosen = pollBallots(rich).find(({ voterId }) => voterId === userId)?.choices ?? [];
  const storedAnonymous = rich.votePrivacy?.[userId] === true;
  const [wantsAnonymous, setWantsAnonymous] = useState(storedAnonymous);
  const isAnonymous = chosen.length > 0 ? storedAnonymous : wantsAnonymous;

  const send = (choices: readonly string[], anonymous = isAnonymous) =>
    void voting.run(() => vote(engine, message, choices, anonymous));
  const press = (id: string) => {
    if (chosen.includes(id)) send(chosen.filter((choice) => choice !== id));
    else send(poll.multi ? [...chosen, id] : [id]);
  };
  const changeAnonymous = (anonymous: boolean) => {
    setWantsAnonymous(anonymous);
    if (chosen.length > 0) send(chosen, anonymous);
  };
  return { voting, chosen, press, remove: () => send([]), isAnonymous, changeAnonymous };
}

function instructionOf({ multi }: PollDefinition, isClosed: boolean): string {
  if (isClosed) return "Voting has ended. The final results are below.";
  return `Choose one ${multi ? "or more answers" : "answer"}. You can change your vote.`;
}

/** The present, as far as the card shows it: it moves each minute, and right after the end. */
function usePollClock(rich: RichContent): number {
  const [now, setNow] = useState(Date.now);
  const end = rich.pollClosed ? undefined : rich.poll?.endsAt;
  useEffect(() => {
    if (end === undefined || end <= now) return;
    const wait = Math.max(AFTER_END, Math.min(end + AFTER_END - now, MINUTE_MS));
    const timer = setTimeout(() => setNow(Date.now()), wait);
    return () => clearTimeout(timer);
  }, [end, now]);
  return now;
}

interface AnswersProps {
  rich: RichContent;
  poll: PollDefinition;
  chosen: readonly string[];
  isClosed: boolean;
  isDisabled: boolean;
  /** Presses do nothing for the moment. The buttons stay enabled, or the one that was pressed would lose the focus. */
  isBusy: boolean;
  onPress: (id: string) => void;
}

function Answers({ rich, poll, chosen, isClosed, isDisabled, isBusy, onPress }: AnswersProps) {
  const answers = tallyPollVotes(rich);
  const voters = countPollVoters(rich);
  const radioKeys = useRadioKeys(
    answers.map(({ id }) => id),
    chosen[0],
  );
  const most = Math.max(...answers.map(({ votes }) => votes));
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles take a name
    <div className="poll-card-answers" role={poll.multi ? "group" : "radiogroup"} aria-label="Poll answers">
      {answers.map(({ id, text, emoji, votes }) => {
        const percent = pollPercent(votes, voters);
        const isLeading = isClosed && votes > 0 && votes === most;
        return (
          // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles can be checked
          <button
            key={id}
            type="button"
            className={isLeading ? "poll-card-answer leading" : "poll-card-answer"}
            role={poll.multi ? "checkbox" : "radio"}
            aria-checked={chosen.includes(id)}
            {...(!poll.multi && radioKeys(id))}
            aria-label={`${text}, ${pluralize(votes, "vote")}, ${percent}% of voters`}
            disabled={isDisabled}
            aria-disabled={isBusy || undefined}
            style={{ "--share": `${percent}%` } as CSSProperties}
            onClick={({ detail }) => detail > 1 || onPress(id)}
          >
            <span className="poll-card-mark">{chosen.includes(id) && <Check size={12} aria-hidden />}</span>
            <span className="poll-card-text" dir="auto">
              {emoji && `${emoji} `}
              {firstWords(text)}
            </span>
            <small>{votes}</small>
            <b>{percent}%</b>
          </button>
        );
      })}
    </div>
  );
}

function TimeLeft({ poll, isClosed, now }: { poll: PollDefinition; isClosed: boolean; now: number }) {
  if (isClosed) {
    return (
      <span>
        <Lock size={14} aria-hidden />
        Voting closed
      </span>
    );
  }
  const { endsAt } = poll;
  if (endsAt === undefined) return <span>No closing time</span>;
  return (
    <span title={fullTime(endsAt)}>
      <Clock size={14} aria-hidden />
      {timeLeftText(endsAt - now)}
    </span>
  );
}

export function timeLeftText(left: number): string {
  const minutes = Math.max(1, Math.ceil(left / MINUTE_MS));
  return minutes >= 60 ? `Ends in ${Math.ceil(minutes / 60)}h` : `Ends in ${minutes}m`;
}

/** The end is the sender's word, and may lie beyond what a date can hold. */
function fullTime(time: number): string | undefined {
  return Number.isNaN(new Date(time).getTime()) ? undefined : getDateFormatters().full.format(time);
}

interface CloseDialogProps {
  action: Action;
  onConfirm: () => void;
  onClose: () => void;
}

function CloseDialog({ action: { busy }, onConfirm, onClose }: CloseDialogProps) {
  const dismiss = () => {
    if (!busy) onClose();
  };
  return (
    <ModalDialog
      title="Close this poll?"
      onClose={dismiss}
      footer={
        <>
          <button type="button" className="button secondary" disabled={busy} onClick={onClose}>
            Cancel
          </button>
          <button type="button" className="button" disabled={busy} onClick={onConfirm}>
            {busy ? "Closing…" : "Close poll"}
          </button>
        </>
      }
    >
      <p>Voting will end for everyone. The results and voter list will remain available.</p>
    </ModalDialog>
  );
}
