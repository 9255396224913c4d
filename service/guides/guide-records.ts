/** The guides of communities as the service keeps them, and as members see them. */
import type { CommunityGuide } from "../../src/application/records/conversations";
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

/** Nothing leads to a channel that has gone, or that this member doesn't see. */
export function describeGuide(service: Service, { org, userId }: Standing): CommunityGuide | null {
  const guide = guideTable(service).get(org.id);
  if (!guide) return null;
  const { conversations } = placeTables(service);
  const standings = new Standings(service, userId);
  const described = <Item extends GuideItem>(item: Item) => {
    const channel = conversations.get(item.channelId);
    const isIn = membershipOf(service, item.channelId, userId) !== undefined;
    const isOpen = channel?.archived === false && standings.sees(channel, isIn);
    return { ...item, channelId: isOpen ? item.channelId : null };
  };
  const { welcome, tasks, resources } = guide;
  return { welcome, tasks: tasks.map(described), resources: resources.map(described) };
}
