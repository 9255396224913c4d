/** Where a community opens, and where the app does: at the place that the user left. */
import * as v from "valibot";
import type { Org } from "../../../contract/communities/community-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { record } from "../../../contract/reading/record";
import type { Engine, EngineArea } from "../engine/engine";
import { ownValue } from "../engine/own-value";
import { navigatePath, type Route, routeFromInternalLink } from "./routes";

const MOST_PLACES = 200;

const LOBBY_FEATURE = "community-lobby";

const OwnPlaces = record({
  /** The text channel that was open last in each community, after the community's id. */
  channels: v.array(v.tuple([v.string(), v.string()])),
  /** Where the app was. */
  last: v.nullable(v.string()),
});

const places = ownValue("places", OwnPlaces, { channels: [], last: null });

export const OWN_PLACES: EngineArea = {
  async open(engine) {
    await places.open(engine);
    restoreLastPlace(engine);
  },
};

export function saveCommunityPlace(engine: Engine, communityId: string, channelId: string): void {
  const { channels, last } = places.get(engine);
  const others = channels.filter(([id]) => id !== communityId);
  places.set(engine, { channels: [...others.slice(1 - MOST_PLACES), [communityId, channelId]], last });
}

export function communityPlaceFor(engine: Engine, communityId: string): string | null {
  return places.get(engine).channels.find(([id]) => id === communityId)?.[1] ?? null;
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

export function rememberLastPlace(engine: Engine, path: string): void {
  const last = routeFromInternalLink(path);
  if (last) places.set(engine, { ...places.get(engine), last });
}

/** Only a start without a destination of its own goes back to the last place. */
function restoreLastPlace(engine: Engine): void {
  const { pathname, search, hash } = window.location;
  const last = routeFromInternalLink(places.get(engine).last ?? "");
  if (last && pathname === "/" && search === "" && hash === "") navigatePath(last, true);
}
