/** The pictures of Vantro's own badges: what each is for, on a shield of a metal. */

export type BadgeTier = "bronze" | "silver" | "gold" | "mythic";

/** Light, full and deep. */
const METALS: Readonly<Record<BadgeTier, readonly [string, string, string]>> = {
  bronze: ["#f0c39b", "#c8814a", "#7c4521"],
  silver: ["#f3f6f8", "#b4c0ca", "#5f6d79"],
  gold: ["#fff0b8", "#f0b43c", "#8f5d10"],
  mythic: ["#ffd9f0", "#b76df0", "#4d2a86"],
};

/** The sign stands in the middle of a square of 64 units. */
export function drawBadge(tier: BadgeTier, sign: string): string {
  const [light, full, deep] = METALS[tier];
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64">
    <linearGradient id="metal" x2="0" y2="1"><stop stop-color="${light}"/><stop offset="1" stop-color="${full}"/></linearGradient>
    <path d="M32 3 57 16v27c0 3-2 5-4 6L32 61 11 49c-2-1-4-3-4-6V16Z" fill="url(#metal)" stroke="${deep}" stroke-width="2.5" stroke-linejoin="round"/>
    <g fill="${deep}">${sign}</g>
  </svg>`;
}
