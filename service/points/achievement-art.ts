/** What the badges show that people earn by taking part. */
import { answerDrawing } from "../people/answer-drawing";
import { drawBadge } from "../people/badge-drawing";
import type { Routes } from "../router";
import { ACHIEVEMENTS, type Achievement } from "./achievements";

const SIGNS: Readonly<Record<Achievement["icon"], string>> = {
  flame: '<path d="M32 17c1 7 10 10 10 19a10 10 0 0 1-20 0c0-4 2-7 5-9 0 3 1 4 3 5 2-4 2-9 2-15Z"/>',
  speech:
    '<path d="M22 20h20a4 4 0 0 1 4 4v13a4 4 0 0 1-4 4H31l-7 6v-6h-2a4 4 0 0 1-4-4V24a4 4 0 0 1 4-4Z"/>',
  crown: '<path d="m18 24 7 6 7-11 7 11 7-6-3 19H21Z"/>',
  door: '<path d="M22 17h16v30H22Z"/><path d="m38 17 6 4v28l-6-2Z" opacity=".6"/>',
};

/** Beside the pictures of the communities' pins. */
export function achievementArtRoutes(): Routes {
  return Object.fromEntries(
    ACHIEVEMENTS.map(({ id, tier, icon }) => [
      `GET /v2/pins/${id}/image`,
      () => answerDrawing(drawBadge(tier, SIGNS[icon])),
    ]),
  );
}
