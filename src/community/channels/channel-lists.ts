/** Keeps the categories and channels of each community that the user looks into, joined or not. */
import * as v from "valibot";
import { record } from "../../../contract/reading/record";
import { path } from "../../application/api/path";
import { loadChannels } from "../../application/engine/connection/places";
import type { Engine, EngineArea } from "../../application/engine/engine";
import { hasCommunityChannels } from "../../application/state/server-features";
import { serviceCache } from "../../application/state/service-cache";
import { keepUnchanged } from "../../application/state/unchanged";
import { useServed } from "../../application/state/use-served";
import { tellLost } from "../members/leaving";
import { CategoryRecord } from "../org-records";

const CategoriesAnswer = record({ categories: v.array(CategoryRecord) });

/** The lists themselves stand in the state, where the app finds them again at its next start. */
export const channelLists = serviceCache({ load: loadChannelList, follows: "communitiesRev" });

/** Keeps the community's list current while the component is shown. */
export function useCommunityChannels(orgId: string): void {
  useServed(channelLists, orgId);
}

/** After a change of its channels. Never fails: without an answer the list stays as it was. */
export async function reloadCommunityChannels(engine: Engine, orgId: string): Promise<void> {
  await channelLists(engine).refresh(orgId);
}

async function loadChannelList(engine: Engine, orgId: string): Promise<void> {
  const { api, live, state } = engine;
  if (!hasCommunityChannels(state.get())) return;
  const [{ categories }, channels] = await Promise.all([
    api.json("GET", path`/v1/orgs/${orgId}/categories`, CategoriesAnswer),
    loadChannels(engine, orgId),
  ]);
  if (live.aborted) return;
  state.update((current) => {
    // Left in the meantime.
    if (!current.orgs.some(({ id }) => id === orgId)) return current;
    const list = { categories, channels: channels.filter(({ archived }) => !archived) };
    const communities = { ...current.communities, [orgId]: keepUnchanged(current.communities[orgId], list) };
    return { ...current, communities };
  });
}

export const COMMUNITY_CHANNELS: EngineArea = {
  lost: tellLost,
};
