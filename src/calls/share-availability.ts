/** Whether this window can share its screen, and why its share looks worse than asked for. */
import type { ShareReport } from "./call-state";
import { SHARE_QUALITY_PRESETS, SHARE_QUALITY_STEPS } from "./share-quality";

export function screenShareAvailability(): { ok: boolean; reason: string | null } {
  const refuse = (reason: string) => ({ ok: false, reason });
  if (!window.isSecureContext) {
    return refuse("Screen sharing needs a secure connection. Open Vantro over HTTPS and try again.");
  }
  if (!navigator.mediaDevices?.getDisplayMedia) {
    return refuse(
      "This computer doesn't support sharing your screen. You can still watch screens shared by other people here.",
    );
  }
  return { ok: true, reason: null };
}

/** Null when nothing is missing. */
export function shareShortfallText({
  quality,
  captured,
  level,
  limitation,
}: Pick<ShareReport, "quality" | "captured" | "level" | "limitation">): string | null {
  const { label, width, height, frameRate } = SHARE_QUALITY_PRESETS[quality];
  const parts: string[] = [];
  if (captured && captured.width < 0.95 * width && captured.height < 0.95 * height) {
    parts.push(`your computer captures ${captured.width}×${captured.height}`);
  }
  if (captured?.frameRate && captured.frameRate < 0.9 * frameRate) {
    parts.push(`at most ${Math.round(captured.frameRate)} frames a second`);
  }
  const step = SHARE_QUALITY_STEPS[quality][level];
  if (level > 0 && step) {
    const weakness = limitation === "cpu" ? "computer" : "connection";
    parts.push(`lowered to ${step.height}p at ${step.frameRate} fps for your ${weakness}`);
  }
  if (parts.length === 0) return null;
  return `${label} asks for ${width}×${height} at ${frameRate} fps: ${parts.join(", ")}.`;
}
