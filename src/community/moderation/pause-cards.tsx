/** Closing a community to newcomers, or its members' new conversations, until a time; and hearing of crowds. */
import type { Org } from "../../../contract/communities/community-records";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { useRedrawAt } from "../../application/ui/redraw-at";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { formatEnd } from "../../i18n/dates";
import { isActiveUntil, PAUSE_DURATIONS, type SecuritySettings, updateOrgSecurity } from "./safety";
import "./case-card.css";

export function PauseCards({ org }: { org: Org }) {
  const hasAlerts = useServerFeature("activity-alerts");
  const { activityAlert } = org;
  return (
    <>
      {activityAlert && (
        <p className="banner warning" role="status">
          {activityAlert.count} people joined within 10 minutes. Check that it's expected.
        </p>
      )}
      <PauseCard
        org={org}
        field="invitesPausedUntil"
        title="Pause joining"
        sub="Nobody can join, by invitation or openly, until the pause ends."
      />
      <PauseCard
        org={org}
        field="dmsPausedUntil"
        title="Pause new DMs"
        sub="Members can't start new direct conversations with each other. Existing ones and moderators aren't affected."
      />
      {hasAlerts && <AlertsCard org={org} />}
    </>
  );
}

function useSecurityChange({ id }: Org) {
  const engine = useEngine();
  const action = useAction();
  const change = (changes: Partial<SecuritySettings>) =>
    void action.run(() => updateOrgSecurity(engine, id, changes));
  return { action, change };
}

interface PauseCardProps {
  org: Org;
  field: "invitesPausedUntil" | "dmsPausedUntil";
  title: string;
  sub: string;
}

function PauseCard({ org, field, title, sub }: PauseCardProps) {
  const { action, change } = useSecurityChange(org);
  const until = org[field];
  useRedrawAt(until);
  return (
    <Card title={title} sub={sub}>
      <ErrorBanner text={action.error} />
      <div className="case-card-buttons">
        {isActiveUntil(until, Date.now()) ? (
          <>
            <span className="tag">Paused until {formatEnd(until)}</span>
            <button
              type="button"
              className="button secondary small"
              disabled={action.busy}
              onClick={() => change({ [field]: null })}
            >
              Resume
            </button>
          </>
        ) : (
          PAUSE_DURATIONS.map(({ label, ms }) => (
            <button
              key={ms}
              type="button"
              className="button secondary small"
              aria-label={`${title}: ${label}`}
              disabled={action.busy}
              onClick={() => change({ [field]: Date.now() + ms })}
            >
              {label}
            </button>
          ))
        )}
      </div>
    </Card>
  );
}

function AlertsCard({ org }: { org: Org }) {
  const { action, change } = useSecurityChange(org);
  return (
    <Card title="Activity alerts">
      <ErrorBanner text={action.error} />
      <SwitchSetting
        title="Tell moderators when many people join at once"
        label="Activity alerts"
        hint="10 or more joins within 10 minutes. Nothing is paused automatically."
        on={org.activityAlerts}
        disabled={action.busy}
        onChange={(activityAlerts) => change({ activityAlerts })}
      />
    </Card>
  );
}
