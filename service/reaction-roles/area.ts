/** Roles that members of a community give themselves by reacting to a message. */
import type { Area } from "../service";
import {
  followReaction,
  forgetReactionRoles,
  forgetRolesOf,
  giveRolesAgain,
  reactionRoleRoutes,
} from "./reaction-roles";

export const reactionRoleArea: Area = {
  routes: [reactionRoleRoutes],
  features: ["reaction-roles"],
  forgetConversation: forgetReactionRoles,
  forgetMessage: forgetRolesOf,
  goAlong: followReaction,
  welcome: giveRolesAgain,
};
