/** Leaving a community, and the place in it where the user is. */
import type { Org } from "../../../contract/communities/community-records";
import { path } from "../../application/api/path";
import { forgetCommunity } from "../../application/engine/connection/places";
import type { Loss } from "../../application/engine/connection/server-frames";
import { type Engine, engineMemory } from "../../application/engine/engine";
import { leadOn } from "../../application/navigation/leaving";
import { navigateTo, parseRoute, type Route } from "../../application/navigation/routes";
import { getPreferences } from "../../application/preferences/prefs";
import { isWrittenAt } from "../../conversation/composer/writing";

/** The communities that the user has asked to leave or to end. */
const leaving = engineMemory(() => new Set<string>());

export function leaveCommunity(engine: Engine, orgId: string): Promise<void> {
  const place = path`/v1/orgs/${orgId}/members/${engine.device.userId}`;
  return leaveBy(engine, orgId, () => engine.api.call("DELETE", place));
}

/** For everybody. The name has to be typed exactly as it is; the same request id ends only one community. */
export function deleteCommunity(
  engine: Engine,
  orgId: string,
  confirmName: string,
  requestId: string,
): Promise<void> {
  const body = { confirmName, requestId };
  return leaveBy(engine, orgId, () => engine.api.call("DELETE", path`/v1/orgs/${orgId}`, { body }));
}

async function leaveBy(engine: Engine, orgId: string, ask: () => Promise<unknown>): Promise<void> {
  leaving(engine).add(orgId);
  try {
    await ask();
    goHomeFrom(engine, orgId);
  } finally {
    leaving(engine).delete(orgId);
  }
}

const LOSSES: Readonly<Record<Loss, ((name: string) => string) | null>> = {
  // They have done it themselves, here or on another device.
  left: null,
  removed: (name) => `You were removed from ${name}.`,
  banned: (name) => `You were banned from ${name}.`,
  deleted: (name) => `${name} was deleted.`,
};

/** Nobody is left before an empty place, or in the settings of another community. Their own settings stay, and their words. */
export function tellLost(engine: Engine, { id, name }: Org, reason: Loss | null): void {
  if (leaving(engine).has(id)) {
    goHomeFrom(engine, id);
    return;
  }
  const route = parseRoute(window.location.pathname);
  const isThere = isOpenAt(engine, route, id);
  const text = reason ? LOSSES[reason]?.(name) : isThere && `You aren't in ${name} any more.`;
  if (text) engine.notice("info", text);
  const mayStay = route.section === "settings" || isWrittenAt(engine, route);
  if (isThere && !mayStay) leadOn(() => navigateTo({ section: "home" }, true));
}

function isOpenAt(engine: Engine, { section, conversationId }: Route, orgId: string): boolean {
  if (conversationId !== null) return engine.state.get().conversations[conversationId]?.orgId === orgId;
  return ["home", "lobby", "workspace", "settings"].includes(section) && getPreferences().orgId === orgId;
}

/**
 * In one step with the end of its channels, so that nobody is told that the one they have just left isn't available. The
 * service's frame may come before its answer: the first of them takes the user home.
 */
function goHomeFrom(engine: Engine, orgId: string): void {
  if (!leaving(engine).delete(orgId)) return;
  navigateTo({ section: "home" }, true);
  forgetCommunity(engine, orgId);
}
