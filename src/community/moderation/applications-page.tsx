/** People who have answered a community's questions to come in: those who wait, and what became of the others. */
import { useState } from "react";
import { entryOf } from "../../application/entry-of";
import { useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import { Tabs } from "../../application/ui/tabs";
import { formatListTime } from "../../i18n/dates";
import type { OrgDetail } from "../org-records";
import { Decision } from "./decision";
import { type ApplicationRecord, fetchApplications, handleApplication } from "./moderation-api";
import { useModerationList } from "./use-moderation-list";
import "./case-card.css";

const NOTE_FIELD = { label: "Note for the other moderators (optional)", maxLength: 300 };
const ANSWERS = [
  { outcome: "approved", label: "Let in" },
  { outcome: "denied", label: "Decline" },
] as const;

export default function ApplicationsPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const engine = useEngine();
  const [status, setStatus] = useState<"pending" | "closed">("pending");
  const orgId = detail.org.id;
  const loaded = useModerationList(() => fetchApplications(engine, orgId, status), [engine, orgId, status]);
  const { data, reload } = loaded;
  return (
    <PageFrame title={title}>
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
        {({ applications }) =>
          applications.length === 0 ? (
            <p className="faint">{status === "pending" ? "No one is waiting." : "Nothing answered yet."}</p>
          ) : (
            applications.map((application) => (
              <ApplicationCard key={application.id} application={application} onAnswered={reload} />
            ))
          )
        }
      </Loaded>
    </PageFrame>
  );
}

interface ApplicationCardProps {
  application: ApplicationRecord;
  onAnswered: () => void;
}

function ApplicationCard({ application, onAnswered }: ApplicationCardProps) {
  const engine = useEngine();
  const { id, user, questions, answers, createdAt, status } = application;
  const answer = async (outcome: "approved" | "denied", note: string) => {
    await handleApplication(engine, id, outcome, note);
    onAnswered();
  };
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
        <Decision noteField={NOTE_FIELD} outcomes={ANSWERS} onDecide={answer} />
      ) : (
        <p className="faint" dir="auto">
          {describeAnswer(application)}
        </p>
      )}
    </Card>
  );
}

function describeAnswer({ status, handledByName, note }: ApplicationRecord): string {
  const name = handledByName ?? "a moderator";
  const outcomes: Readonly<Record<string, string>> = {
    approved: `Let in by ${name}`,
    denied: `Declined by ${name}`,
    withdrawn: "Withdrawn",
  };
  const outcome = entryOf(outcomes, status) ?? "Status set in a newer version of Vantro";
  return note ? `${outcome} · ${note}` : outcome;
}
