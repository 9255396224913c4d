/** What bots do for a community, from its menu. */
import { Bot, Ticket } from "lucide-react";
import type { Org } from "../../../contract/communities/community-records";
import { useServerFeature } from "../../application/state/engine-context";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { useOrgDetail } from "../../community/permissions/access";
import { openCommunitySettings } from "./community-places";

/**
 * The dynamic import keeps the dialog's module out of what this menu loads statically.
 */
const OpenTicketDialog = lazyDialog(() => import("../../bots/tickets/open-ticket-dialog"));

/**
 * Either of the two server features is enough, but the right to manage the community is needed in
 * both cases. With "community-bots" alone and that right the entry shows; with both features and
 * no right the group holds just false.
 */
export function useBotsEntries(orgId: string): MenuGroup {
  const hasOwn = useServerFeature("bots");
  const hasOfficial = useServerFeature("community-bots");
  const { perms } = useOrgDetail(orgId);
  const open = () => openCommunitySettings(orgId, "bots");
  return [(hasOwn || hasOfficial) && perms.canManageOrg && { label: "Bots", icon: Bot, onSelect: open }];
}

/**
 * Only null hides the entry. The comparison is strict, so any other value of tickets shows it, and
 * no permission is asked for.
 */
export function useTicketEntries({ id: orgId, tickets }: Org, show: ShowDialog): MenuGroup {
  const open = () => show((onClose) => <OpenTicketDialog orgId={orgId} panelId={null} onClose={onClose} />);
  return [tickets !== null && { label: "Open a Ticket", icon: Ticket, onSelect: open }];
}
