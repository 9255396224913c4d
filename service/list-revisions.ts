/**
 * Lists that are saved as a whole. Whoever sends one says which revision it was made from: if somebody else was faster, it is
 * refused, and their page lays its changes over what is there by now. Otherwise the rows of the other would be lost.
 */
import * as v from "valibot";
import { ApiFailure } from "./failure";
import { digest } from "./secrets";

/** Pages that don't know of revisions leave it out, and what they send holds. */
export const baseRev = v.optional(v.string());

/** The same for the same list. `null` stands for one that isn't there yet. */
export function revisionOf(list: object | null): string {
  return digest(JSON.stringify(list)).slice(0, 16);
}

export function checkBase(base: string | undefined, list: object | null): void {
  if (base === undefined || base === revisionOf(list)) return;
  throw new ApiFailure(409, "stale_list", "Somebody else has changed this. Look again before you save.");
}
