/** The first moment in a community. */
import type { Org } from "../../../contract/communities/community-records";
import { refreshConversations, showCommunity } from "../../application/engine/connection/places";
import type { Engine } from "../../application/engine/engine";
import { hasCommunityChannels } from "../../application/state/server-features";
import { channelLists } from "../channels/channel-lists";

/** After the service has let the user in. Ends when they can go to its channels, if these could be had. */
export async function enterCommunity(engine: Engine, org: Org): Promise<void> {
  showCommunity(engine, org);
  if (!hasCommunityChannels(engine.state.get())) await refreshConversations(engine);
  else
    await channelLists(engine)
      .fetch(org.id)
      .catch(() => {});
}
