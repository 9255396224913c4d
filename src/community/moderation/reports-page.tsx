/** What members have reported to the moderators of a community, and what these make of it. */
import { Check, Paperclip } from "lucide-react";
import { useState } from "react";
import type { ReportContent, ReportRecord } from "../../../contract/communities/report-records";
import { REPORT_LIMITS } from "../../../contract/communities/report-records";
import { entryOf } from "../../../contract/reading/entry-of";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { Facts } from "../../application/ui/facts";
import { ErrorBanner, InfoBanner } from "../../application/ui/forms/forms";
import { StillList } from "../../application/ui/lists/still-list";
import { nameToneClass } from "../../application/ui/pictures/avatar";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Tabs } from "../../application/ui/tabs";
import { formatListTime } from "../../i18n/dates";
import { formatByteSize } from "../../i18n/numbers";
import { NameAndUsername } from "../../people/person-summary";
import type { OrgDetail } from "../org-records";
import { type CaseNote, Decision, useCaseNotes } from "./decision";
import { fetchReports, handleReport, REPORT_REASONS, type ReportsKind } from "./reports-api";
import { useModerationList } from "./use-moderation-list";
import "./case-card.css";

/**
 * Spread into the open report's Decision before the report's own CaseNote, so a key present in
 * both takes the CaseNote's value. Reopening gets no note field.
 */
const NOTE_FIELD = { label: "Note for other moderators (optional)", maxLength: REPORT_LIMITS.note };
/**
 * Offered while a report is open. The literal types that "as const" keeps let each outcome fit the
 * union that onDecide in ReportCard accepts; plain strings would not.
 */
const WAYS_TO_CLOSE = [
  { outcome: "actioned", label: "Mark as handled", icon: <Check size={14} aria-hidden /> },
  { outcome: "dismissed", label: "Dismiss" },
] as const;
/**
 * The single way on from a closed report, whichever outcome closed it.
 */
const REOPEN = [{ outcome: "open", label: "Reopen" }] as const;

/**
 * The chosen tab decides which kind of report is fetched, and each card calls reload after a
 * decision. That fetches rows and open count together, so a report closed under Open leaves the
 * list in the same step that lowers the number on the tab.
 */
export default function ReportsPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const engine = useEngine();
  const [status, setStatus] = useState<ReportsKind>("open");
  const { org, permissions } = detail;
  // Called once for the page and not in each card: noteOn hands every card the note that belongs
  // to its report's id, and guard has to be rendered for the page as a whole.
  const { noteOn, guard } = useCaseNotes();
  // The answer carries the status it was fetched for. Rows, the list's key and the words for an
  // empty list go by this "listed" and not by the chosen tab, so a list of open reports is never
  // described as closed ones while the other tab's answer is on its way.
  const loaded = useModerationList(
    async () => ({ ...(await fetchReports(engine, org.id, status)), listed: status }),
    [engine, org.id, status],
  );
  // Until there is data the Open tab has no number and the banner above the list gets no error
  // text; Loaded is handed the whole state for that time. With data present, a failed reload shows
  // its error above the rows. The count is read from the answer for either tab, so it also stands
  // there while Closed is chosen.
  const { data, reload } = loaded;
  return (
    <PageFrame title={title}>
      {guard}
      <Tabs
        label={title}
        tabs={[
          { id: "open", label: data ? `Open (${data.open})` : "Open" },
          { id: "closed", label: "Closed" },
        ]}
        chosen={status}
        onChoose={setStatus}
      />
      <p className="faint">Closed reports are deleted after 90 days. Moderators never see who reported.</p>
      <ErrorBanner text={data && loaded.error} />
      <Loaded from={loaded}>
        {({ reports, listed }) => (
          <StillList
            key={listed}
            className="case-card-list"
            empty={
              <p className="faint">
                {listed === "open" ? "No open reports." : "No closed reports in the last 90 days."}
              </p>
            }
          >
            {reports.map((report) => (
              <ReportCard
                key={report.id}
                report={report}
                note={noteOn(report.id)}
                isOwner={permissions.isOwner}
                onHandled={reload}
              />
            ))}
          </StillList>
        )}
      </Loaded>
    </PageFrame>
  );
}

/**
 * One report with what the page knows about the person looking at it.
 */
interface ReportCardProps {
  report: ReportRecord;
  /** Of the moderator who looks at it. */
  note: CaseNote;
  /** Somebody has to handle what is about the owner. */
  isOwner: boolean;
  /**
   * Called once a decision has gone through; the page passes its reload.
   */
  onHandled: () => void;
}

/**
 * Ends in one of three ways, tested in this order: a report about the user shows a banner and no
 * buttons, unless the user is the owner; an open one offers both ways to close it, with a note;
 * any other offers to reopen it. The test for the user comes first, so it holds for closed reports
 * too.
 */
function ReportCard({ report, note, isOwner, onHandled }: ReportCardProps) {
  const engine = useEngine();
  const { reason, content, status, target } = report;
  // A reason missing from REPORT_REASONS is shown as the service's raw word, so the card still has
  // a heading.
  const label = REPORT_REASONS.find((known) => known.reason === reason)?.label ?? reason;
  // Shared by both Decision elements below. The report's id is bound here, so Decision needs to
  // know only the outcome and the written note.
  const decision = {
    onDecide: (outcome: "open" | "actioned" | "dismissed", written: string) =>
      handleReport(engine, report.id, outcome, written),
    onDecided: onHandled,
  };
  return (
    <article className="settings-card titled">
      <header className="described">
        <div>
          <h2>{label}</h2>
          <p className="faint">
            <Facts of={placeOf(report)} />
          </p>
        </div>
      </header>
      {content && <Content content={content} />}
      {report.note && (
        <p className="faint" dir="auto">
          Their note: {report.note}
        </p>
      )}
      {status !== "open" && (
        <p className="faint">
          <Facts of={[describeOutcome(report), report.handledNote]} />
        </p>
      )}
      {target?.id === engine.device.userId && !isOwner ? (
        <InfoBanner text="This report is about you, so another moderator handles it." />
      ) : status === "open" ? (
        <Decision note={{ ...NOTE_FIELD, ...note }} outcomes={WAYS_TO_CLOSE} {...decision} />
      ) : (
        <Decision outcomes={REOPEN} {...decision} />
      )}
    </article>
  );
}

/**
 * The parts of the line under the heading, in order. A report without a target in the channel
 * "general" gives "Someone", "in #general" and the time; without a conversation name the middle
 * part is falsy instead of a text.
 */
function placeOf({ target, conversationName, createdAt }: ReportRecord) {
  const person = target ? <NameAndUsername {...target} /> : "Someone";
  const place = conversationName && `in #${conversationName}`;
  return [person, place, formatListTime(createdAt)];
}

/**
 * Keyed by plain strings and not by the known statuses, so that a status this table lacks can
 * still be looked up and reach the fallback in describeOutcome.
 */
const OUTCOMES: Readonly<Record<string, string>> = { actioned: "Handled", dismissed: "Dismissed" };

/**
 * Used for reports that are not open. "actioned" without a handledBy becomes "Handled by a
 * moderator"; a status outside OUTCOMES gets the fallback words before the same "by".
 */
function describeOutcome({ status, handledBy }: ReportRecord): string {
  const outcome = entryOf(OUTCOMES, status) ?? "Changed in a newer version of Vantro";
  return `${outcome} by ${handledBy?.displayName ?? "a moderator"}`;
}

/**
 * Shows the messages before the reported one, then its text, then its files, each only where
 * present. The line about the reporter's claim stands above text and files, while each message
 * before it carries its own claim through Speaker. A file's size is compared with null, so a file
 * of 0 bytes still shows its size.
 */
function Content({ content: { text, attachments, context, claimed } }: { content: ReportContent }) {
  return (
    <>
      {context && (
        <div className="case-card-context">
          <h3>Before it</h3>
          {context.map(({ text: said, ...speaker }, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a report doesn't change any more
            <p key={place}>
              <Facts of={[<Speaker key="speaker" {...speaker} />, said]} between=" " />
            </p>
          ))}
        </div>
      )}
      {claimed && (text || attachments) && <p className="faint">Claimed by the reporter:</p>}
      {text && (
        <blockquote className="case-card-text" dir="auto">
          {text}
        </blockquote>
      )}
      {attachments?.map(({ name, size }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two files may have the same name
        <p key={place} className="case-card-file">
          <Paperclip size={14} aria-hidden />
          <span>
            <Facts of={[name, size !== null && formatByteSize(size)]} />
          </span>
        </p>
      ))}
    </>
  );
}

/**
 * Gets what is left of a context message once its text is taken out. The name comes from the users
 * in the state, not from the report, so someone who isn't there is called "Someone" and gets no
 * name colour.
 */
function Speaker({ senderUserId, claimed }: { senderUserId: string; claimed?: boolean }) {
  const user = useAppState(({ users }) => users[senderUserId]);
  const name = user?.displayName ?? "Someone";
  return (
    <strong className={user && nameToneClass(user.avatarColor)}>
      {claimed ? `${name} (claimed by the reporter):` : `${name}:`}
    </strong>
  );
}
