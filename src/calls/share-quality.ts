/** The quality presets of a screen share, the steps down from each, and which of them a call allows. */

/** From lowest to highest. */
export const SHARE_QUALITIES = ["standard", "smooth", "sharp", "high", "max", "max60"] as const;
export type ShareQuality = (typeof SHARE_QUALITIES)[number];
export const DEFAULT_SHARE_QUALITY: ShareQuality = "standard";

interface ShareQualityPreset {
  width: number;
  height: number;
  frameRate: number;
  /** Bits a second. */
  maxBitrate: number;
  contentHint: "detail" | "motion";
  label: string;
  hint: string;
}

export const SHARE_QUALITY_PRESETS: Record<ShareQuality, ShareQualityPreset> = {
  standard: {
    width: 1280,
    height: 720,
    frameRate: 30,
    maxBitrate: 2_500_000,
    contentHint: "detail",
    label: "Standard",
    hint: "1280×720 at 30 frames a second. Works on most connections.",
  },
  smooth: {
    width: 1280,
    height: 720,
    frameRate: 60,
    maxBitrate: 3_500_000,
    contentHint: "motion",
    label: "Smooth",
    hint: "1280×720 at 60 frames a second, for motion.",
  },
  sharp: {
    width: 1920,
    height: 1080,
    frameRate: 30,
    maxBitrate: 4_000_000,
    contentHint: "detail",
    label: "Sharp",
    hint: "1920×1080 at 30 frames a second, for text and detail.",
  },
  high: {
    width: 1920,
    height: 1080,
    frameRate: 60,
    maxBitrate: 6_000_000,
    contentHint: "motion",
    label: "High",
    hint: "1920×1080 at 60 frames a second, for games and video. Needs a fast connection and computer.",
  },
  max: {
    width: 2560,
    height: 1440,
    frameRate: 30,
    maxBitrate: 8_000_000,
    contentHint: "detail",
    label: "2K",
    hint: "2560×1440 at 30 frames a second. Needs a fast connection and computer.",
  },
  max60: {
    width: 2560,
    height: 1440,
    frameRate: 60,
    maxBitrate: 12_000_000,
    contentHint: "motion",
    label: "2K 60",
    hint: "2560×1440 at 60 frames a second, for fast games. Needs a very fast connection and computer.",
  },
};

export interface ShareQualityStep {
  height: number;
  frameRate: number;
  maxBitrate: number;
}

const at480p15 = { height: 480, frameRate: 15, maxBitrate: 600_000 };
const at720p15 = { height: 720, frameRate: 15, maxBitrate: 1_200_000 };
const at720p30 = { height: 720, frameRate: 30, maxBitrate: 2_500_000 };
const at720p60 = { height: 720, frameRate: 60, maxBitrate: 3_500_000 };
const at1080p30 = { height: 1080, frameRate: 30, maxBitrate: 4_000_000 };
const at1080p60 = { height: 1080, frameRate: 60, maxBitrate: 6_000_000 };
const at1440p30 = { height: 1440, frameRate: 30, maxBitrate: 8_000_000 };
const at1440p60 = { height: 1440, frameRate: 60, maxBitrate: 12_000_000 };

/** What a share falls back to on a weak connection or computer. The first step is the preset itself. */
export const SHARE_QUALITY_STEPS: Record<ShareQuality, readonly ShareQualityStep[]> = {
  standard: [at720p30, at720p15, at480p15],
  smooth: [at720p60, at720p30, at720p15],
  sharp: [at1080p30, at720p30, at720p15],
  high: [at1080p60, at1080p30, at720p30, at720p15],
  max: [at1440p30, at1080p30, at720p30, at720p15],
  max60: [at1440p60, at1440p30, at1080p30, at720p30, at720p15],
};

/** Consecutive samples, limited or unlimited, before a step down or up. */
export const SHARE_DOWN_AFTER = 3;
export const SHARE_UP_AFTER = 10;
/** The least time between a change and the next step down. */
export const SHARE_DOWN_GAP_MS = 8_000;
/** The wait before a step up; a step down that follows one too soon doubles it, up to the longest. */
export const SHARE_UP_WAIT_MS = 20_000;
export const SHARE_UP_WAIT_MAX_MS = 160_000;
export const SHARE_RELAPSE_MS = 30_000;

/** The size and frame rate up to which a call takes screens, whichever way the screen is turned. */
interface ScreenLimits {
  width: number;
  height: number;
  fps: number;
}

export function allowedShareQualities(limits?: readonly ScreenLimits[] | null): ShareQuality[] {
  if (!limits) return ["standard", "high"];
  const allowed = SHARE_QUALITIES.filter((quality) =>
    limits.some((limit) => fits(SHARE_QUALITY_PRESETS[quality], limit)),
  );
  return allowed.length > 0 ? allowed : [DEFAULT_SHARE_QUALITY];
}

function fits(preset: ShareQualityPreset, { width, height, fps }: ScreenLimits): boolean {
  return (
    preset.width <= Math.max(width, height) &&
    preset.height <= Math.min(width, height) &&
    preset.frameRate <= fps
  );
}

/** The wanted quality when it is allowed, else the best one below it, else the lowest. */
export function clampShareQuality(wanted: ShareQuality, allowed: readonly ShareQuality[]): ShareQuality {
  if (allowed.includes(wanted)) return wanted;
  const highest = SHARE_QUALITIES.indexOf(wanted);
  const below = allowed.findLast((quality) => SHARE_QUALITIES.indexOf(quality) <= highest);
  return below ?? allowed[0] ?? DEFAULT_SHARE_QUALITY;
}

/** Some browsers take no size for a captured screen; `frameRateOnly` is for them. */
export function shareCaptureConstraints(quality: ShareQuality, frameRateOnly = false): MediaTrackConstraints {
  const { width, height, frameRate } = SHARE_QUALITY_PRESETS[quality];
  const upTo = (value: number) => ({ ideal: value, max: value });
  if (frameRateOnly) return { frameRate: upTo(frameRate) };
  return { frameRate: upTo(frameRate), width: upTo(width), height: upTo(height) };
}

/** The captured height is 0 when the capture reports none. */
export function shareEncodingFor(step: ShareQualityStep, capturedHeight: number) {
  const scale = Math.max(1, capturedHeight / step.height);
  return {
    maxBitrate: step.maxBitrate,
    maxFramerate: step.frameRate,
    scaleResolutionDownBy: Math.round(scale * 100) / 100,
  };
}

export type ShareLimitation = "bandwidth" | "cpu" | "none" | "other";

/** Why the browser sends less than it was asked to. */
export function normaliseLimitation(reason?: string): ShareLimitation {
  if (reason === undefined) return "none";
  return reason === "bandwidth" || reason === "cpu" || reason === "none" ? reason : "other";
}
