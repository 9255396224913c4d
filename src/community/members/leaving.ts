/** Leaving a community, and the place in it where the user is. */
import { path } from "../../application/api/path";
import { forgetCommunity } from "../../application/engine/connection/places";
import { type Engine, engineMemory } from "../../application/engine/engine";
import { navigateTo } from "../../application/navigation/routes";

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

/**
 * In one step with the end of its channels, so that nobody is told that the one they have just left isn't available. The
 * service's frame may come before its answer: the first of them takes the user home.
 */
export function goHomeFrom(engine: Engine, orgId: string): void {
  if (!leaving(engine).delete(orgId)) return;
  navigateTo({ section: "home" }, true);
  forgetCommunity(engine, orgId);
}
