/** Pairs of colours that go well together, for cards. */
interface ThemePreset {
  /**
   * Serves as the key of the tile, so it must be unique.
   */
  id: string;
  label: string;
  /**
   * Must be written in lower case, since `sameThemeColors` lowers only the other side. The order
   * counts too.
   */
  colors: readonly [string, string];
}

export const THEME_PRESETS: readonly ThemePreset[] = [
  { id: "sunset", label: "Sunset", colors: ["#ff7e5f", "#feb47b"] },
  { id: "ocean", label: "Ocean", colors: ["#2193b0", "#6dd5ed"] },
  { id: "grape", label: "Grape", colors: ["#8e2de2", "#4a00e0"] },
  { id: "mint", label: "Mint", colors: ["#43e97b", "#38f9d7"] },
  { id: "midnight", label: "Midnight", colors: ["#0f2027", "#2c5364"] },
  { id: "cherry", label: "Cherry", colors: ["#eb3349", "#f45c43"] },
  { id: "gold", label: "Gold", colors: ["#f7971e", "#ffd200"] },
  { id: "aurora", label: "Aurora", colors: ["#00c9ff", "#92fe9d"] },
  { id: "rose", label: "Rose", colors: ["#f472b6", "#fda4af"] },
  { id: "forest", label: "Forest", colors: ["#134e5e", "#71b280"] },
  { id: "neon", label: "Neon", colors: ["#fc00ff", "#00dbde"] },
  { id: "candy", label: "Candy", colors: ["#f9a8d4", "#a78bfa"] },
];

/** The case in which a colour is written makes no difference. */
export function sameThemeColors(colors: readonly string[] | null, preset: readonly string[]): boolean {
  // #FF7E5F with #FEB47B joins to "#ff7e5f,#feb47b" and so matches Sunset. Null gives undefined,
  // which equals no preset, and a single colour lacks the second half.
  return colors?.join().toLowerCase() === preset.join();
}
