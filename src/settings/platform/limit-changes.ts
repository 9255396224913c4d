/** Limits as they are typed: bytes as megabytes, and nothing where a community has no limit of its own. */
import type { PlatformUsage } from "../../community/audit/usage-api";
import { USAGE_METRIC_LABELS } from "../../community/audit/usage-labels";
import { isByteMetric } from "../../community/audit/usage-values";

const MIB = 1024 * 1024;

export const LIMIT_KEYS = Object.keys(USAGE_METRIC_LABELS) as (keyof typeof USAGE_METRIC_LABELS)[];

type OwnLimits = PlatformUsage["workspaces"][number]["limits"];
type LimitTexts = Readonly<Record<string, string>>;

function unitOf(key: string): number {
  return isByteMetric(key) ? MIB : 1;
}

export function limitTexts(limits: OwnLimits): LimitTexts {
  return Object.fromEntries(limits.map(({ key, limit }) => [key, String(Math.round(limit / unitOf(key)))]));
}

/** Null when something isn't a whole number. In the changes, null takes a limit away. */
export function limitChanges(limits: OwnLimits, texts: LimitTexts): Record<string, number | null> | null {
  const known = new Map(limits.map(({ key, limit }) => [key, limit]));
  const changes: Record<string, number | null> = {};
  for (const key of LIMIT_KEYS) {
    const text = texts[key]?.trim() ?? "";
    const limit = text === "" ? null : Number(text) * unitOf(key);
    if (limit !== null && !(Number.isSafeInteger(limit) && Number.isInteger(Number(text)) && limit >= 0)) {
      return null;
    }
    if (limit !== (known.get(key) ?? null)) changes[key] = limit;
  }
  return changes;
}
