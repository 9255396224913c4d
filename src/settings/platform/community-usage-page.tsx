/** What each community uses, and how much it may have. */
import { useCallback, useState } from "react";
import { USAGE_METRIC_LABELS } from "../../../contract/communities/usage-labels";
import { useEngine } from "../../application/state/engine-context";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { useListData } from "../../application/ui/lists/list-data";
import { LoadedList } from "../../application/ui/lists/loaded-list";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { ButtonSetting } from "../../application/ui/settings/setting";
import { fetchPlatformUsage, type PlatformUsage } from "../../community/usage/usage-api";
import { formatUsageValue } from "../../community/usage/usage-values";
import { formatDayLabel, inText } from "../../i18n/dates";
import { SegmentedChips } from "../profile/look/look-choices";
import { LimitsDialog } from "./limits-dialog";
import "./community-usage-page.css";

/**
 * The values are strings because they identify the chips. `as const` keeps them literal, so the
 * type of `days` allows these three and nothing else; the request turns the choice into a number.
 */
const PERIODS = [
  ["7", "7 days"],
  ["30", "30 days"],
  ["90", "90 days"],
] as const;

/**
 * Each entry pairs a metric's key with the word after its value. The order here is the order in a
 * row's hint.
 */
const SUMMARY = [
  ["seats.members", "members"],
  ["seats.active_30d", "active"],
  ["storage.bytes", "stored"],
  ["api.requests", "API requests"],
  ["workflows.runs", "workflow runs"],
] as const;

type Workspace = PlatformUsage["workspaces"][number];

const keyOf = ({ id }: Workspace) => id;
const nameOf = ({ name }: Workspace) => name;

export default function CommunityUsagePage({ title }: { title: string }) {
  const engine = useEngine();
  const [days, setDays] = useState<(typeof PERIODS)[number][0]>("30");
  // Both things that the request reads are dependencies, so choosing another period loads again.
  const usage = useListData(() => fetchPlatformUsage(engine, Number(days)), [engine, days]);
  const { show, ui } = useOwnDialog();
  const { data, reload } = usage;
  // Taken from the answer and not from the chosen `days`, so the dialog's heading names the period
  // that its numbers cover. The 0 stands in while there is no data, and then there are no rows to
  // open a dialog from.
  const measuredDays = data?.days ?? 0;
  const row = useCallback(
    (workspace: Workspace) => {
      // `reload` goes along as `onSaved`, so the list shows the new limits after a save.
      const openLimits = (onClose: () => void) => (
        <LimitsDialog workspace={workspace} days={measuredDays} onClose={onClose} onSaved={reload} />
      );
      return (
        <ButtonSetting
          title={workspace.name}
          hint={`${summaryOf(workspace)}\n${originOf(workspace)}`}
          onClick={() => show(openLimits)}
        />
      );
    },
    [show, reload, measuredDays],
  );
  // An error goes to the banner while there is data to keep showing. Without data the banner gets
  // none, and the list receives the error with the rest of `usage`.
  return (
    <PageFrame
      title={title}
      lead="Counts and sizes the server measured: never content, file names or who did what. Nothing charges anyone."
    >
      <SegmentedChips label="Period" options={PERIODS} value={days} onChange={setDays} />
      <ErrorBanner text={data && usage.error} />
      <div className="settings-card community-usage-page">
        <LoadedList
          label="Communities"
          from={{ ...usage, data: data?.workspaces ?? null }}
          keyOf={keyOf}
          nameOf={nameOf}
          row={row}
          rowHeight="88px"
          empty={<p className="faint">There are no communities yet.</p>}
        />
      </div>
      {ui}
    </PageFrame>
  );
}

function summaryOf({ usage }: Workspace): string {
  // A metric that the server left out counts as 0: with 6 members, 2048 bytes and nothing else,
  // the text starts "6 members · 0 active · 2.0 KB stored".
  return SUMMARY.map(([key, word]) => `${formatUsageValue(key, usage[key] ?? 0)} ${word}`).join(" · ");
}

function originOf({ createdAt, limits }: Workspace): string {
  // Widened to plain string keys, so that a limit whose key has no label can still be looked up;
  // it then appears under the key itself.
  const labels = new Map<string, string>(Object.entries(USAGE_METRIC_LABELS));
  const own = limits.map(({ key, limit }) => `${labels.get(key) ?? key} ${formatUsageValue(key, limit)}`);
  const limited = own.length === 0 ? "" : ` · own limits: ${own.join(", ")}`;
  return `Made ${inText(formatDayLabel(createdAt))}${limited}`;
}
