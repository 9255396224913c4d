/** Small pictures that a community makes for its members to wear on their profiles. */
import * as v from "valibot";
import { integer, orNull, record, shownName, shownWords } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path, withQuery } from "../../application/api/path";
import { serviceCache } from "../../application/state/service-cache";
import { cleanBody } from "../../media/metadata/clean-body";

/**
 * The schema and the type below share a name; the one checks answers at run time, the other exists
 * only for the compiler. Fields that may be left out get a default, so callers never meet
 * undefined.
 */
const CommunityPin = record({
  id: v.string(),
  name: shownName,
  description: orNull(shownWords),
  animated: v.optional(v.boolean(), false),
  /** How many members have it. */
  holders: v.optional(integer, 0),
  createdAt: v.number(),
});
export type CommunityPin = v.InferOutput<typeof CommunityPin>;

/**
 * An answer that doesn't mention canManage counts as no right to manage, and one without pins as
 * an empty list.
 */
const PinsAnswer = record({
  pins: v.optional(v.array(CommunityPin), []),
  canManage: v.optional(v.boolean(), false),
  limit: v.optional(integer, 30),
});
export type PinsAnswer = v.InferOutput<typeof PinsAnswer>;

const PinHolder = record({
  userId: v.string(),
  username: orNull(v.string()),
  displayName: shownName,
  awardedAt: v.number(),
});
export type PinHolder = v.InferOutput<typeof PinHolder>;

const PinAnswer = record({ pin: CommunityPin });
const HoldersAnswer = record({ holders: v.array(PinHolder) });

/**
 * Not exported: other modules get the pins through the cache below, not by asking the service each
 * time.
 */
function fetchCommunityPins({ api }: ApiOwner, orgId: string): Promise<PinsAnswer> {
  return api.json("GET", path`/v2/orgs/${orgId}/pins`, PinsAnswer);
}

/** Kept current while somebody looks at them. */
export const knownPins = serviceCache({ load: fetchCommunityPins, follows: "communitiesRev" });

export async function createCommunityPin(
  { api }: ApiOwner,
  orgId: string,
  { name, description, bytes }: { name: string; description: string; bytes: Uint8Array },
): Promise<CommunityPin> {
  // A description of nothing but spaces is trimmed to nothing and becomes null, which stands for
  // having none.
  const texts = { name: name.trim(), description: description.trim() || null };
  // The texts travel in the query because the body is taken up by the bytes of the picture.
  const place = withQuery(path`/v2/orgs/${orgId}/pins`, texts);
  // cleanBody has to finish before the request starts, so if it fails, no pin is made. The answer
  // wraps the new pin, which is taken out here.
  return (await api.json("POST", place, PinAnswer, await cleanBody(bytes))).pin;
}

export async function deleteCommunityPin({ api }: ApiOwner, orgId: string, pinId: string): Promise<void> {
  await api.call("DELETE", path`/v2/orgs/${orgId}/pins/${pinId}`);
}

/**
 * Hands back the bare list; a holder without a username has null there.
 */
export async function fetchPinHolders({ api }: ApiOwner, orgId: string, pinId: string): Promise<PinHolder[]> {
  return (await api.json("GET", path`/v2/orgs/${orgId}/pins/${pinId}/holders`, HoldersAnswer)).holders;
}

/**
 * Giving and taking back use the same address, with the member at its end, and differ only in PUT
 * and DELETE. Neither returns the new holders, so a list on screen has to be loaded again.
 */
export async function awardPin(
  { api }: ApiOwner,
  orgId: string,
  pinId: string,
  userId: string,
): Promise<void> {
  await api.call("PUT", path`/v2/orgs/${orgId}/pins/${pinId}/holders/${userId}`);
}

/**
 * Must keep the same parameters in the same order as awardPin, as the dialog of holders passes
 * either one to the same function.
 */
export async function revokePin(
  { api }: ApiOwner,
  orgId: string,
  pinId: string,
  userId: string,
): Promise<void> {
  await api.call("DELETE", path`/v2/orgs/${orgId}/pins/${pinId}/holders/${userId}`);
}
