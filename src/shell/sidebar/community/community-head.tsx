/** The community's name over its channels, and the way to everything that can be done with it. */
import { ChevronDown, Sprout, UserPlus } from "lucide-react";
import type { Org } from "../../../../contract/communities/community-records";
import { lobbyEntryVisible } from "../../../application/navigation/community-places";
import { navigateTo, type RouteSection } from "../../../application/navigation/routes";
import { useShellDialogs } from "../../../application/navigation/shell-dialogs";
import { useAppState } from "../../../application/state/engine-context";
import { CountMark } from "../../../application/ui/count-mark";
import { contextMenuHandlers } from "../../../application/ui/menus/menu";
import { usePhotoUrl } from "../../../application/ui/pictures/user-photos";
import { useWaitingTotal } from "../../../community/moderation/waiting-counts";
import { useOrgDetail } from "../../../community/permissions/access";
import { formatMemberCount } from "../../../i18n/numbers";
import type { useCommunityMenu } from "../../menus/community-menu";

interface CommunitySwitchProps {
  org: Org;
  menu: ReturnType<typeof useCommunityMenu>;
}

export function CommunitySwitch({ org, menu }: CommunitySwitchProps) {
  const facts = [org.name, formatMemberCount(org.memberCount), org.visibility === "public" && "Public"];
  const waiting = useWaitingTotal(org.id);
  const label = [`Community: ${org.name}`, waiting?.words, "Community menu"].filter(Boolean).join(". ");
  return (
    <button
      type="button"
      className="sidebar-switch"
      title={facts.filter(Boolean).join(" · ")}
      aria-label={label}
      aria-haspopup="menu"
      aria-expanded={menu.anchor !== null}
      onClick={(event) => menu.open(event.currentTarget)}
      {...contextMenuHandlers(menu.openAt)}
    >
      <span dir="auto">{org.name}</span>
      {waiting && <CountMark count={waiting.count} />}
      <ChevronDown size={14} aria-hidden />
    </button>
  );
}

interface CommunityTopProps {
  org: Org;
  section: RouteSection;
  /** The community shows in its own colours. */
  hasLook: boolean;
}

/** What stands over the channels and scrolls with them. */
export function CommunityTop({ org, section, hasLook }: CommunityTopProps) {
  const dialogs = useShellDialogs();
  const { perms } = useOrgDetail(org.id);
  const { canInvite = perms.canInvite, canManageOrg = perms.canManageOrg } = org;
  // The lobby shows it larger.
  const hasBanner = hasLook && section !== "lobby";
  const bannerRev = hasBanner ? org.bannerRev : null;
  const banner = usePhotoUrl("banner", org.id, bannerRev);
  const features = useAppState(({ server }) => server?.features) ?? [];
  return (
    <>
      {bannerRev !== null && (
        <div className="sidebar-banner">{banner && <img src={banner} alt={`${org.name} banner`} />}</div>
      )}
      {lobbyEntryVisible(org, features, canManageOrg) && (
        <button
          type="button"
          className="list-row"
          aria-current={section === "lobby" ? "page" : undefined}
          onClick={() => navigateTo({ section: "lobby" })}
        >
          <Sprout size={18} aria-hidden />
          <span className="list-row-name">Lobby</span>
          {!org.lobby?.enabled && <small>Hidden</small>}
        </button>
      )}
      {hasLook && canInvite && (
        <button
          type="button"
          className="list-row"
          onClick={() => dialogs.open({ kind: "addMembers", orgId: org.id })}
        >
          <UserPlus size={18} aria-hidden />
          <span className="list-row-name">Invite people</span>
        </button>
      )}
    </>
  );
}
