/** Who is connected with whom, or has asked to be. */
import type { Service } from "../service";

/** Each of the two has a record of their own. */
export interface FriendshipRecord {
  /** The user's and the other's. */
  id: string;
  userId: string;
  otherId: string;
  state: "sent" | "received" | "connected";
  at: number;
}

export const friendshipId = (userId: string, otherId: string) => `${userId}:${otherId}`;

export function friendshipTable({ store }: Service) {
  const friendships = store.largeTable<FriendshipRecord>("friendships");
  return { friendships, friendshipsOf: friendships.index("userId", "at") };
}

export function areConnected(service: Service, userId: string, otherId: string): boolean {
  return friendshipTable(service).friendships.get(friendshipId(userId, otherId))?.state === "connected";
}
