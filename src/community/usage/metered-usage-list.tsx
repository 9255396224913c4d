/** What has been measured day by day, as small bars with their sum. */
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import type { MeteredUsage } from "./usage-api";
import { formatUsageValue } from "./usage-values";
import "./metered-usage-list.css";

/**
 * The drawing has no view box, so these are its size in pixels and also the units in which the
 * bars are placed.
 */
const WIDTH = 90;
const HEIGHT = 20;

/**
 * Only counters get bars, as their daily values add up to something; other kinds show just their
 * total.
 */
export function MeteredUsageList({ metered: { days, metrics } }: { metered: MeteredUsage }) {
  return (
    <Card
      title={`Measured over the last ${days} days`}
      sub="Counts and sizes only: never message content or who did what. Members, active members and stored files are today's figures."
    >
      <SettingList>
        {metrics.map(({ metric, label, kind, total, daily }) => (
          <Setting key={metric} title={label}>
            {kind === "counter" && (
              <UsageSparkBars label={`${label} per day`} values={daily.map(({ value }) => value)} />
            )}
            <strong>{formatUsageValue(metric, total)}</strong>
          </Setting>
        ))}
      </SettingList>
    </Card>
  );
}

function UsageSparkBars({ values, label }: { values: readonly number[]; label: string }) {
  // With 30 days each slot is 3 wide: a bar of 2 and a gap of 1. The lower bound keeps an empty
  // list from dividing by zero.
  const slot = WIDTH / Math.max(1, values.length);
  const scale = Math.max(1, ...values);
  return (
    <svg className="metered-usage-bars" role="img" aria-label={label} width={WIDTH} height={HEIGHT}>
      {values.map((value, index) => {
        // Small values stay visible and differ from none: for 0, 1 and 1000 the heights are 1, 2
        // and 20, since 1 would come to just 0.02.
        const height = value === 0 ? 1 : Math.max(2, (value / scale) * HEIGHT);
        return (
          <rect
            // biome-ignore lint/suspicious/noArrayIndexKey: a day is only its place in the row
            key={index}
            x={index * slot}
            y={HEIGHT - height}
            width={Math.max(1, slot - 1)}
            height={height}
            rx={1}
          />
        );
      })}
    </svg>
  );
}
