/** Communities with their channels, members, roles and invitations. */
import { dismissGuests } from "../rights/guests";
import { takenRoleTables } from "../rights/taken-roles";
import type { Area } from "../service";
import { activityRoutes } from "./activity";
import { channelRoutes } from "./channels";
import { invitationRoutes } from "./invitations";
import { layoutRoutes } from "./layout";
import { settling } from "./letting-in";
import { managementRoutes } from "./management";
import { memberRoutes } from "./members";
import { exits, leaveOrgs } from "./membership";
import { orgPictureRoutes } from "./org-pictures";
import { orgRoutes, removeOrg } from "./orgs";
import { overwriteRoutes } from "./overwrites";
import { gifts, returns, roleHolderRoutes } from "./role-holders";
import { roleRoutes } from "./roles";
import { settingsRoutes } from "./settings";
import { stageRoutes } from "./stage";
import { templateRoutes } from "./templates";

export const communityArea: Area = {
  routes: [
    orgRoutes,
    channelRoutes,
    managementRoutes,
    layoutRoutes,
    overwriteRoutes,
    roleRoutes,
    roleHolderRoutes,
    memberRoutes,
    invitationRoutes,
    settingsRoutes,
    orgPictureRoutes,
    stageRoutes,
    templateRoutes,
    activityRoutes,
  ],
  features: [
    "animated-community-images",
    "channel-delete",
    "communities",
    "community-branding",
    "community-channels",
    "community-permissions",
    "community-settings",
    "community-tags",
    "community-templates",
    "forum-guidelines",
    "forum-tags",
    "guest-expiry",
    "invite-links",
    "leave-many",
    "permission-preview",
    "role-hoist",
    "slowmode",
    "template-links",
  ],
  start(service) {
    for (const work of [settling, gifts, returns, exits]) void work.goOn(service);
  },
  forgetUser(service, userId) {
    leaveOrgs(service, userId);
    takenRoleTables(service).takenOf.removeAll({ userId });
  },
  forgetOrg: removeOrg,
  everySecond: dismissGuests,
};
