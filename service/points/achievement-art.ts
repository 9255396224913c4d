/** The pictures of Vantro's own badges: what each is for, on a shield of a metal. */
import { answerDrawing } from "../people/answer-drawing";
import type { Routes } from "../router";
import { ACHIEVEMENTS, type Achievement } from "./achievements";

/** Light, full and deep. */
const METALS: Readonly<Record<Achievement["tier"], readonly [string, string, string]>> = {
  bronze: ["#f0c39b", "#c8814a", "#7c4521"],
  silver: ["#f3f6f8", "#b4c0ca", "#5f6d79"],
  gold: ["#fff0b8", "#f0b43c", "#8f5d10"],
  mythic: ["#ffd9f0", "#b76df0", "#4d2a86"],
};

const SIGNS: Readonly<Record<Achievement["icon"], string>> = {
  flame: '<path d="M32 17c1 7 10 10 10 19a10 10 0 0 1-20 0c0-4 2-7 5-9 0 3 1 4 3 5 2-4 2-9 2-15Z"/>',
  speech:
    '<path d="M22 20h20a4 4 0 0 1 4 4v13a4 4 0 0 1-4 4H31l-7 6v-6h-2a4 4 0 0 1-4-4V24a4 4 0 0 1 4-4Z"/>',
  crown: '<path d="m18 24 7 6 7-11 7 11 7-6-3 19H21Z"/>',
  door: '<path d="M22 17h16v30H22Z"/><path d="m38 17 6 4v28l-6-2Z" opacity=".6"/>',
};

/** The sign stands in the middle of a square of 64 units. */
export function drawBadge(tier: Achievement["tier"], sign: string): string {
  const [light, full, deep] = METALS[tier];
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64">
    <linearGradient id="metal" x2="0" y2="1"><stop stop-color="${light}"/><stop offset="1" stop-color="${full}"/></linearGradient>
    <path d="M32 3 57 16v27c0 3-2 5-4 6L32 61 11 49c-2-1-4-3-4-6V16Z" fill="url(#metal)" stroke="${deep}" stroke-width="2.5" stroke-linejoin="round"/>
    <g fill="${deep}">${sign}</g>
  </svg>`;
}

/** Beside the pictures of the communities' pins. */
export function achievementArtRoutes(): Routes {
  return Object.fromEntries(
    ACHIEVEMENTS.map(({ id, tier, icon }) => [
      `GET /v2/pins/${id}/image`,
      () => answerDrawing(drawBadge(tier, SIGNS[icon])),
    ]),
  );
}
