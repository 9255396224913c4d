/** Tickets on the page about the community itself: how they are taken, and which are open. */
import { useServerFeature } from "../../application/state/engine-context";
import type { OrgDetail } from "../../community/org-records";
import { isModerator } from "../../community/permissions/capabilities";
import { OpenTicketsCard } from "./open-tickets-card";
import { TicketsCard } from "./tickets-card";

export function TicketsSection({ detail: { org, permissions } }: { detail: OrgDetail }) {
  const hasTickets = useServerFeature("community-tickets");
  const keepsOrder = isModerator(permissions);
  if (!hasTickets || !(permissions.canManageOrg || keepsOrder)) return null;
  return (
    <>
      {permissions.canManageOrg && <TicketsCard orgId={org.id} hasSwitch />}
      {keepsOrder && <OpenTicketsCard orgId={org.id} />}
    </>
  );
}
