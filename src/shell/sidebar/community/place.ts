import { createContext } from "react";
import type { ShowDialog } from "../../../application/ui/dialogs/own-dialog";
import type { ChannelGroup } from "../../../community/channels/channel-tree";
import type { OrgPermissionSummary } from "../../../community/permissions/access";
import type { SaveLayout } from "./moved-layout";

/** Where a channel or category stands, as its menu needs to know it. */
export interface PanelPlace {
  orgId: string;
  perms: OrgPermissionSummary;
  show: ShowDialog;
  saveLayout: SaveLayout;
}

/** Everything, also what isn't shown. It changes with every message, which only the open menu has to follow. */
export const PanelTree = createContext<readonly ChannelGroup[]>([]);
