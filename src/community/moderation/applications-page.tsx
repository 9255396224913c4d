/** People who have answered a community's questions to come in: those who wait, and what became of the others. */
import { useState } from "react";
import type { ApplicationRecord } from "../../../contract/communities/application-records";
import { entryOf } from "../../../contract/reading/entry-of";
import { useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { Facts } from "../../application/ui/facts";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { StillList } from "../../application/ui/lists/still-list";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import { Tabs } from "../../application/ui/tabs";
import { formatListTime } from "../../i18n/dates";
import type { OrgDetail } from "../org-records";
import { type CaseNote, Decision, useCaseNotes } from "./decision";
import { fetchApplications, handleApplication } from "./moderation-api";
import { useModerationList } from "./use-moderation-list";
import "./case-card.css";

/**
 * Spread together with a case's text and setter to form the note that Decision expects.
 */
const NOTE_FIELD = { label: "Note for the other moderators (optional)", maxLength: 300 };
/**
 * The const assertion keeps the outcomes as literal types, so Decision passes exactly "approved"
 * or "denied" to onDecide.
 */
const ANSWERS = [
  { outcome: "approved", label: "Let in" },
  { outcome: "denied", label: "Decline" },
] as const;

/**
 * Lists the applications of one status at a time. A card asks for a decision, Decision sends it
 * and then calls reload, and the fresh list decides which cards remain. The notes are kept here
 * and not in the cards, so a half-written one survives when its card goes away on a change of tab.
 */
export default function ApplicationsPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const engine = useEngine();
  const [status, setStatus] = useState<"pending" | "closed">("pending");
  const { noteOn, guard } = useCaseNotes();
  const orgId = detail.org.id;
  // Each result carries the status it was fetched for. The selected tab changes at once, but a
  // list still on display may belong to the other one: after a click on "Answered", status is
  // "closed" while listed can still be "pending". The empty text and the list's key follow listed,
  // so they fit what is shown, and the list is mounted anew when the status of its content
  // changes.
  const loaded = useModerationList(
    async () => ({ ...(await fetchApplications(engine, orgId, status)), listed: status }),
    [engine, orgId, status],
  );
  // The waiting count comes with the data of either tab, so it is shown on both. reload also runs
  // when another moderator was faster, which takes the settled case off the waiting list.
  const { data, reload } = loaded;
  return (
    <PageFrame title={title}>
      {guard}
      <Tabs
        label={title}
        tabs={[
          { id: "pending", label: data ? `Waiting (${data.pending})` : "Waiting" },
          { id: "closed", label: "Answered" },
        ]}
        chosen={status}
        onChoose={setStatus}
      />
      <ErrorBanner text={data && loaded.error} />
      <Loaded from={loaded}>
        {({ applications, listed }) => (
          <StillList
            key={listed}
            className="case-card-list"
            empty={
              <p className="faint">{listed === "pending" ? "No one is waiting." : "Nothing answered yet."}</p>
            }
          >
            {applications.map((application) => (
              <ApplicationCard
                key={application.id}
                application={application}
                note={noteOn(application.id)}
                onAnswered={reload}
              />
            ))}
          </StillList>
        )}
      </Loaded>
    </PageFrame>
  );
}

interface ApplicationCardProps {
  application: ApplicationRecord;
  note: CaseNote;
  onAnswered: () => void;
}

/**
 * A pending application gets the note field and buttons; any other status gets a line saying what
 * became of it, followed by the moderators' note if there is one.
 */
function ApplicationCard({ application, note, onAnswered }: ApplicationCardProps) {
  const engine = useEngine();
  // questions and answers belong together by position: answers[1] is the reply to questions[1].
  // Sorting or filtering one without the other would put replies under the wrong questions. The
  // list is never reordered here, so the position can also serve as the key.
  const { id, user, questions, answers, createdAt, status } = application;
  return (
    <Card
      title={user.displayName || "Someone"}
      sub={`@${user.username || "unknown"} · applied ${formatListTime(createdAt)}`}
    >
      <dl className="case-card-answers">
        {questions.map((question, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two questions may read the same
          <div key={place}>
            <dt dir="auto">{question}</dt>
            <dd dir="auto">{answers[place]}</dd>
          </div>
        ))}
      </dl>
      {status === "pending" ? (
        <Decision
          note={{ ...NOTE_FIELD, ...note }}
          outcomes={ANSWERS}
          onDecide={(outcome, written) => handleApplication(engine, id, outcome, written)}
          onDecided={onAnswered}
        />
      ) : (
        <p className="faint">
          <Facts of={[describeAnswer(application), application.note]} />
        </p>
      )}
    </Card>
  );
}

/**
 * A case without a recorded name still reads as a sentence: "denied" with handledByName null gives
 * "Declined by a moderator". A withdrawn application names nobody, as no moderator ended it.
 */
function describeAnswer({ status, handledByName }: ApplicationRecord): string {
  const name = handledByName ?? "a moderator";
  // Keyed by plain strings, not by the known statuses, so that a status this table lacks can be
  // looked up and falls through to the last text.
  const outcomes: Readonly<Record<string, string>> = {
    approved: `Let in by ${name}`,
    denied: `Declined by ${name}`,
    withdrawn: "Withdrawn",
  };
  return entryOf(outcomes, status) ?? "Status set in a newer version of Vantro";
}
