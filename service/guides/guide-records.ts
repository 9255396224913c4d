/** The guides of communities as the service keeps them, and as members see them. */
import type { CommunityGuide } from "../../contract/communities/community-records";
import { membershipOf } from "../rights/access";
import { type Standing, Standings } from "../rights/standing";
import { placeTables } from "../rights/tables";
import type { Service } from "../service";

interface GuideItem {
  id: string;
  title: string;
  channelId: string;
}

export interface GuideRecord {
  /** The community's. */
  id: string;
  welcome: string | null;
  tasks: readonly GuideItem[];
  resources: readonly (GuideItem & { description: string | null })[];
}

export function guideTable({ store }: Pick<Service, "store">) {
  return store.table<GuideRecord>("community-guides");
}

/** Nothing leads members to a channel that is archived, or that they don't see. */
export function describeGuide(service: Service, { org, userId, rights }: Standing): CommunityGuide | null {
  const guide = guideTable(service).get(org.id);
  if (!guide) return null;
  const { conversations } = placeTables(service);
  const standings = new Standings(service, userId);
  const isTold = (channelId: string) => {
    const channel = conversations.get(channelId);
    if (!channel) return false;
    // Whoever edits the guide sends all of it back: what they weren't told would be lost.
    if (rights.has("workspace.edit")) return true;
    return !channel.archived && standings.sees(channel, membershipOf(service, channelId, userId));
  };
  const described = <Item extends GuideItem>(item: Item) => ({
    ...item,
    channelId: isTold(item.channelId) ? item.channelId : null,
  });
  const { welcome, tasks, resources } = guide;
  return { welcome, tasks: tasks.map(described), resources: resources.map(described) };
}
