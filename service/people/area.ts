/** What people say of themselves, how they look, who may see it, and whether they are there. */
import { freeUsernames } from "../accounts/usernames";
import type { Area } from "../service";
import { announceKeys, announcePerson } from "./announce";
import { removeBlocksBy } from "./block-records";
import {
  communityProfileRoutes,
  removeCommunityProfiles,
  removeCommunityProfilesOf,
} from "./community-profiles";
import { findingRoutes } from "./finding";
import { goneTable } from "./gone";
import { collectibleRoutes, removeInventory } from "./look/collectibles";
import { announceReviewed, decorationRoutes, removeDecorations } from "./look/decorations";
import { earnedNameBadges, nameBadgeArtRoutes } from "./look/earned-badges";
import { lookRoutes } from "./look/look";
import { messagingPrivacyRoutes, removeMessagingPrivacy } from "./messaging-privacy";
import { ownProfileRoutes } from "./own-profile";
import { pictureRoutes, removePictures } from "./pictures";
import { removePinsIn, removePinsOf } from "./pin-records";
import { pinRoutes } from "./pins";
import { endPresences, presenceRoutes, removePresence } from "./presence";
import { profileTable } from "./records";
import { endStatuses } from "./status-clock";

/**
 * What the service calls on for this area. Whoever adds a table about people here has to add its
 * removal to forgetUser, and to forgetOrg as well if its records belong to a community; nothing
 * below finds such tables by itself.
 */
export const peopleArea: Area = {
  routes: [
    ownProfileRoutes,
    findingRoutes,
    pictureRoutes,
    lookRoutes,
    collectibleRoutes,
    decorationRoutes,
    nameBadgeArtRoutes,
    communityProfileRoutes,
    pinRoutes,
    messagingPrivacyRoutes,
    presenceRoutes,
  ],
  features: [
    "community-profiles",
    "decoration-favorites",
    "group-add-policy",
    "name-styles",
    "presence-modes",
    "profile-collectibles",
    "profile-links",
    "profile-media",
    "profile-pins",
    "profile-theme",
    "pronouns",
    "shown-badge",
    "status-expiry",
    "username-holds",
  ],
  honour: (service, userId) => ({ badges: earnedNameBadges(service, userId) }),
  forgetUser(service, userId) {
    // As long as it is known who knows them. The pages ask when all of it is done.
    announcePerson(service, userId);
    removeInventory(service, userId);
    removeDecorations(service, userId);
    removeCommunityProfiles(service, userId);
    removePinsOf(service, userId);
    removePictures(service, userId);
    // Has to come after the announcement, which reads these blocks to leave out the people this
    // user has blocked. With the blocks removed first, those people could be told as well.
    removeBlocksBy(service, userId);
    removeMessagingPrivacy(service, userId);
    removePresence(service, userId);
    freeUsernames(service, userId);
    profileTable(service).remove(userId);
    // Just the id is kept, with nothing about the person, as a mark that this account has ended.
    goneTable(service).put({ id: userId });
  },
  beginAfresh: announceKeys,
  // Takes what people had set for this one community, whoever they are; their general profiles
  // aren't touched.
  forgetOrg(service, orgId) {
    removeCommunityProfilesOf(service, orgId);
    removePinsIn(service, orgId);
  },
  // These get no user, only the service, so each has to find for itself what is due. They run
  // again and again and should stay cheap when there is nothing to do.
  everySecond(service) {
    endStatuses(service);
    endPresences(service);
    announceReviewed(service);
  },
};
