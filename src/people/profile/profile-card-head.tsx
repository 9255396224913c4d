/** The upper part of a person's card: the banner with its buttons, and the face over its edge. */
import { Ellipsis, UserPlus, X } from "lucide-react";
import type { UserProfile } from "../../application/records/people";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { type MenuEntry, PopupMenu, useMenuAnchor } from "../../application/ui/menu";
import { invitableCommunities } from "../connections";
import { ProfileBanner } from "../look/profile-banner";
import { StyledAvatar } from "../look/user-avatar";
import type { Relation } from "./use-relation";

interface ProfileCardHeadProps {
  name: string;
  profile: UserProfile | null;
  /** Null on the user's own card. */
  relation: Relation | null;
  busy: boolean;
  act: (step: () => Promise<unknown>) => void;
  onView: (view: "invite" | "confirmBlock") => void;
  onClose: () => void;
}

export function ProfileCardHead({
  name,
  profile,
  relation,
  busy,
  act,
  onView,
  onClose,
}: ProfileCardHeadProps) {
  const menu = useMenuAnchor();
  const hasInvites = useServerFeature("invite-links");
  const canInvite = useAppState(({ orgs }) => hasInvites && invitableCommunities(orgs).length > 0);
  const entries = relation ? menuEntries({ profile, relation, canInvite, act, onView }) : [];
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
      {menu.anchor && (
        <PopupMenu
          anchor={menu.anchor}
          label={`More for ${name}`}
          align="end"
          entries={entries}
          onClose={menu.close}
          onDone={menu.close}
        />
      )}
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

interface MenuParts extends Pick<ProfileCardHeadProps, "profile" | "act" | "onView"> {
  relation: Relation;
  canInvite: boolean;
}

function menuEntries({ profile, relation, canInvite, act, onView }: MenuParts): MenuEntry[] {
  const entries: MenuEntry[] = [];
  if (canInvite && relation.isBlocked !== true) {
    entries.push({ label: "Invite to a community…", onSelect: () => onView("invite") });
  }
  if (relation.isBlocked === true) {
    entries.push({ label: "Unblock", onSelect: () => act(relation.unblock) });
  } else if (relation.isBlocked === false) {
    entries.push({ label: "Block…", danger: true, onSelect: () => onView("confirmBlock") });
  }
  if (profile) {
    // The clipboard may be refused; the name stands on the card.
    const copy = () => void navigator.clipboard.writeText(`@${profile.username}`).catch(() => {});
    entries.push({ label: "Copy username", onSelect: copy });
  }
  return entries;
}
