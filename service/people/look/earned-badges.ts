/** The badges that can also stand beside a name. Profiles show them with all others that somebody has earned. */
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { answerDrawing } from "../answer-drawing";
import { drawBadge } from "../badge-drawing";
import { profileOf } from "../records";
import { isArtist } from "./decoration-records";

/**
 * The even-odd rule turns the inner shape into a hole: here a slit two units wide down the back,
 * in the nib below the slot with its round end.
 */
const BEETLE =
  '<path d="M32 15a6 6 0 0 1 6 6H26a6 6 0 0 1 6-6Zm-7 8h14c2 3 3 6 3 9 0 9-4 15-10 15s-10-6-10-15c0-3 1-6 3-9Zm6 3v17h2V26Z" fill-rule="evenodd"/><path d="m15 24 7 4-1 3-7-4Zm34 0-7 4 1 3 7-4ZM13 35h8v3h-8Zm30 0h8v3h-8ZM21 41l-6 5 2 2 6-5Zm22 0 6 5-2 2-6-5Z"/>';
const NIB =
  '<path d="M32 14 43 32l-5 10H26l-5-10Zm-1 6v10a3 3 0 1 0 2 0V20Z" fill-rule="evenodd"/><path d="M25 44h14v4H25Z"/>';

const BADGES = [
  {
    id: "bug-hunter",
    name: "Bug Hunter",
    description: "Found a bug Vantro confirmed.",
    sign: BEETLE,
    // Compared with true, so that a profile without the field gives false and not undefined.
    isHeld: (service: Service, userId: string) => profileOf(service, userId).isBugHunter === true,
  },
  {
    id: "artist",
    name: "Artist",
    description: "Made a profile decoration Vantro approved.",
    sign: NIB,
    isHeld: isArtist,
  },
] as const;

/**
 * Worked out anew at each call and stored nowhere, so the artist badge goes as soon as the last
 * reviewed decoration is withdrawn.
 */
export function earnedNameBadges(service: Service, userId: string) {
  return BADGES.filter(({ isHeld }) => isHeld(service, userId)).map(({ id, name, description }) => {
    return { id, name, description, since: null };
  });
}

export function nameBadgeArtRoutes(): Routes {
  // One route per badge, such as "GET /v2/pins/artist/image", so a badge added to the list gets
  // its picture too. Drawing waits until a call comes.
  return Object.fromEntries(
    BADGES.map(({ id, sign }) => [`GET /v2/pins/${id}/image`, () => answerDrawing(drawBadge("gold", sign))]),
  );
}
