/** What each community uses, and how much it may have. */
import { useState } from "react";
import { useEngine } from "../../application/state/engine-context";
import { ErrorBanner } from "../../application/ui/forms";
import { Loaded } from "../../application/ui/loaded";
import { useOnlineData } from "../../application/ui/online-data";
import { useOwnDialog } from "../../application/ui/own-dialog";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { ButtonSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { fetchPlatformUsage, type PlatformUsage } from "../../community/audit/usage-api";
import { USAGE_METRIC_LABELS } from "../../community/audit/usage-labels";
import { formatUsageValue } from "../../community/audit/usage-values";
import { formatDayLabel } from "../../i18n/dates";
import { SegmentedChips } from "../profile/look/look-choices";
import { LimitsDialog } from "./limits-dialog";

/**
 * The first of each pair is the value and the second its label. With "as const" the values become
 * the type of the chosen period, so the state can hold nothing but "7", "30" or "90".
 */
const PERIODS = [
  ["7", "7 days"],
  ["30", "30 days"],
  ["90", "90 days"],
] as const;

/**
 * The order here is the order in the hint. Each key is looked up in the usage of a community and
 * also tells formatUsageValue how to write the number, so bytes and plain counts can stand side by
 * side.
 */
const SUMMARY = [
  ["seats.members", "members"],
  ["seats.active_30d", "active"],
  ["storage.bytes", "stored"],
  ["api.requests", "API requests"],
  ["workflows.runs", "workflow runs"],
] as const;

type Workspace = PlatformUsage["workspaces"][number];

/**
 * Lists the communities with their usage for the chosen period; pressing one opens the dialog for
 * its limits. A failed reload shows its error above the older list, because the banner needs both
 * data and an error.
 */
export default function CommunityUsagePage({ title }: { title: string }) {
  const engine = useEngine();
  const [days, setDays] = useState<(typeof PERIODS)[number][0]>("30");
  // The chips work with strings, so the period becomes a number only for the request. A change of
  // days asks again.
  const usage = useOnlineData(() => fetchPlatformUsage(engine, Number(days)), [engine, days]);
  const { show, ui } = useOwnDialog();
  // The days come from the loaded answer and not from the chips, so the dialog gets the period to
  // which the figures of this workspace belong.
  const openLimits = (workspace: Workspace, measuredDays: number) =>
    show((onClose) => (
      <LimitsDialog
        workspace={workspace}
        days={measuredDays}
        onClose={onClose}
        onSaved={() => {
          // Saving closes the dialog and then loads the list again, since the hints quote the
          // limits that have just changed.
          onClose();
          usage.reload();
        }}
      />
    ));
  return (
    <PageFrame
      title={title}
      lead="Counts and sizes the server measured: never content, file names or who did what. Nothing charges anyone."
    >
      <SegmentedChips label="Period" options={PERIODS} value={days} onChange={setDays} />
      <ErrorBanner text={usage.data && usage.error} />
      <Loaded from={usage}>
        {({ workspaces, days: measuredDays }) => (
          <Card>
            {workspaces.map((workspace) => (
              <ButtonSetting
                key={workspace.id}
                title={workspace.name}
                hint={`${summaryOf(workspace)}\n${originOf(workspace)}`}
                onClick={() => openLimits(workspace, measuredDays)}
              />
            ))}
          </Card>
        )}
      </Loaded>
      {ui}
    </PageFrame>
  );
}

function summaryOf({ usage }: Workspace): string {
  // A metric that is absent from the answer counts as 0, so the line has the same five parts for
  // every community.
  return SUMMARY.map(([key, word]) => `${formatUsageValue(key, usage[key] ?? 0)} ${word}`).join(" · ");
}

function originOf({ createdAt, limits }: Workspace): string {
  // The keys are widened to plain strings because a limit may have a key without a label. The
  // lookup then gives undefined and the raw key is shown instead.
  const labels = new Map<string, string>(Object.entries(USAGE_METRIC_LABELS));
  const own = limits.map(({ key, limit }) => `${labels.get(key) ?? key} ${formatUsageValue(key, limit)}`);
  // Without limits of its own, a community's line ends after the date.
  const limited = own.length === 0 ? "" : ` · own limits: ${own.join(", ")}`;
  return `Made ${formatDayLabel(createdAt)}${limited}`;
}
