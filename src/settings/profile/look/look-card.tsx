/** A card as others will see it, in a look that needn't be saved yet. */
import type { ReactNode } from "react";
import type { ProfileStyle } from "../../../../contract/people/people-records";
import { CollectibleBadgeChip, useCardLook } from "../../../people/look/collectible-look";
import { ProfileBanner } from "../../../people/look/profile-banner";
import { StyledAvatar } from "../../../people/look/user-avatar";
import { StyledName } from "../../../people/look/user-name";
import type { OwnUser } from "../../../people/own-user";
import "../../../people/profile/profile-card.css";
import "./look-card.css";

/**
 * The card draws what it is given and saves nothing. Who the person is comes from `person`; how
 * they look comes from `style`, which may be an unsaved draft.
 */
interface LookCardProps {
  /**
   * Limited to the fields that are drawn, so an editor can pass values still being typed without
   * having a complete user record.
   */
  person: Pick<OwnUser, "id" | "displayName" | "avatarColor" | "photoRev" | "avatarMedia" | "profileBanner">;
  style: ProfileStyle;
  /** Beside the name. */
  mark?: ReactNode;
  /**
   * Shown exactly as passed; a leading sign, if wanted, must already be in it.
   */
  handle: string;
  /**
   * An empty text leaves out the whole paragraph, so no gap remains on the card.
   */
  aboutMe: string;
  children?: ReactNode;
}

export function LookCard({ person, style, mark, handle, aboutMe, children }: LookCardProps) {
  const { id, displayName, avatarColor, photoRev, avatarMedia, profileBanner } = person;
  // The look arrives in two parts that belong on the same element: a class and inline style
  // values. The name below hides its badge because the card shows the badge as a chip further
  // down, and it would otherwise appear twice.
  const { className, vars } = useCardLook(style);
  return (
    <div className={`${className} card look-card`} style={vars}>
      <ProfileBanner userId={id} colorIndex={avatarColor} picture={profileBanner} style={style} />
      <div className="profile-pop-top">
        <span className="profile-pop-avatar">
          <StyledAvatar
            userId={id}
            name={displayName}
            colorIndex={avatarColor}
            photoRev={photoRev}
            media={avatarMedia}
            decoration={style.decoration}
            collectibles={style.collectibles}
            size={84}
          />
        </span>
      </div>
      <div className="profile-pop-body">
        <div>
          <h3 className="look-card-name">
            <StyledName name={displayName} style={style} hideBadge />
            {mark}
          </h3>
          <p className="faint" dir="auto">
            {handle}
          </p>
        </div>
        {aboutMe && (
          <p className="profile-pop-about" dir="auto">
            {aboutMe}
          </p>
        )}
        <CollectibleBadgeChip style={style} />
        {children}
      </div>
    </div>
  );
}
