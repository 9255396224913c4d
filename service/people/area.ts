/** Everything that the service answers about people. */
import { removeBlocksBy } from "../conversations/blocks";
import { removeMessagingPrivacy } from "../conversations/messaging-privacy";
import { removePresence } from "../conversations/presence";
import type { Routes } from "../router";
import type { Service } from "../service";
import { collectibleRoutes, removeInventory } from "./collectibles";
import { communityProfileRoutes, removeCommunityProfiles } from "./community-profiles";
import { decorationRoutes, removeDecorations } from "./decorations";
import { findingRoutes } from "./finding";
import { friendshipRoutes, removeFriendships } from "./friendships";
import { lookRoutes } from "./look";
import { ownProfileRoutes } from "./own-profile";
import { pictureRoutes, removePictures } from "./pictures";
import { profileTable } from "./records";
import { runStatusClock } from "./status-clock";

/** The own profile comes first: "me" stands where other routes have an id. */
const PARTS = [
  ownProfileRoutes,
  findingRoutes,
  pictureRoutes,
  lookRoutes,
  collectibleRoutes,
  decorationRoutes,
  friendshipRoutes,
  communityProfileRoutes,
];

export function peopleArea(service: Service): Routes {
  runStatusClock(service);
  return Object.assign({}, ...PARTS.map((routes) => routes(service)));
}

/** For an account that ends: what the person told, drew and collected, and how they wished to be met. */
export function forgetPerson(service: Service, userId: string): void {
  removeFriendships(service, userId);
  removeInventory(service, userId);
  removeDecorations(service, userId);
  removeCommunityProfiles(service, userId);
  removePictures(service, userId);
  removeBlocksBy(service, userId);
  removeMessagingPrivacy(service, userId);
  removePresence(service, userId);
  profileTable(service).remove(userId);
}
