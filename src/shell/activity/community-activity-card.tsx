import type { OrgActivityEntry } from "../../../contract/communities/community-records";
import { ApiError } from "../../application/api/api";
import { fetchOrgActivity } from "../../application/api/conversation-api";
import { routePath } from "../../application/navigation/routes";
import { errorMessageOr, ReadableError } from "../../application/readable-error";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useOnlineData } from "../../application/ui/data/online-data";
import { SkeletonRows } from "../../application/ui/skeleton";
import { conversationTitle } from "../../community/channels/conversation-title";
import { seekMeeting } from "../../community/meetings/known-meetings";
import { formatTimeAgo } from "../../i18n/dates";
import { activityAction } from "./activity-actions";
import { ActivityCard } from "./activity-card";

export function CommunityActivityCard({ orgId }: { orgId: string }) {
  const engine = useEngine();
  const { data, error } = useOnlineData(async () => {
    try {
      return await fetchOrgActivity(engine, orgId);
    } catch (failure) {
      const isGuest = failure instanceof ApiError && failure.status === 403;
      throw new ReadableError(
        isGuest
          ? "Guests can't see the community's activity."
          : errorMessageOr(failure, "Couldn't load activity."),
      );
    }
  }, [engine, orgId]);
  return (
    <ActivityCard title="Community activity">
      {!data && !error && <SkeletonRows count={4} />}
      {error && <p role="alert">{error}</p>}
      {data?.length === 0 && <p>Nothing has changed here recently.</p>}
      <ul className="plain-list">
        {data?.map((entry) => (
          <AuditActivityRow key={entry.id} entry={entry} />
        ))}
      </ul>
    </ActivityCard>
  );
}

function AuditActivityRow({ entry }: { entry: OrgActivityEntry }) {
  const engine = useEngine();
  const { action, actorName, target, detail, at } = entry;
  const { text, Icon } = activityAction(action);
  const place = useAppState((state) =>
    target && target in state.conversations ? conversationTitle(state, target, engine.device.userId) : null,
  );
  return (
    <li className="activity-view-change">
      <span className="activity-row-icon">
        <Icon size={18} aria-hidden />
      </span>
      <span>
        <b dir="auto">{actorName ?? "Someone"}</b> {text}{" "}
        {target && place && (
          <a href={routePath({ section: "activity", conversationId: target })} dir="auto">
            {place}
          </a>
        )}
        {target && detail && action.startsWith("meeting.") && (
          <a
            href={routePath({ section: "workspace", workspacePage: "meetings" })}
            dir="auto"
            onClick={() => seekMeeting(engine, target)}
          >
            {detail}
          </a>
        )}
        <small>{formatTimeAgo(at)}</small>
      </span>
    </li>
  );
}
