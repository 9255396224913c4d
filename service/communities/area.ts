/** Everything that the service answers about communities. */
import type { Routes } from "../router";
import type { Service } from "../service";
import { activityRoutes } from "./activity";
import { channelRoutes } from "./channels";
import { invitationRoutes } from "./invitations";
import { layoutRoutes } from "./layout";
import { memberRoutes } from "./members";
import { orgPictureRoutes } from "./org-pictures";
import { orgRoutes } from "./orgs";
import { overwriteRoutes } from "./overwrites";
import { roleHolderRoutes } from "./role-holders";
import { roleRoutes } from "./roles";
import { settingsRoutes } from "./settings";
import { stageRoutes } from "./stage";
import { templateRoutes } from "./templates";

const PARTS = [
  orgRoutes,
  channelRoutes,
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
];

export function communityArea(service: Service): Routes {
  return Object.assign({}, ...PARTS.map((routes) => routes(service)));
}
