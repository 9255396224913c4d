/** Lengths, names and types of voice messages. */

/** Shorter ones were a slip of the finger. */
export const SHORTEST_RECORDING = 1000;
export const LONGEST_RECORDING = 600_000;

/** In order of preference: the first is played by every device. */
const RECORDED_TYPES = [
  "audio/mp4;codecs=mp4a.40.2",
  "audio/mp4",
  "audio/webm;codecs=opus",
  "audio/ogg;codecs=opus",
  "audio/webm",
];

/** Null where nothing can be recorded. */
export function pickVoiceRecordingMime(): string | null {
  if (typeof MediaRecorder === "undefined") return null;
  return RECORDED_TYPES.find((type) => MediaRecorder.isTypeSupported(type)) ?? null;
}

export function baseMimeType(mime: string): string {
  return (mime.split(";")[0] ?? "").trim().toLowerCase();
}

const ENDINGS: Readonly<Record<string, string>> = { "audio/mp4": "m4a", "audio/ogg": "ogg" };

export function voiceMessageFileName(mime: string, now: number): string {
  const [day, time] = new Date(now)
    .toISOString()
    .replace(/[-:]|\..*/g, "")
    .split("T");
  return `voice-${day}-${time}.${ENDINGS[baseMimeType(mime)] ?? "webm"}`;
}

export function formatVoiceClock(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

/** The length is the sender's word. */
export function clampVoiceDuration(ms = 0): number {
  return Math.min(LONGEST_RECORDING, Math.max(0, ms));
}
