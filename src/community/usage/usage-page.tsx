/** What a community has, stores and does, and the limits that were set for it. */
import { useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { formatByteSize } from "../../i18n/numbers";
import { pluralize } from "../../i18n/pluralize";
import type { OrgDetail } from "../org-records";
import { MeteredUsageList } from "./metered-usage-list";
import { type CommunityUsage, fetchCommunityLimits, fetchCommunityUsage, type LimitEntry } from "./usage-api";
import { formatUsageValue } from "./usage-values";
import "./usage-page.css";

/**
 * Asks for usage and limits separately, so the figures needn't wait for the limits. The limits
 * card appears only when both answers are there. The banner speaks of an error only while earlier
 * figures are still on the page; without figures, the state of the request is left to the loading
 * wrapper.
 */
export default function UsagePage({ title, detail }: { title: string; detail: OrgDetail }) {
  const engine = useEngine();
  const orgId = detail.org.id;
  // The engine and the community's id are what the request depends on, so another community means
  // asking again.
  const usage = useOnlineData(() => fetchCommunityUsage(engine, orgId), [engine, orgId]);
  const limits = useOnlineData(() => fetchCommunityLimits(engine, orgId), [engine, orgId]);
  return (
    <PageFrame title={title}>
      <ErrorBanner text={usage.data && usage.error} />
      <Loaded from={usage}>{(known) => <Figures usage={known} />}</Loaded>
      {usage.data && limits.data && <Limits limits={limits.data} />}
    </PageFrame>
  );
}

/**
 * Lays out one usage answer without fetching anything. Apps and metered figures are optional in
 * that answer: without apps their line goes and the card's title changes to match, and without
 * metering the list of bars is left out.
 */
function Figures({ usage }: { usage: CommunityUsage }) {
  const { members, files, invitations, roles, apps, metered } = usage;
  // The counts are put into words in pairs, as in "1 owner and 0 admins", while the total stands
  // on its own as the card's figure.
  const team = `${pluralize(members.owners, "owner")} and ${pluralize(members.admins, "admin")}`;
  const others = `${pluralize(members.members, "member")} and ${pluralize(members.guests, "guest")}`;
  return (
    <>
      <Card title="People" sub={`${team} · ${others}`}>
        <UsageStat value={members.total} />
      </Card>
      <Structure structure={usage.structure} />
      <Card
        title="Files"
        sub="Encrypted files the server still holds for this community's channels. It never sees what's in them."
      >
        <UsageStat value={formatByteSize(files.bytes)} label={`· ${pluralize(files.count, "file")}`} />
      </Card>
      <Card title={apps ? "Apps, roles and invitations" : "Roles and invitations"}>
        {apps && (
          <p>
            {pluralize(apps.installed, "app")} installed ·{" "}
            {pluralize(apps.connectedAccounts, "connected account")} ·{" "}
            {pluralize(apps.notifications, "app notification")}
          </p>
        )}
        <p>
          Custom roles: {roles.custom} · Active invitations: {invitations.active}
        </p>
      </Card>
      {metered && <MeteredUsageList metered={metered} />}
    </>
  );
}

/**
 * The answer doesn't say outright whether it is about a community or a workspace, so the presence
 * of a category count decides.
 */
function Structure({ structure }: Pick<CommunityUsage, "structure">) {
  const { categories, channels, archivedChannels, branches, teams, departments } = structure;
  // Compared with undefined and not tested for truth: a community with 0 categories must still get
  // the channels card, and not the one with branches and teams.
  if (categories !== undefined) {
    return (
      <Card title="Channels" sub={`Archived channels: ${archivedChannels}`}>
        <div className="usage-page-stats">
          <UsageStat value={channels} label="Channels" />
          <UsageStat value={categories} label="Categories" />
        </div>
      </Card>
    );
  }
  // Branches, teams and departments read as 0 when the service doesn't mention them, so this card
  // has a number for each.
  return (
    <Card title="Structure" sub={`Archived channels: ${archivedChannels} · Departments: ${departments}`}>
      <div className="usage-page-stats">
        <UsageStat value={branches} label="Branches" />
        <UsageStat value={teams} label="Teams" />
        <UsageStat value={channels} label="Channels" />
      </div>
    </Card>
  );
}

/**
 * Takes a plain number or text that is already formatted, such as a file size. Nothing is
 * formatted here.
 */
function UsageStat({ value, label }: { value: number | string; label?: string }) {
  return (
    <p className="usage-page-stat">
      <strong>{value}</strong> {label}
    </p>
  );
}

/**
 * Shows each limit that is set as used of allowed. The service's own flag decides whether a row is
 * marked as full; the two numbers aren't compared here.
 */
function Limits({ limits }: { limits: readonly LimitEntry[] }) {
  // An entry whose limit is null has none and is dropped, while a limit of 0 is a real one and
  // stays. The fallback to 0 further down is therefore never reached; it only satisfies the type.
  // The message about no limits goes by this filtered list, so it also appears when entries came
  // but none has a limit.
  const set = limits.filter(({ limit }) => limit !== null);
  return (
    <Card
      title="Limits"
      sub="No plan, price or upgrade exists yet; any limit here was set for this server or this community."
    >
      {set.length === 0 && <p className="faint">No plan or limits apply to this community.</p>}
      <SettingList>
        {set.map(({ key, label, limit, used, available, source }) => (
          <Setting key={key} title={label}>
            <span className={available ? undefined : "usage-page-full"}>
              {formatUsageValue(key, used)} of {formatUsageValue(key, limit ?? 0)}{" "}
              <span className="faint">
                ({source === "workspace" ? "this community's limit" : "this server's limit"})
              </span>
            </span>
          </Setting>
        ))}
      </SettingList>
    </Card>
  );
}
