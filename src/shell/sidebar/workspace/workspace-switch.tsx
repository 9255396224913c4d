/** Where a community is chosen on a service without categories, which has no rows of its own for what can be done there. */
import { ChevronsUpDown, PenSquare } from "lucide-react";
import type { Org } from "../../../../contract/communities/community-records";
import { communityUnreadChannelIds } from "../../../application/lists/conversation-lists";
import { navigateTo } from "../../../application/navigation/routes";
import { type ShellDialog, useShellDialogs } from "../../../application/navigation/shell-dialogs";
import { shallowEqual, useAppState, useEngine } from "../../../application/state/engine-context";
import {
  AnchoredMenu,
  type MenuAnchor,
  type MenuGroup,
  useMenuAnchor,
} from "../../../application/ui/menus/menu";
import { CommunityAvatar } from "../../../application/ui/pictures/user-photos";
import { openCommunity } from "../../../community/open-community";
import { getRoleLabel } from "../../../community/roles/base-roles";
import { formatMemberCount } from "../../../i18n/numbers";
import { useText } from "../../../i18n/text";
import { markAllRead } from "../../menus/reading";

export function WorkspaceSwitch({ org }: { org: Org | null }) {
  const text = useText();
  const dialogs = useShellDialogs();
  const menu = useMenuAnchor();
  return (
    <>
      <button
        type="button"
        className="sidebar-switch tall"
        title={org?.name}
        aria-label={`Community: ${org?.name ?? "none"}. Switch community`}
        aria-haspopup="menu"
        aria-expanded={menu.anchor !== null}
        onClick={(event) => menu.open(event.currentTarget)}
      >
        {org ? (
          <CommunityAvatar orgId={org.id} name={org.name} photoRev={org.photoRev} size={34} />
        ) : (
          <img src="/pipkin-96.webp" width={34} height={34} alt="" />
        )}
        <span className="two-lines">
          <strong dir="auto">{org?.name ?? "Vantro"}</strong>
          <small>
            {org ? `${formatMemberCount(org.memberCount)} · ${getRoleLabel(org.myRole)}` : "No community yet"}
          </small>
        </span>
        <ChevronsUpDown size={14} aria-hidden />
      </button>
      <button
        type="button"
        className="icon-button"
        aria-label={text("side_new_message")}
        title={text("side_new_message")}
        onClick={() => dialogs.open({ kind: "new" })}
      >
        <PenSquare size={18} aria-hidden />
      </button>
      {menu.anchor && <WorkspacesMenu org={org} menu={menu} />}
    </>
  );
}

interface WorkspacesMenuProps {
  org: Org | null;
  menu: MenuAnchor;
}

function WorkspacesMenu({ org, menu }: WorkspacesMenuProps) {
  const text = useText();
  const engine = useEngine();
  const dialogs = useShellDialogs();
  const orgs = useAppState((state) => state.orgs);
  const unread = useAppState((state) => communityUnreadChannelIds(state, org?.id ?? null), shallowEqual);
  const opening = (label: string, dialog: ShellDialog) => ({ label, onSelect: () => dialogs.open(dialog) });

  const entries: MenuGroup = [
    { heading: text("rail_communities") },
    orgs.length === 0 && { heading: "You're not in a community yet." },
    orgs.map(({ id, name }) => ({
      label: name,
      checked: id === org?.id,
      onSelect: () => openCommunity(id),
    })),
    "separator",
    org && [
      { label: "Community settings", onSelect: () => navigateTo({ section: "workspace" }) },
      {
        label: "Invite people",
        onSelect: () => navigateTo({ section: "workspace", workspacePage: "invitations" }),
      },
      opening("Browse channels", { kind: "channels" }),
      unread.length > 0 && { label: "Mark all as read", onSelect: () => markAllRead(engine, unread) },
    ],
    "separator",
    opening(text("rail_create"), { kind: "createWorkspace" }),
    opening(text("home_join_code"), { kind: "joinWorkspace" }),
  ];
  return <AnchoredMenu menu={menu} label="Workspaces" entries={entries} />;
}
