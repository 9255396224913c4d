/** What creators have applied for and sent, and what the service's staff decided. */
import type { CreatorPlatform } from "../../contract/accounts/creator-platforms";
import { removePicture } from "../pictures";
import type { Service } from "../service";

export interface Application {
  id: string;
  userId: string;
  status: "pending" | "approved" | "rejected";
  /** Why it was turned down. */
  reason: string | null;
  createdAt: number;
  reviewedAt: number | null;
}

/** To be known as the one who runs a channel. Until it is decided, a picture of the channel lies under its id. */
export interface ChannelApplication extends Application {
  platform: CreatorPlatform;
  channelName: string;
  link: string;
  notes: string | null;
}

export interface CreatorPost {
  id: string;
  userId: string;
  url: string;
  platform: CreatorPlatform;
  views: number | null;
  counted: boolean;
  rewardNote: string | null;
  createdAt: number;
  reviewedAt: number | null;
}

export function creatorTables({ store }: Pick<Service, "store">) {
  const channels = store.largeTable<ChannelApplication>("creator_channels");
  const programme = store.largeTable<Application>("creator_programme");
  const posts = store.largeTable<CreatorPost>("creator_posts");
  return {
    channels,
    channelsOf: channels.index("userId", "createdAt"),
    channelsIn: channels.index("status", "createdAt"),
    programme,
    programmeOf: programme.index("userId", "createdAt"),
    programmeIn: programme.index("status", "createdAt"),
    posts,
    postsOf: posts.index("userId", "createdAt"),
    postsByAge: posts.index("createdAt"),
  };
}

export function isVerifiedCreator(service: Service, userId: string): boolean {
  const { channelsOf } = creatorTables(service);
  return channelsOf.list({ userId }).some(({ status }) => status === "approved");
}

/** For an account that ends. */
export function removeCreator(service: Service, userId: string): void {
  const { channelsOf, programmeOf, postsOf } = creatorTables(service);
  for (const { id } of channelsOf.list({ userId })) removePicture(service, id);
  channelsOf.removeAll({ userId });
  programmeOf.removeAll({ userId });
  postsOf.removeAll({ userId });
}
