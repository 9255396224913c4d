/** Reports a person or a message in two steps: what is wrong, and a last look at who will see what. */
import { ChevronRight } from "lucide-react";
import { useState } from "react";
import { REPORT_LIMITS } from "../../../contract/communities/report-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { Engine } from "../../application/engine/engine";
import type { LocalMessage } from "../../application/messages/local-message";
import { describeWith } from "../../application/readable-error";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ErrorBanner, InfoBanner } from "../../application/ui/forms/forms";
import { SelectField } from "../../application/ui/forms/select-field";
import { TextArea } from "../../application/ui/forms/text-area";
import { LongText } from "../../conversation/text/long-text";
import { buildReportContent } from "./report-content";
import {
  type NewReport,
  REPORT_REASONS,
  type ReportReason,
  type ReportReceipt,
  reportGoesToCommunity,
  sendReport,
} from "./reports-api";
import "./report-dialog.css";

interface ReportedPerson {
  kind: "person";
  userId: string;
  name: string;
  /** Whose moderators may be told. */
  communities: readonly { id: string; name: string }[];
  /** The one that is chosen at first. */
  orgId?: string | null;
}

interface ReportedMessage {
  kind: "message";
  message: LocalMessage;
  conversation: Pick<Conversation, "id" | "type">;
  orgName: string | null;
}

type ReportTarget = ReportedPerson | ReportedMessage;

interface ReportDialogProps {
  target: ReportTarget;
  /** Offers to block the person instead. */
  onBlock?: () => void;
  onClose: () => void;
}

/** Enough to hold the messages before it among all that isn't one. */
const LOOKED_THROUGH = 50;
const TEAM = "";

const describeFailure = describeWith("Couldn't send the report.");

export default function ReportDialog({ target, onBlock, onClose }: ReportDialogProps) {
  const [reason, setReason] = useState<ReportReason | null>(null);
  const [written, setWritten] = useState<Written>({
    note: "",
    orgId: target.kind === "person" ? (target.orgId ?? TEAM) : TEAM,
  });
  const [receipt, setReceipt] = useState<ReportReceipt | null>(null);
  const title = target.kind === "person" ? `Report ${target.name}` : "Report message";
  if (receipt) {
    return (
      <ModalDialog
        title={title}
        onClose={onClose}
        footer={
          <button type="button" className="button" data-autofocus onClick={onClose}>
            Done
          </button>
        }
      >
        <InfoBanner text={outcomeOf(receipt)} />
      </ModalDialog>
    );
  }
  if (reason) {
    const back = () => setReason(null);
    const change = (changes: Partial<Written>) => setWritten({ ...written, ...changes });
    return (
      <Review
        {...{ title, target, reason, written, onClose }}
        onChange={change}
        onBack={back}
        onSent={setReceipt}
      />
    );
  }
  return (
    <ModalDialog title={title} subtitle="What's wrong?" isWritten={written.note !== ""} onClose={onClose}>
      <ul className="report-dialog-reasons">
        {REPORT_REASONS.map((choice) => (
          <li key={choice.reason}>
            <button type="button" className="list-row" onClick={() => setReason(choice.reason)}>
              <span className="two-lines">
                <span>{choice.label}</span>
                {choice.reason === "illegal" && <small>Goes to Vantro's team</small>}
              </span>
              <ChevronRight className="turns" size={18} aria-hidden />
            </button>
          </li>
        ))}
      </ul>
      {onBlock && <BlockInstead target={target} onBlock={onBlock} onClose={onClose} />}
    </ModalDialog>
  );
}

function outcomeOf({ repeated, to }: ReportReceipt): string {
  if (repeated) return "You already reported this message";
  return to === "community" ? "Report sent to the moderators" : "Report sent to Vantro's team";
}

type BlockInsteadProps = Required<Pick<ReportDialogProps, "target" | "onBlock" | "onClose">>;

function BlockInstead({ target, onBlock, onClose }: BlockInsteadProps) {
  const sender = useAppState(({ users }) =>
    target.kind === "message" ? users[target.message.senderUserId]?.displayName : null,
  );
  const name = target.kind === "person" ? target.name : (sender ?? "this person");
  const block = () => {
    onClose();
    onBlock();
  };
  return (
    <button type="button" className="button plain small report-dialog-block" onClick={block}>
      Just don't want to see them? Block {name}
    </button>
  );
}

/** It stays while another reason is chosen. */
interface Written {
  note: string;
  /** Whose moderators are told, or the team's mark. */
  orgId: string;
}

interface ReviewProps extends Pick<ReportDialogProps, "target" | "onClose"> {
  title: string;
  reason: ReportReason;
  written: Written;
  onChange: (changes: Partial<Written>) => void;
  onBack: () => void;
  onSent: (receipt: ReportReceipt) => void;
}

function Review({ title, target, reason, written, onChange, onBack, onSent, onClose }: ReviewProps) {
  const engine = useEngine();
  const action = useAction(describeFailure);
  const { note, orgId } = written;
  const label = REPORT_REASONS.find((known) => known.reason === reason)?.label;
  const type = target.kind === "message" ? target.conversation.type : null;
  const isForCommunity = reportGoesToCommunity(reason, type, orgId !== TEAM);
  const communities = target.kind === "person" && reason !== "illegal" ? target.communities : [];
  const send = () =>
    void action.run(async () => {
      const about =
        target.kind === "person"
          ? { targetUserId: target.userId, ...(orgId && reason !== "illegal" && { orgId }) }
          : await describeMessage(engine, target);
      onSent(await sendReport(engine, { ...about, reason, note }));
    });
  return (
    <ModalDialog
      title={title}
      subtitle="Review your report"
      isWritten={note !== ""}
      onClose={onClose}
      footer={
        <>
          <button type="button" className="button secondary" disabled={action.busy} onClick={onBack}>
            Back
          </button>
          <button type="button" className="button danger" disabled={action.busy} onClick={send}>
            {action.busy ? "Sending…" : "Send report"}
          </button>
        </>
      }
    >
      <div className="forms-step">
        <ErrorBanner text={action.error} />
        {communities.length > 0 && (
          <SelectField
            label="Send to"
            value={orgId}
            options={[
              { value: TEAM, label: "Vantro's team" },
              ...communities.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            onValue={(chosen) => onChange({ orgId: chosen })}
          />
        )}
        <p>
          <strong>{label}.</strong> {describeWay(target, orgId, isForCommunity)}
        </p>
        <Shared target={target} isForCommunity={isForCommunity} />
        <TextArea
          label="Add details (optional)"
          rows={3}
          maxLength={REPORT_LIMITS.note}
          value={note}
          onValue={(typed) => onChange({ note: typed })}
        />
      </div>
    </ModalDialog>
  );
}

function describeWay(target: ReportTarget, orgId: string, isForCommunity: boolean): string {
  if (!isForCommunity) return "Goes to Vantro's team.";
  const chosen =
    target.kind === "message" ? target.orgName : target.communities.find(({ id }) => id === orgId)?.name;
  return `Goes to the moderators of ${chosen ?? "the community"}. They won't see that it was you.`;
}

function Shared({ target, isForCommunity }: Pick<ReviewProps, "target"> & { isForCommunity: boolean }) {
  return (
    <section className="report-dialog-shared" aria-label="What's shared">
      <h3>What's shared</h3>
      {target.kind === "person" ? (
        <p>Who you're reporting, the reason and your note.</p>
      ) : (
        <>
          <p>
            This message and up to {REPORT_LIMITS.before} messages before it, as you see them.{" "}
            {isForCommunity ? "The" : "Vantro's"} moderators see them only when you send this report.
          </p>
          {target.message.text && (
            <blockquote dir="auto">
              <LongText text={target.message.text} draw={(part) => part} />
            </blockquote>
          )}
        </>
      )}
    </section>
  );
}

async function describeMessage(
  { store }: Engine,
  { message, conversation }: ReportedMessage,
): Promise<Omit<NewReport, "reason" | "note">> {
  const earlier = await store.latestMessages(conversation.id, LOOKED_THROUGH, message);
  return {
    targetUserId: message.senderUserId,
    conversationId: conversation.id,
    messageId: message.id,
    content: buildReportContent(message, earlier),
  };
}
