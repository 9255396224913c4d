/** The guides of communities as the service keeps them, and as members see them. */
import type { CommunityGuide } from "../../src/application/records/conversations";
import type { Standing } from "../rights/standing";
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

/** Where a channel has gone, nothing leads there any more. */
export function describeGuide(service: Service, { org }: Pick<Standing, "org">): CommunityGuide | null {
  const guide = guideTable(service).get(org.id);
  if (!guide) return null;
  const { conversations } = placeTables(service);
  const described = <Item extends GuideItem>(item: Item) => {
    const isThere = conversations.get(item.channelId)?.archived === false;
    return { ...item, channelId: isThere ? item.channelId : null };
  };
  const { welcome, tasks, resources } = guide;
  return { welcome, tasks: tasks.map(described), resources: resources.map(described) };
}
