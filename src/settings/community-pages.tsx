/** The pages of a community's settings, in the order in which they are listed. A page exists as soon as it has its row. */
import {
  Ban,
  BookOpen,
  BookText,
  Bot,
  Calendar,
  ChartColumn,
  FilePen,
  Flag,
  Hash,
  History,
  IdCard,
  ListChecks,
  type LucideIcon,
  Palette,
  Pin,
  ShieldCheck,
  SmilePlus,
  Sprout,
  Ticket,
  Users,
} from "lucide-react";
import type { ComponentType } from "react";
import type { Route } from "../application/navigation/routes";
import { lazyPiece } from "../application/ui/lazy-piece";
import type { OrgDetail } from "../community/org-records";
import { holdsPermission } from "../community/permissions/access";

/**
 * One row describes a page as data only: whether it is listed is decided by whoever reads the
 * rows, from needs and isShown.
 */
interface CommunitySettingsPage {
  /**
   * Taken from the route's own type, so a row can only name a page that an address can carry.
   * Lookups take the first row with a matching key, so a second row with the same key would never
   * be found.
   */
  key: Route["workspacePage"];
  /**
   * Used in the list, and also handed to the page as its title and to the column around it as its
   * accessible name.
   */
  label: string;
  /** Pages about the community itself have none: they come first, under its name. */
  group?: string;
  Icon: LucideIcon;
  /**
   * The detail isn't nullable here, so a page may be rendered only once the community's detail has
   * been loaded. Its title is the row's label, which lets the same page bear another name in
   * another list.
   */
  Page: ComponentType<{ title: string; detail: OrgDetail }>;
  /** It is listed where the service offers at least one of these. */
  needs?: readonly string[];
  /** To whom it is listed; to every member without it. */
  isShown?: (permissions: OrgDetail["permissions"]) => boolean;
}

/**
 * The order matters beyond looks: when an address names no page that can be found, the first row
 * left after filtering is opened. Each Page hands lazyPiece a function around its import(), which
 * leaves the moment of loading to lazyPiece instead of tying it to this table.
 */
export const COMMUNITY_SETTINGS_PAGES: readonly CommunitySettingsPage[] = [
  {
    key: "overview",
    label: "Profile",
    Icon: IdCard,
    Page: lazyPiece(() => import("../community/settings/overview-page")),
  },
  {
    key: "lobby",
    label: "Lobby",
    Icon: Sprout,
    Page: lazyPiece(() => import("../discovery/lobby/lobby-settings-page")),
    needs: ["community-lobby"],
    // An isShown reads permissions that arrive with the community's detail, so rows that have one
    // are missing from the list until that detail is there.
    isShown: ({ canManageOrg }) => canManageOrg,
  },
  {
    key: "guide",
    label: "Community guide",
    Icon: BookOpen,
    Page: lazyPiece(() => import("../discovery/guide/guide-settings-page")),
    needs: ["community-guide"],
    isShown: ({ canManageOrg }) => canManageOrg,
  },
  {
    key: "theme",
    label: "Theme",
    Icon: Palette,
    Page: lazyPiece(() => import("../community/look/theme-page")),
    needs: ["community-branding"],
  },
  {
    key: "channels",
    label: "Channels",
    Icon: Hash,
    Page: lazyPiece(() => import("../community/channels/channels-page")),
  },
  {
    key: "rules",
    label: "Rules",
    Icon: BookText,
    Page: lazyPiece(() => import("../discovery/rules/rules-settings-page")),
    needs: ["rules-channel"],
    isShown: ({ canManageOrg }) => canManageOrg,
  },
  {
    key: "expressions",
    label: "Emoji & stickers",
    group: "Expression",
    Icon: SmilePlus,
    Page: lazyPiece(() => import("../expressions/library/expressions-page")),
    needs: ["community-expressions"],
    // This right is asked for by its name, so the whole permissions object goes to holdsPermission
    // instead of one flag being picked out of it.
    isShown: (permissions) => holdsPermission(permissions, "expressions.manage"),
  },
  {
    key: "bots",
    label: "Bots",
    group: "Apps",
    Icon: Bot,
    Page: lazyPiece(() => import("../bots/community-bots-page")),
    needs: ["bots", "community-bots"],
    // Either of the two features is enough to offer the page. The permission is still asked for on
    // top of that, since needs and isShown must both agree.
    isShown: ({ canManageOrg }) => canManageOrg,
  },
  {
    key: "people",
    label: "Members",
    group: "People",
    Icon: Users,
    Page: lazyPiece(() => import("../community/members/people-page")),
    // Holds only where the service has categories: the shorter list overrides it with undefined
    // and shows the page to every member.
    isShown: ({ canViewDirectory }) => canViewDirectory,
  },
  {
    key: "roles",
    label: "Roles",
    group: "People",
    Icon: ShieldCheck,
    Page: lazyPiece(() => import("../community/roles/roles-page")),
    // This condition stays in force in the shorter list too, because the row there says nothing
    // about isShown.
    isShown: ({ canViewRoles }) => canViewRoles,
  },
  {
    key: "onboarding",
    label: "Onboarding",
    group: "People",
    Icon: ListChecks,
    Page: lazyPiece(() => import("../discovery/onboarding/onboarding-settings-page")),
    needs: ["onboarding"],
  },
  {
    key: "bans",
    label: "Bans",
    group: "People",
    Icon: Ban,
    Page: lazyPiece(() => import("../community/moderation/bans-page")),
    needs: ["community-moderation"],
    isShown: ({ canBan }) => canBan,
  },
  {
    key: "applications",
    label: "Applications",
    group: "People",
    Icon: FilePen,
    Page: lazyPiece(() => import("../community/moderation/applications-page")),
    needs: ["join-applications"],
    isShown: (permissions) => holdsPermission(permissions, "members.approve"),
  },
  {
    key: "invitations",
    label: "Invitations",
    group: "People",
    Icon: Ticket,
    Page: lazyPiece(() => import("../community/invitations/invitations-page")),
    // Overridden in the shorter list in the same way as the one for members.
    isShown: ({ canInvite }) => canInvite,
  },
  {
    key: "pins",
    label: "Pins",
    group: "People",
    Icon: Pin,
    Page: lazyPiece(() => import("../community/pins/pins-page")),
    needs: ["profile-pins"],
  },
  {
    key: "reports",
    label: "Reports",
    group: "Moderation",
    Icon: Flag,
    Page: lazyPiece(() => import("../community/moderation/reports-page")),
    needs: ["reports"],
    isShown: (permissions) => holdsPermission(permissions, "reports.view"),
  },
  {
    key: "audit",
    label: "Audit log",
    group: "Moderation",
    Icon: History,
    Page: lazyPiece(() => import("../community/audit/audit-page")),
    isShown: ({ canViewAudit }) => canViewAudit,
  },
  {
    key: "meetings",
    label: "Events",
    group: "More",
    Icon: Calendar,
    Page: lazyPiece(() => import("../community/meetings/meetings-page")),
    needs: ["meetings"],
  },
  {
    key: "usage",
    label: "Usage",
    group: "More",
    Icon: ChartColumn,
    Page: lazyPiece(() => import("../community/usage/usage-page")),
    isShown: ({ canViewUsage }) => canViewUsage,
  },
];

/** How services without categories list them. */
const WORKSPACE_PAGES: readonly Pick<CommunitySettingsPage, "key" | "label" | "group" | "isShown">[] = [
  { key: "overview", label: "Overview", group: "Workspace" },
  // To everybody there: the pages themselves say what one may not do.
  { key: "people", label: "People", group: "Workspace", isShown: undefined },
  { key: "invitations", label: "Invitations", group: "Workspace", isShown: undefined },
  { key: "channels", label: "Channels", group: "Workspace" },
  { key: "meetings", label: "Meetings", group: "Tools" },
  { key: "roles", label: "Roles", group: "Administration" },
  { key: "audit", label: "Audit log", group: "Administration" },
  { key: "usage", label: "Usage", group: "Administration" },
];

/** Where there is no lobby, a community's home is its guide. */
const WITHOUT_LOBBY = COMMUNITY_SETTINGS_PAGES.map((page) =>
  page.key === "guide" ? { ...page, label: "Home" } : page,
);

/**
 * Chooses the rows that fit the kind of service, but filters nothing by feature or permission; the
 * caller still has to apply needs and isShown. Keeping the two steps apart lets the caller find a
 * page that exists here but isn't listed for this user. Without categories hasLobby makes no
 * difference.
 */
export function settingsPages(hasCategories: boolean, hasLobby: boolean): readonly CommunitySettingsPage[] {
  // Both lists have the same keys in the same order. Only the label of the guide differs,
  // "Community guide" with a lobby and "Home" without one.
  if (hasCategories) return hasLobby ? COMMUNITY_SETTINGS_PAGES : WITHOUT_LOBBY;
  // The order of the result is that of WORKSPACE_PAGES, not of the full table: people come second
  // here, right after the overview. flatMap lets a key without a full row drop out by returning an
  // empty array.
  return WORKSPACE_PAGES.flatMap((listed) => {
    const page = COMMUNITY_SETTINGS_PAGES.find(({ key }) => key === listed.key);
    // The shorter row is spread last, so what it names wins, and Icon, Page and needs stay as they
    // were. For "meetings" the label "Events" becomes "Meetings" and the group "More" becomes
    // "Tools", while the page still needs the feature "meetings". An isShown written out as
    // undefined also overwrites, which is why it can't be left out for people and invitations:
    // without it their old conditions would return.
    return page ? [{ ...page, ...listed }] : [];
  });
}
