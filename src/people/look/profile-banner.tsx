/** The upper edge of a card: the person's picture, else their colours, with what they let move over it. */
import type { ReactNode } from "react";
import type { ProfileBanner as BannerPicture, ProfileStyle } from "../../../contract/people/people-records";
import { avatarAccentColor } from "../../application/ui/pictures/avatar";
import { usePhotoUrl } from "../../application/ui/pictures/user-photos";
import { CollectibleBanner } from "./collectible-look";
import { ParticleEffect } from "./particle-effect";
import { themeBackground, themeColorsOf } from "./profile-theme";

const BANNER_TYPES = { gif: "image/gif", webp: "image/webp", jpeg: "image/jpeg" } as const;

interface ProfileBannerProps {
  userId: string;
  /** An index into the avatar palette. */
  colorIndex: number;
  picture: BannerPicture | null | undefined;
  style: ProfileStyle | null | undefined;
  /** Buttons in the corner. */
  children?: ReactNode;
}

/**
 * Lays the parts over one another in document order: background, picture, collectible banner,
 * particles, buttons. The background is set whether or not there is a picture, so it shows as long
 * as `pictureUrl` is empty.
 */
export function ProfileBanner({ userId, colorIndex, picture, style, children }: ProfileBannerProps) {
  const type = picture ? BANNER_TYPES[picture.kind] : undefined;
  // A hook, so it is called without a picture too, then with neither revision nor type.
  const pictureUrl = usePhotoUrl("profileBanner", userId, picture?.rev, type);
  const theme = themeColorsOf(style);
  // Theme colours come first, and an accent counts as a theme of one colour. Only a style with
  // neither falls back to the palette colour of `colorIndex`.
  const background = theme ? themeBackground(theme) : avatarAccentColor(colorIndex);
  return (
    <div className="profile-pop-banner" style={{ background }}>
      {pictureUrl && <img src={pictureUrl} alt="" draggable={false} />}
      <CollectibleBanner style={style} />
      <ParticleEffect effect={style?.effect} />
      {children && <div className="profile-pop-tools">{children}</div>}
    </div>
  );
}
