import { DAY_MS, HOUR_MS, MINUTE_MS } from "../../../contract/time/durations";

/** How long people wait between messages, and for how long they mute a channel. */

export const SLOWMODE_OPTIONS: readonly { seconds: number; label: string }[] = [
  { seconds: 0, label: "Off" },
  { seconds: 5, label: "5 seconds" },
  { seconds: 10, label: "10 seconds" },
  { seconds: 30, label: "30 seconds" },
  { seconds: 60, label: "1 minute" },
  { seconds: 300, label: "5 minutes" },
  { seconds: 900, label: "15 minutes" },
  { seconds: 3600, label: "1 hour" },
  { seconds: 21_600, label: "6 hours" },
];

export function slowModeLabel(seconds: number): string {
  return SLOWMODE_OPTIONS.find((option) => option.seconds === seconds)?.label ?? `${seconds} seconds`;
}

export function slowModeWaitText(until: number, now: number): string {
  const seconds = Math.max(0, Math.ceil((until - now) / 1000));
  const minutes = Math.floor(seconds / 60);
  if (minutes === 0) return `${seconds} s`;
  if (minutes < 60) return inUnits([minutes, "min"], [seconds % 60, "s"]);
  return inUnits([Math.floor(minutes / 60), "h"], [minutes % 60, "min"]);
}

function inUnits(large: [number, string], small: [number, string]): string {
  return [large, small]
    .filter(([count]) => count > 0)
    .map(([count, unit]) => `${count} ${unit}`)
    .join(" ");
}

export const MUTE_DURATIONS: readonly { label: string; ms: number | null }[] = [
  { label: "For 15 minutes", ms: 15 * MINUTE_MS },
  { label: "For 1 hour", ms: HOUR_MS },
  { label: "For 3 hours", ms: 3 * HOUR_MS },
  { label: "For 8 hours", ms: 8 * HOUR_MS },
  { label: "For 24 hours", ms: DAY_MS },
  { label: "Until I turn it back on", ms: null },
];
