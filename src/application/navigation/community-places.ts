/** Where a community opens, and where the app does: at the place that the user left. */
import type { Org } from "../../../contract/communities/community-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { entryOf } from "../../../contract/reading/entry-of";
import { isJsonObject } from "../../../contract/reading/record";
import { navigatePath, type Route, routeFromInternalLink } from "./routes";

const COMMUNITY_PLACES_KEY = "vantro.communityPlaces";
const LAST_PLACE_KEY = "vantro.lastPlace";
const MOST_PLACES = 200;
const LONGEST_ID = 200;

const LOBBY_FEATURE = "community-lobby";

/** The text channel that was open last in each community, by community. */
export interface CommunityPlaces {
  userId: string;
  channels: Readonly<Record<string, string>>;
}

function loadCommunityPlaces(userId: string): CommunityPlaces {
  const stored = readStored(COMMUNITY_PLACES_KEY);
  const isOwn = isJsonObject(stored) && stored.userId === userId && isJsonObject(stored.channels);
  const places = Object.entries(isOwn ? (stored.channels as Record<string, unknown>) : {}).filter(isPlace);
  return { userId, channels: Object.fromEntries(places.slice(-MOST_PLACES)) };
}

function isPlace(entry: [string, unknown]): entry is [string, string] {
  const [communityId, channelId] = entry;
  return typeof channelId === "string" && Math.max(communityId.length, channelId.length) <= LONGEST_ID;
}

export function saveCommunityPlace(userId: string, communityId: string, channelId: string): void {
  const { channels } = loadCommunityPlaces(userId);
  writeStored(COMMUNITY_PLACES_KEY, { userId, channels: { ...channels, [communityId]: channelId } });
}

export function communityPlaceFor(userId: string, communityId: string): string | null {
  const { channels } = loadCommunityPlaces(userId);
  return entryOf(channels, communityId) ?? null;
}

/** Those that were opened in this page, whatever the service knows of it yet. */
const lobbiesSeen = new Set<string>();

export function rememberLobbySeen(communityId: string): void {
  lobbiesSeen.add(communityId);
}

export function shouldOpenLobbyFirst({ id, lobby }: Org, features: readonly string[]): boolean {
  return isLobbyOpen(lobby, features) && !lobby?.seen && !lobbiesSeen.has(id);
}

/** Who can change a lobby finds it also while it is off. */
export function lobbyEntryVisible(
  community: Org | null | undefined,
  features: readonly string[],
  canManage: boolean,
): boolean {
  if (!community || !features.includes(LOBBY_FEATURE)) return false;
  return canManage || isLobbyOpen(community.lobby, features);
}

function isLobbyOpen(lobby: Org["lobby"], features: readonly string[]): boolean {
  return lobby?.enabled === true && features.includes(LOBBY_FEATURE);
}

/**
 * Null when nothing can be opened, or not yet: before all conversations are in, the first channel may be another one
 * than it seems.
 */
export function resolveCommunityLanding(
  community: Org | null | undefined,
  features: readonly string[],
  conversations: Readonly<Record<string, Conversation>>,
  rememberedChannelId: string | null,
  fallbackToFirst: boolean,
): (Pick<Route, "section"> & Partial<Route>) | null {
  if (!community) return null;
  if (shouldOpenLobbyFirst(community, features)) return { section: "lobby" };
  const channels = Object.values(conversations).filter(
    ({ type, orgId, joined, archived, voice }) =>
      type === "CHANNEL" && orgId === community.id && joined && !archived && !voice,
  );
  const remembered = channels.find(({ id }) => id === rememberedChannelId);
  if (remembered) return { section: "home", conversationId: remembered.id };
  if (isLobbyOpen(community.lobby, features)) return { section: "lobby" };
  const [first] = fallbackToFirst ? channels.sort(byPlaceInList) : [];
  return first ? { section: "home", conversationId: first.id } : null;
}

function byPlaceInList(one: Conversation, other: Conversation): number {
  return (
    (one.categoryPosition ?? 0) - (other.categoryPosition ?? 0) ||
    one.position - other.position ||
    one.id.localeCompare(other.id)
  );
}

export function rememberLastPlace(userId: string, path: string): void {
  const place = routeFromInternalLink(path);
  if (place) writeStored(LAST_PLACE_KEY, { u: userId, p: place });
}

/** Only a start without a destination of its own goes back to the last place. */
export function lastPlaceFor(
  userId: string,
  { pathname, search, hash }: Pick<Location, "pathname" | "search" | "hash">,
): string | null {
  if (pathname !== "/" || search !== "" || hash !== "") return null;
  const stored = readStored(LAST_PLACE_KEY);
  if (!isJsonObject(stored) || stored.u !== userId || typeof stored.p !== "string") return null;
  return routeFromInternalLink(stored.p);
}

export function restoreLastPlace({ device }: { readonly device: { userId: string } }): void {
  const place = lastPlaceFor(device.userId, window.location);
  if (place) navigatePath(place, true);
}

/** For an account that leaves this browser. */
export function clearCommunityPlaces(): void {
  try {
    localStorage.removeItem(LAST_PLACE_KEY);
    localStorage.removeItem(COMMUNITY_PLACES_KEY);
  } catch {
    // Where storage is refused, nothing was kept.
  }
}

function readStored(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? "null");
  } catch {
    return null;
  }
}

function writeStored(key: string, value: object): void {
  try {
    localStorage.setItem(key, JSON.stringify(value));
  } catch {
    // The next start opens at the beginning instead.
  }
}
