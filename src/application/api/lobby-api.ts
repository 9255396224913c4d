/** Reading and changing a community's lobby. */
import * as v from "valibot";
import { LobbyFeedInfo, LobbySettingsDocument, LobbyView } from "../../../contract/communities/lobby-records";
import { record } from "../../../contract/reading/record";
import { refreshCommunities } from "../engine/connection/places";
import type { Engine } from "../engine/engine";
import { rememberLobbySeen } from "../navigation/community-places";
import { ReadableError } from "../readable-error";
import { ApiError, type ApiOwner } from "./api";
import { serviceOrigin } from "./config";
import { path } from "./path";

const SeenAnswer = record({ seen: v.literal(true), seenAt: v.number() });
/**
 * A token of fewer than ten characters doesn't match, so no address is made from a cut or empty
 * one.
 */
const FeedAnswer = record({ token: v.pipe(v.string(), v.minLength(10)), feed: LobbyFeedInfo });

/** Somebody else's edit came first. */
export class LobbyStale extends ReadableError {
  override readonly name = "LobbyStale";

  constructor() {
    super(
      "Someone else changed the lobby while you were editing. Their version is loaded now; make your changes again.",
    );
  }
}

export function fetchLobby({ api }: ApiOwner, communityId: string): Promise<LobbyView> {
  return api.json("GET", path`/v1/orgs/${communityId}/lobby`, LobbyView);
}

export function fetchLobbySettings({ api }: ApiOwner, communityId: string): Promise<LobbySettingsDocument> {
  return api.json("GET", path`/v1/orgs/${communityId}/lobby/settings`, LobbySettingsDocument);
}

/**
 * Sends the body as it is given, so the caller has to put the revision into it. A refusal rejects
 * with the ApiError itself and skips the refresh, since nothing was changed.
 */
export async function saveLobbySettings(
  engine: Engine,
  communityId: string,
  body: object,
): Promise<LobbySettingsDocument> {
  const place = path`/v1/orgs/${communityId}/lobby/settings`;
  const saved = await engine.api.json("PUT", place, LobbySettingsDocument, { body });
  // The communities' own records say whether there is a lobby to open.
  void refreshCommunities(engine);
  // The caller gets the saved document without waiting for the refresh started above.
  return saved;
}

/**
 * Sends the revision the caller last read along with the template's key, so that the service can
 * refuse with "lobby_stale". Unlike saving, this doesn't load the communities again.
 */
export function applyLobbyTemplate(
  { api }: ApiOwner,
  communityId: string,
  key: string,
  rev: number,
): Promise<LobbySettingsDocument> {
  const place = path`/v1/orgs/${communityId}/lobby/template`;
  return api.json("POST", place, LobbySettingsDocument, { body: { key, rev } }).catch(tellStale);
}

/**
 * Returns never, so catching with it leaves the promise's type as it was. Errors with another
 * code, or of another class, are thrown on unchanged.
 */
function tellStale(error: unknown): never {
  throw error instanceof ApiError && error.code === "lobby_stale" ? new LobbyStale() : error;
}

/** From now on the community opens elsewhere in this page, even if the service never hears of it. */
export async function markLobbySeen({ api }: ApiOwner, communityId: string): Promise<void> {
  rememberLobbySeen(communityId);
  // A failed request still rejects here, although the page already remembers the lobby as seen.
  await api.json("POST", path`/v1/orgs/${communityId}/lobby/seen`, SeenAnswer);
}

/** Gives the address where outside apps post to the lobby. An earlier one stops working. */
export async function createLobbyFeed(
  { api }: ApiOwner,
  communityId: string,
): Promise<{ url: string; feed: LobbyFeedInfo }> {
  const { token, feed } = await api.json("POST", path`/v1/orgs/${communityId}/lobby/feed`, FeedAnswer);
  // The token leaves this function only as part of the address.
  return { url: lobbyFeedUrl(serviceOrigin(), token), feed };
}

export async function deleteLobbyFeed({ api }: ApiOwner, communityId: string): Promise<void> {
  await api.call("DELETE", path`/v1/orgs/${communityId}/lobby/feed`);
}

export function lobbyFeedUrl(origin: string, token: string): string {
  return origin.replace(/\/+$/, "") + path`/v1/lobby-feed/${token}`;
}
