const GLOW_MS = 1600;

/** Shows which part of a page somebody was led to. */
export function pointOut(part: HTMLElement, isStill: boolean): void {
  part.scrollIntoView({ block: "center" });
  const easing = isStill ? "step-end" : "linear";
  part.animate({ backgroundColor: ["var(--accent-soft)", "transparent"] }, { duration: GLOW_MS, easing });
}
