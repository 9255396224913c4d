/** What is counted for a community, in words. */
import { formatByteSize } from "../../i18n/numbers";

export function isByteMetric(key: string): boolean {
  return key.endsWith("bytes");
}

export function formatUsageValue(key: string, value: number): string {
  return isByteMetric(key) ? formatByteSize(value) : String(value);
}
