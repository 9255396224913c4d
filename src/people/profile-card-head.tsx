/** The upper part of a person's card: the banner with its buttons, and the face over its edge. */
import { Ellipsis, UserPlus, X } from "lucide-react";
import type { ReactNode } from "react";
import type { UserProfile } from "../application/records/people";
import { useAppState } from "../application/state/engine-context";
import { avatarAccentColor } from "../application/ui/avatar";
import { type MenuEntry, PopupMenu, useMenuAnchor } from "../application/ui/menu";
import { usePhotoUrl } from "../application/ui/user-photos";
import { useServerFeature } from "../community/access";
import { CollectibleBanner } from "./collectible-look";
import { invitableCommunities } from "./connections";
import { ParticleEffect } from "./particle-effect";
import { themeBackground, themeColorsOf } from "./profile-theme";
import type { Relation } from "./use-relation";
import { StyledAvatar } from "./user-avatar";

/**
 * Maps the `kind` of a profile banner to the MIME type that `Banner` hands to `usePhotoUrl`. `as
 * const` keeps the keys literal, so a kind that is added to the record's type without an entry
 * here fails type checking at the lookup.
 */
const BANNER_TYPES = { gif: "image/gif", webp: "image/webp", jpeg: "image/jpeg" } as const;

interface ProfileCardHeadProps {
  name: string;
  profile: UserProfile | null;
  /** Null on the user's own card. */
  relation: Relation | null;
  /**
   * Disables the Connect button while something runs; the menu and Close stay usable.
   */
  busy: boolean;
  /**
   * Takes a function instead of a promise, so that the request starts when the owner of the card
   * calls it and not already while the button is handled.
   */
  act: (step: () => Promise<unknown>) => void;
  /**
   * Asks the owner of the card to change to another view. Inviting and blocking need a further
   * step there, so neither sends anything from here.
   */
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
  // The selector gives a boolean, not the list of communities. Without the `invite-links` feature
  // the list isn't worked out at all.
  const canInvite = useAppState(({ orgs }) => hasInvites && invitableCommunities(orgs).length > 0);
  // On the user's own card `relation` is null and the list stays empty, which also removes the
  // button that opens the menu. Close is then the one button in the banner.
  const entries = relation ? menuEntries({ profile, relation, canInvite, act, onView }) : [];
  return (
    <div className="profile-pop-head">
      <Banner profile={profile}>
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
      </Banner>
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

/**
 * Narrows `relation` to a value that isn't null: the caller has to rule out the user's own card
 * before it asks for entries.
 */
interface MenuParts extends Pick<ProfileCardHeadProps, "profile" | "act" | "onView"> {
  relation: Relation;
  canInvite: boolean;
}

/**
 * Builds the menu from top to bottom in the order of the pushes. `isBlocked` is compared with
 * `true` and `false` by strict equality, because it may also be neither while the answer isn't
 * known.
 */
function menuEntries({ profile, relation, canInvite, act, onView }: MenuParts): MenuEntry[] {
  const entries: MenuEntry[] = [];
  // An unknown block state still allows the invitation; a known block takes it away.
  if (canInvite && relation.isBlocked !== true) {
    entries.push({ label: "Invite to a community…", onSelect: () => onView("invite") });
  }
  // With an unknown state neither entry is pushed, so the menu never claims a direction that it
  // can't tell. Unblocking runs at once through `act`, while blocking goes to a confirmation
  // first.
  if (relation.isBlocked === true) {
    entries.push({ label: "Unblock", onSelect: () => act(relation.unblock) });
  } else if (relation.isBlocked === false) {
    entries.push({ label: "Block…", danger: true, onSelect: () => onView("confirmBlock") });
  }
  // The username comes from the profile, so this entry is left out until there is one, though the
  // block entries may already stand.
  if (profile) {
    // The clipboard may be refused; the name stands on the card.
    const copy = () => void navigator.clipboard.writeText(`@${profile.username}`).catch(() => {});
    entries.push({ label: "Copy username", onSelect: copy });
  }
  return entries;
}

/**
 * Draws the layers in order: the background colour, the picture, the collectible, the particles
 * and last the buttons passed as `children`. It also works with a null profile, so Close can be
 * reached before anything has loaded.
 */
function Banner({ profile, children }: { profile: UserProfile | null; children: ReactNode }) {
  const banner = profile?.profileBanner;
  const type = banner ? BANNER_TYPES[banner.kind] : undefined;
  // A hook must run on every render, so it is called without a profile or a banner too, with an
  // empty id and an undefined revision. The picture is drawn when an address comes back.
  const pictureUrl = usePhotoUrl("profileBanner", profile?.id ?? "", banner?.rev, type);
  const theme = themeColorsOf(profile?.profileStyle);
  // A theme wins over the accent colour of the avatar. Without a profile the accent of colour
  // index 0 fills the banner, and it stays behind the picture.
  const background = theme ? themeBackground(theme) : avatarAccentColor(profile?.avatarColor ?? 0);
  return (
    <div className="profile-pop-banner" style={{ background }}>
      {pictureUrl && <img src={pictureUrl} alt="" draggable={false} />}
      <CollectibleBanner style={profile?.profileStyle} />
      <ParticleEffect effect={profile?.profileStyle?.effect} />
      <div className="profile-pop-tools">{children}</div>
    </div>
  );
}
