/** The requests behind the editors of the look: the collection, the slots that are worn, and avatar decorations. */
import * as v from "valibot";
import {
  CollectibleCatalogPage,
  type CollectibleCategory,
  CollectibleInventory,
} from "../../../contract/people/collectible-records";
import { ProfileStyle } from "../../../contract/people/people-records";
import { nullIfInvalid, orNull, record, shownName, shownWords } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { getApiBase } from "../../application/api/config";
import { path, withQuery } from "../../application/api/path";
import { refreshOwnUser } from "../../application/engine/connection/own-user";
import type { Engine } from "../../application/engine/engine";
import { cleanBody } from "../../media/metadata/clean-body";

const PAGE_SIZE = 24;

/**
 * The schema and the type share a name: the one checks answers at run time, the other is derived
 * from it, so the two can't drift apart. The same holds for the other exported pairs below.
 */
const ProfileCustomization = record({ profileStyle: nullIfInvalid(ProfileStyle), styleRevision: v.string() });
export type ProfileCustomization = v.InferOutput<typeof ProfileCustomization>;

/**
 * An unknown kind becomes "community" instead of failing, so one unfamiliar entry doesn't cost the
 * whole list.
 */
const Decoration = record({
  id: v.string(),
  name: shownName,
  kind: v.fallback(v.picklist(["vantro", "community"]), "community"),
  animated: v.boolean(),
  imageUrl: v.string(),
  creator: orNull(record({ userId: v.string(), username: v.nullable(v.string()), displayName: shownName })),
});
export type Decoration = v.InferOutput<typeof Decoration>;

const DecorationCatalog = record({
  decorations: v.array(Decoration),
  classic: v.array(v.string()),
  templateUrl: v.string(),
});
export type DecorationCatalog = v.InferOutput<typeof DecorationCatalog>;

/**
 * Unlike the kind of a Decoration, status has no fallback: a value outside these four fails the
 * check of the answer that holds it.
 */
const DecorationSubmission = record({
  id: v.string(),
  name: shownName,
  status: v.picklist(["pending", "approved", "rejected", "removed"]),
  reason: v.nullable(shownWords),
  animated: v.boolean(),
  imageUrl: v.string(),
  wearers: v.number(),
  createdAt: v.number(),
  reviewedAt: v.nullable(v.number()),
});
export type DecorationSubmission = v.InferOutput<typeof DecorationSubmission>;

const OwnDecorations = record({
  submissions: v.array(DecorationSubmission),
  /** One of the user's decorations has been approved. */
  artist: v.boolean(),
  pendingLimit: v.number(),
  pending: v.number(),
});
export type OwnDecorations = v.InferOutput<typeof OwnDecorations>;

/**
 * These answers wrap their value in an object with one key. The functions below take it out, so
 * callers get the bare submission or list.
 */
const SubmissionAnswer = record({ submission: DecorationSubmission });
const DecorationsAnswer = record({ decorations: v.array(Decoration) });
const FavoritesAnswer = record({ favorites: v.array(v.string()) });

/**
 * Fetches one page of a category. The page length is fixed here, so callers steer by the query,
 * the filter and after, which may be null.
 */
export function fetchCollectibleCatalog(
  { api }: ApiOwner,
  category: CollectibleCategory,
  query: string,
  after: string | null,
  filter = "all",
): Promise<CollectibleCatalogPage> {
  const parameters = { category, q: query, filter, limit: PAGE_SIZE, after };
  return api.json("GET", withQuery("/v2/profile-collectibles", parameters), CollectibleCatalogPage);
}

export function fetchCollectibleInventory({ api }: ApiOwner): Promise<CollectibleInventory> {
  return api.json("GET", "/v2/users/me/profile-collectibles", CollectibleInventory);
}

export function fetchProfileCustomization({ api }: ApiOwner): Promise<ProfileCustomization> {
  return api.json("GET", "/v2/users/me/profile-customization", ProfileCustomization);
}

/**
 * Answers the whole inventory, in the same shape as fetchCollectibleInventory, so a caller can
 * replace the one it holds without fetching again.
 */
export function claimCollectible({ api }: ApiOwner, id: string): Promise<CollectibleInventory> {
  return api.json("POST", path`/v2/users/me/profile-collectibles/${id}/claim`, CollectibleInventory);
}

export async function setCollectibleFavorite({ api }: ApiOwner, id: string, on: boolean): Promise<void> {
  // Both methods go to the same address and are idempotent in HTTP, so marking a favourite twice
  // ends as marking it once does.
  await api.call(on ? "PUT" : "DELETE", path`/v2/users/me/profile-collectibles/${id}/favorite`);
}

/** Categories that aren't named stay as they are; null takes off what is worn. */
export async function applyCollectibleSlots(
  engine: Engine,
  baseStyleRevision: string,
  slots: Partial<Record<CollectibleCategory, string | null>>,
): Promise<ProfileCustomization> {
  // The revision travels beside the slots, so the service can tell which look they were chosen on.
  // With slots of { badge: null } the badge comes off and the banner stays.
  const body = { baseStyleRevision, slots };
  const answer = await engine.api.json("PATCH", "/v2/users/me/profile-customization", ProfileCustomization, {
    body,
  });
  // Reached once the service has taken the change; a refused PATCH throws before it. It is
  // awaited, so callers go on after the refresh, and a refresh that rejects makes this call reject
  // although the change is stored.
  await refreshOwnUser(engine);
  return answer;
}

/** Sets fields of the look by hand. With the revision that they were chosen on, a newer look isn't overwritten. */
export async function saveProfileStyle(
  engine: Engine,
  changes: Partial<ProfileStyle> & { baseStyleRevision?: string },
): Promise<void> {
  // Sends just the fields that it was given. ArtistDecorationsBox, for one, passes a decoration
  // alone, without a revision.
  await engine.api.call("PUT", "/v1/users/me/profile-style", { body: changes });
  await refreshOwnUser(engine);
}

export function fetchDecorations({ api }: ApiOwner): Promise<DecorationCatalog> {
  return api.json("GET", "/v2/decorations", DecorationCatalog);
}

/**
 * Answers the signed-in user's submissions with their status, whereas fetchDecorationsOf takes
 * anybody's id and gets plain decorations without one.
 */
export function fetchMyDecorations({ api }: ApiOwner): Promise<OwnDecorations> {
  return api.json("GET", "/v2/decorations/mine", OwnDecorations);
}

export async function submitDecoration(
  { api }: ApiOwner,
  name: string,
  picture: Uint8Array,
): Promise<DecorationSubmission> {
  // The name goes into the query because the body is the picture itself. It is trimmed here, so
  // callers may pass the field as typed.
  const place = withQuery("/v2/decorations", { name: name.trim(), original: true });
  // The picture goes through cleanBody before the request starts, since arguments are evaluated
  // first. If that throws, nothing is sent.
  return (await api.json("POST", place, SubmissionAnswer, await cleanBody(picture))).submission;
}

export async function withdrawDecoration({ api }: ApiOwner, id: string): Promise<void> {
  await api.call("DELETE", path`/v2/decorations/mine/${id}`);
}

export async function fetchDecorationsOf({ api }: ApiOwner, userId: string): Promise<Decoration[]> {
  return (await api.json("GET", path`/v2/users/${userId}/decorations`, DecorationsAnswer)).decorations;
}

export async function fetchDecorationFavorites({ api }: ApiOwner): Promise<string[]> {
  return (await api.json("GET", "/v2/decorations/favorites", FavoritesAnswer)).favorites;
}

/**
 * Works as setCollectibleFavorite does, with PUT to add and DELETE to remove.
 */
export async function setDecorationFavorite({ api }: ApiOwner, id: string, on: boolean): Promise<void> {
  await api.call(on ? "PUT" : "DELETE", path`/v2/decorations/favorites/${id}`);
}

/** The picture that artists draw on. */
export function decorationTemplateUrl(): string {
  // Answers an address and sends nothing, so the base has to be put in front here. It is read on
  // each call, not once at load.
  return `${getApiBase()}/v2/decorations/template`;
}
