/** The coming meetings in a community's voice rooms. */
import { CalendarPlus } from "lucide-react";
import { useEffect } from "react";
import type { MeetingRecord } from "../../../contract/communities/meeting-records";
import { useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { StillList } from "../../application/ui/lists/still-list";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { pluralize } from "../../i18n/pluralize";
import type { OrgDetail } from "../org-records";
import { knownMeetings, reloadMeetings } from "./known-meetings";
import { MeetingRow } from "./meeting-row";
import { useMeetingWords } from "./meeting-words";
import { ScheduleMeetingDialog } from "./schedule-meeting-dialog";
import "./meetings-page.css";

export default function MeetingsPage({ title, detail: { org } }: { title: string; detail: OrgDetail }) {
  const words = useMeetingWords();
  const loaded = useServedData(knownMeetings, org.id);
  const { show, ui } = useOwnDialog();
  return (
    <PageFrame title={title}>
      <div className="meetings-page-lead">
        <p className="faint">
          {words.about}: joining one joins its room. Titles and times are readable by the server, like a
          channel's name.
        </p>
        {org.myRole !== "GUEST" && (
          <button
            type="button"
            className="button"
            onClick={() => show((onClose) => <ScheduleMeetingDialog orgId={org.id} onClose={onClose} />)}
          >
            <CalendarPlus size={16} aria-hidden />
            Schedule
          </button>
        )}
      </div>
      <ErrorBanner text={loaded.data && loaded.error} />
      <Loaded from={loaded}>{(meetings) => <MeetingList orgId={org.id} meetings={meetings} />}</Loaded>
      {ui}
    </PageFrame>
  );
}

interface MeetingListProps {
  orgId: string;
  meetings: readonly MeetingRecord[];
}

function MeetingList({ orgId, meetings }: MeetingListProps) {
  const words = useMeetingWords();
  useReloadAtEnd(orgId, meetings);
  const coming = meetings.filter(({ cancelled }) => !cancelled);
  const gone = meetings.length - coming.length;
  return (
    <>
      <StillList className="settings-card meetings-page-list" empty={<p className="faint">{words.none}</p>}>
        {coming
          .toSorted((one, other) => one.startsAt - other.startsAt)
          .map((meeting) => (
            <MeetingRow key={meeting.id} meeting={meeting} />
          ))}
      </StillList>
      {gone > 0 && <p className="faint">{pluralize(gone, "cancelled meeting")} not shown.</p>}
    </>
  );
}

/** The service's clock may be a little behind. */
const SLACK_MS = 2000;
/** A browser's timer that should wait longer goes off at once. */
const LONGEST_TIMER = 2 ** 31 - 1;

/** What is over leaves the list, and a series shows its next time. */
function useReloadAtEnd(orgId: string, meetings: readonly MeetingRecord[]): void {
  const engine = useEngine();
  const end = Math.min(...meetings.map(({ endsAt }) => endsAt));
  useEffect(() => {
    const wait = end + SLACK_MS - Date.now();
    if (wait > LONGEST_TIMER) return;
    const timer = setTimeout(() => reloadMeetings(engine, orgId), wait);
    return () => clearTimeout(timer);
  }, [engine, orgId, end]);
}
