/** The badge of those whose channel was verified. */
import { answerDrawing } from "../people/answer-drawing";
import { drawBadge } from "../people/badge-drawing";
import type { Routes } from "../router";
import type { Service } from "../service";
import { creatorTables } from "./creator-records";

const ID = "creator";

const CLAPPERBOARD =
  '<path d="m17 22 28-7 1.5 5-28 7Z"/><path d="M18 28h29v17a3 3 0 0 1-3 3H21a3 3 0 0 1-3-3Zm10 5v10l9-5Z" fill-rule="evenodd"/>';

/** As profiles show it. */
export function creatorBadges(service: Service, userId: string) {
  const { channelsOf } = creatorTables(service);
  const verified = channelsOf.list({ userId }).find(({ status }) => status === "approved");
  if (!verified) return [];
  const description = "Runs a channel that Vantro has verified.";
  return [{ id: ID, name: "Creator", description, since: verified.reviewedAt }];
}

export function creatorBadgeRoutes(): Routes {
  return {
    [`GET /v2/pins/${ID}/image`]: () => answerDrawing(drawBadge("gold", CLAPPERBOARD)),
  };
}
