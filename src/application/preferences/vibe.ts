/** Colour themes: a gradient of two or three colours that tints the whole app. */

interface VibeGradient {
  id: string;
  label: string;
  /**
   * The built-in ones have two; the user's own may have three.
   */
  colours: readonly [string, string];
}

export const VIBE_GRADIENTS: readonly VibeGradient[] = [
  { id: "mint-wave", label: "Mint wave", colours: ["#6ee7b7", "#38bdf8"] },
  { id: "peach", label: "Peach", colours: ["#fdba74", "#fde68a"] },
  { id: "lavender", label: "Lavender", colours: ["#a5b4fc", "#c4b5fd"] },
  { id: "cotton", label: "Cotton candy", colours: ["#f9a8d4", "#fcd34d"] },
  { id: "tangerine", label: "Tangerine", colours: ["#fb923c", "#fbbf24"] },
  { id: "lilac", label: "Lilac", colours: ["#e879f9", "#93c5fd"] },
  { id: "seafoam", label: "Seafoam", colours: ["#67e8f9", "#86efac"] },
  { id: "sand", label: "Sand", colours: ["#d9c48a", "#a3b18a"] },
  { id: "coral", label: "Coral", colours: ["#fb7185", "#fb923c"] },
  { id: "sky-grape", label: "Sky grape", colours: ["#22d3ee", "#c084fc"] },
  { id: "jade", label: "Jade", colours: ["#10b981", "#0ea5e9"] },
  { id: "ruby", label: "Ruby", colours: ["#be123c", "#7f1d1d"] },
  { id: "indigo", label: "Indigo night", colours: ["#6366f1", "#7c3aed"] },
  { id: "rust", label: "Rust", colours: ["#c2410c", "#9a3412"] },
  { id: "dusk", label: "Dusk", colours: ["#8b5cf6", "#d946ef"] },
  { id: "lagoon", label: "Lagoon", colours: ["#06b6d4", "#3b82f6"] },
  { id: "sunset", label: "Sunset", colours: ["#f43f5e", "#f59e0b"] },
  { id: "aurora", label: "Aurora", colours: ["#2dd4bf", "#6366f1"] },
  { id: "neon", label: "Neon", colours: ["#e879f9", "#22d3ee"] },
  { id: "deep-sea", label: "Deep sea", colours: ["#1e40af", "#1e3a8a"] },
];

/**
 * Takes six digits, so "#abc" fails. It carries no g flag, with which repeated tests would start
 * from where the last match ended.
 */
export const HEX_COLOUR = /^#[0-9a-f]{6}$/i;

/** The colours of a theme's id; "custom" stands for the user's own, and none for what can't be shown. */
export function vibeColours(vibe: string | null, custom: readonly string[] | null): readonly string[] | null {
  // An id that isn't in the list, such as one since removed, gives null just as no theme does.
  if (vibe !== "custom") return VIBE_GRADIENTS.find((gradient) => gradient.id === vibe)?.colours ?? null;
  const usable =
    custom &&
    (custom.length === 2 || custom.length === 3) &&
    custom.every((colour) => HEX_COLOUR.test(colour));
  // Null, a single colour or one malformed entry all end in null; nothing is repaired.
  return usable ? custom : null;
}

export function vibeGradient(colours: readonly string[]): string {
  // Two colours give "linear-gradient(135deg, #6ee7b7, #38bdf8)", and a third is simply joined on.
  return `linear-gradient(135deg, ${colours.join(", ")})`;
}

export function applyVibe(
  element: HTMLElement,
  vibe: string | null,
  custom: readonly string[] | null,
  strength: number,
): void {
  const colours = vibeColours(vibe, custom);
  if (!colours) {
    // The attribute and both properties go together, so that nothing of the former theme is left
    // on the element. This makes it right to call again at each change.
    delete element.dataset.vibe;
    element.style.removeProperty("--vibe");
    element.style.removeProperty("--vibe-strength");
    return;
  }
  element.dataset.vibe = "on";
  element.style.setProperty("--vibe", vibeGradient(colours));
  // The stylesheet gets a share from 0 to 1: 60 becomes "0.6" and 140 is held at "1". The clamp is
  // needed here because an update in memory isn't range-checked.
  element.style.setProperty("--vibe-strength", String(Math.min(100, Math.max(0, strength)) / 100));
}
