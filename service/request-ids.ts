/** A client that got no answer asks again by the same request id, and what it wanted is made once. */
import { createHash } from "node:crypto";
import * as v from "valibot";
import { newId } from "./secrets";

export const requestId = v.pipe(v.string(), v.minLength(1), v.maxLength(64));

/**
 * The same id for the same request in the same place, however often it comes. Without a request id it is always a new one.
 */
export function idOfRequest(
  kind: string,
  userId: string,
  given: string | undefined,
  placeId: string | null = null,
): string {
  if (given === undefined) return newId(kind);
  const request = [userId, ...(placeId === null ? [] : [placeId]), given].join(" ");
  return `${kind}_${createHash("sha256").update(request).digest("hex").slice(0, 24)}`;
}
