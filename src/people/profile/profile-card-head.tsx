/** The upper part of a person's card: the banner with its buttons, and the face over its edge. */
import { AtSign, Ellipsis, Flag, UserCheck, UserPlus, UserX, X } from "lucide-react";
import type { UserProfile } from "../../../contract/people/people-records";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { copyText } from "../../application/ui/clipboard";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import { AnchoredMenu, type MenuGroup, offeredEntries, useMenuAnchor } from "../../application/ui/menus/menu";
import { useMemberEntries } from "../../community/members/member-entries";
import { communitiesToOffer } from "../connections";
import { ProfileBanner } from "../look/profile-banner";
import { StyledAvatar } from "../look/user-avatar";
import type { Relation } from "./use-relation";

interface ProfileCardHeadProps {
  name: string;
  profile: UserProfile | null;
  /** Null on the user's own card. */
  relation: Relation | null;
  /** Where the person was met, when that is a community. */
  orgId: string | null;
  /**
   * Handed on to the community's member entries, which may open dialogs of their own.
   */
  show: ShowDialog;
  /**
   * Disables Connect while something runs; the menu doesn't look at it.
   */
  busy: boolean;
  /**
   * Takes a function, so the request begins when the owner of the card calls it. The member
   * entries get the same function as Connect and Unblock.
   */
  act: (step: () => Promise<unknown>) => void;
  /**
   * Inviting, reporting and blocking each need a further step, so they only ask the owner of the
   * card for another view.
   */
  onView: (view: "invite" | "report" | "confirmBlock") => void;
  onClose: () => void;
}

export function ProfileCardHead({
  name,
  profile,
  relation,
  orgId,
  show,
  busy,
  act,
  onView,
  onClose,
}: ProfileCardHeadProps) {
  const menu = useMenuAnchor();
  const hasInvites = useServerFeature("invite-links");
  // The profile is passed along so that the choice can depend on the person and not just on the
  // user's communities. Reducing it to a boolean keeps a new array out of the selector's result.
  const canInvite = useAppState(({ orgs }) => hasInvites && communitiesToOffer(orgs, profile).length > 0);
  const canReport = useServerFeature("reports");
  // Runs on every render, as a hook must, even with no profile or on the user's own card; in the
  // latter case its result is dropped below. `hasReport` is set here whether or not the general
  // report entry is offered.
  const inCommunity = useMemberEntries(orgId, profile?.id ?? "", { show, act, hasReport: true });
  // Null on the user's own card, which `own ?` below turns into an empty list. That leaves out the
  // member entries as well, and with them the button that opens the menu.
  const own = relation && menuEntries({ profile, relation, canInvite, canReport, act, onView });
  // Joins the entries about the person and those of the community, with a separator between them.
  // The length is read from this result, not from the raw groups, which hold false or null for
  // what isn't offered.
  const entries = offeredEntries(own ? [own, "separator", inCommunity] : []);
  return (
    <div className="profile-pop-head">
      <ProfileBanner
        userId={profile?.id ?? ""}
        colorIndex={profile?.avatarColor ?? 0}
        picture={profile?.profileBanner}
        style={profile?.profileStyle}
      >
        {entries.length > 0 && (
          <button
            type="button"
            className="icon-button"
            aria-label={`More for ${name}`}
            aria-haspopup="menu"
            aria-expanded={menu.anchor !== null}
            onClick={(event) => menu.open(event.currentTarget)}
          >
            <Ellipsis size={18} aria-hidden />
          </button>
        )}
        <button type="button" className="icon-button" aria-label="Close" onClick={onClose} data-autofocus>
          <X size={18} aria-hidden />
        </button>
      </ProfileBanner>
      <AnchoredMenu menu={menu} label={`More for ${name}`} align="end" entries={entries} />
      {profile && (
        <div className="profile-pop-top">
          <span className="profile-pop-avatar">
            <StyledAvatar
              userId={profile.id}
              name={name}
              colorIndex={profile.avatarColor}
              photoRev={profile.photoRev}
              media={profile.avatarMedia}
              decoration={profile.profileStyle?.decoration}
              collectibles={profile.profileStyle?.collectibles}
              online={profile.online}
              presence={profile.presence}
              size={92}
            />
          </span>
          {relation?.connection === "none" && relation.isBlocked !== true && (
            <button
              type="button"
              className="button small"
              aria-label={`Connect with ${name}`}
              disabled={busy}
              onClick={() => act(relation.connect)}
            >
              <UserPlus size={14} aria-hidden />
              Connect
            </button>
          )}
        </div>
      )}
    </div>
  );
}

/**
 * `relation` can't be null here, so the caller settles the case of the user's own card beforehand.
 */
interface MenuParts extends Pick<ProfileCardHeadProps, "profile" | "act" | "onView"> {
  relation: Relation;
  canInvite: boolean;
  canReport: boolean;
}

/**
 * Gives a fixed sequence in which an entry that doesn't apply leaves false or null in its place.
 * With a blocked person, reports allowed and a loaded profile, it yields false, Report, Unblock,
 * false and Copy username, so three entries remain.
 */
function menuEntries({ profile, relation, canInvite, canReport, act, onView }: MenuParts): MenuGroup {
  // May be neither true nor false while the state isn't known. Then both block entries drop out,
  // but the invitation is still allowed.
  const { isBlocked } = relation;
  return [
    canInvite &&
      isBlocked !== true && {
        label: "Invite to a community…",
        icon: UserPlus,
        // Opens the choice of a community; nothing is sent until one is picked there.
        onSelect: () => onView("invite"),
      },
    canReport && { label: "Report…", icon: Flag, onSelect: () => onView("report") },
    isBlocked === true && { label: "Unblock", icon: UserCheck, onSelect: () => act(relation.unblock) },
    isBlocked === false && {
      label: "Block…",
      icon: UserX,
      danger: true,
      // Blocking asks for confirmation first, whereas Unblock above runs at once.
      onSelect: () => onView("confirmBlock"),
    },
    profile && {
      label: "Copy username",
      icon: AtSign,
      // The clipboard may be refused; the name stands on the card.
      onSelect: () => void copyText(`@${profile.username}`),
    },
  ];
}
