/** Keeps the categories and channels of each community that the user has looked into, joined or not. */

import * as v from "valibot";
import { listOrgChannels } from "../../application/api/conversation-api";
import { path } from "../../application/api/path";
import { refreshAll } from "../../application/engine/connection/refresh";
import { SharedLoad } from "../../application/engine/connection/shared-load";
import { type Engine, type EngineArea, engineMemory } from "../../application/engine/engine";
import { record } from "../../application/records/reading";
import { hasCommunityChannels } from "../../application/state/server-features";
import { goHomeFrom } from "../members/leaving";
import { CategoryRecord } from "../org-records";

const CategoriesAnswer = record({ categories: v.array(CategoryRecord) });

const loads = engineMemory(() => new Map<string, SharedLoad>());

function loadOf(engine: Engine, orgId: string): SharedLoad {
  const known = loads(engine).get(orgId);
  if (known) return known;
  const load = new SharedLoad(() => loadChannelList(engine, orgId));
  loads(engine).set(orgId, load);
  return load;
}

/** Never fails: without an answer the list stays as it was. */
export async function loadCommunityChannels(engine: Engine, orgId: string): Promise<void> {
  if (hasCommunityChannels(engine.state.get())) await loadOf(engine, orgId).join();
}

/** After a change made on the service, which a load that is already under way may have missed. */
export async function reloadCommunityChannels(engine: Engine, orgId: string): Promise<void> {
  if (hasCommunityChannels(engine.state.get())) await loadOf(engine, orgId).again();
}

async function loadChannelList(engine: Engine, orgId: string): Promise<void> {
  const { api, live, state } = engine;
  try {
    const [{ categories }, channels] = await Promise.all([
      api.json("GET", path`/v1/orgs/${orgId}/categories`, CategoriesAnswer),
      listOrgChannels(engine, orgId),
    ]);
    if (live.aborted) return;
    state.update((current) => {
      // Left in the meantime.
      if (!current.orgs.some(({ id }) => id === orgId)) return current;
      const list = { categories, channels, loadedAt: Date.now() };
      return { ...current, communities: { ...current.communities, [orgId]: list } };
    });
  } catch {
    // The next change or visit loads again.
  }
}

/** Those that the user has looked into since the start; the others load when they are opened. */
function reloadOpened(engine: Engine): void {
  for (const { id } of engine.state.get().orgs) {
    if (loads(engine).has(id)) void reloadCommunityChannels(engine, id);
  }
}

function forgetLeft({ state }: Engine): void {
  state.update((current) => {
    const lists = Object.entries(current.communities);
    const kept = lists.filter(([orgId]) => current.orgs.some(({ id }) => id === orgId));
    return kept.length === lists.length ? current : { ...current, communities: Object.fromEntries(kept) };
  });
}

export const COMMUNITY_CHANNELS: EngineArea = {
  refreshed: forgetLeft,
  frames: {
    // Nobody told what changed while the line was down.
    hello: (engine) => void refreshAll(engine).then(() => reloadOpened(engine)),
    "org.updated": reloadOpened,
    "org.deleted": (engine, { orgId }) => {
      goHomeFrom(engine, orgId);
      forgetLeft(engine);
    },
  },
};
