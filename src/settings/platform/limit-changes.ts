/** Limits as they are typed: bytes as megabytes, and nothing where a community has no limit of its own. */
import { USAGE_METRIC_LABELS } from "../../../contract/communities/usage-labels";
import type { PlatformUsage } from "../../community/usage/usage-api";
import { isByteMetric } from "../../community/usage/usage-values";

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

export function limitProblem(key: string, text = ""): string | null {
  const typed = Number(text.trim());
  const isLimit = Number.isInteger(typed) && typed >= 0 && Number.isSafeInteger(typed * unitOf(key));
  return isLimit ? null : "Limits are whole numbers, 0 or more.";
}

/** Null when something can't be a limit. In the changes, null takes a limit away. */
export function limitChanges(limits: OwnLimits, texts: LimitTexts): Record<string, number | null> | null {
  if (LIMIT_KEYS.some((key) => limitProblem(key, texts[key]))) return null;
  const known = new Map(limits.map(({ key, limit }) => [key, limit]));
  const changes: Record<string, number | null> = {};
  for (const key of LIMIT_KEYS) {
    const text = texts[key]?.trim() ?? "";
    const limit = text === "" ? null : Number(text) * unitOf(key);
    if (limit !== (known.get(key) ?? null)) changes[key] = limit;
  }
  return changes;
}
