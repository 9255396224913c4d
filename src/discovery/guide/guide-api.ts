/*
 * Saves a community's guide and then refreshes the communities, so that views reading the guide
 * from the app's state get the new one.
 */
import type { CommunityGuide } from "../../../contract/communities/community-records";
import { path } from "../../application/api/path";
import { refreshCommunities } from "../../application/engine/connection/places";
import type { Engine } from "../../application/engine/engine";

/** Null takes it away. */
export async function saveCommunityGuide(
  engine: Engine,
  orgId: string,
  guide: CommunityGuide | null,
  baseRev?: string,
): Promise<void> {
  // A null guide makes the whole body null, without `baseRev`.
  await engine.api.call("PUT", path`/v1/orgs/${orgId}/guide`, { body: guide && { ...guide, baseRev } });
  await refreshCommunities(engine);
}
