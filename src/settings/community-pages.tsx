/** The pages of a community's settings. One that is built has its component here, and its entry shows from then on. */
import { type LucideIcon, SmilePlus, Ticket } from "lucide-react";
import type { ComponentType } from "react";
import type { Route } from "../application/navigation/routes";
import { lazyPiece } from "../application/ui/lazy-piece";
import type { OrgDetail } from "../community/org-records";
import { holdsPermission } from "../community/permissions/access";

interface CommunityPage {
  key: Route["workspacePage"];
  label: string;
  group: string;
  Icon: LucideIcon;
  Page: ComponentType<{ detail: OrgDetail }>;
  /** What the service must offer for it. */
  needs?: string;
  isShown: (permissions: OrgDetail["permissions"]) => boolean;
}

export const COMMUNITY_PAGES: readonly CommunityPage[] = [
  {
    key: "expressions",
    label: "Emoji & stickers",
    group: "Expression",
    Icon: SmilePlus,
    Page: lazyPiece(() => import("../expressions/library/expressions-page")),
    needs: "community-expressions",
    isShown: (permissions) => holdsPermission(permissions, "expressions.manage"),
  },
  {
    key: "invitations",
    label: "Invitations",
    group: "People",
    Icon: Ticket,
    Page: lazyPiece(() => import("../community/invitations/invitations-page")),
    isShown: ({ canInvite }) => canInvite,
  },
];
