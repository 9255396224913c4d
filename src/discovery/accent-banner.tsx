/** The band over a community that one isn't in yet. */
import { type PhotoKind, usePhotoUrl } from "../application/ui/pictures/user-photos";
import { bannerImage } from "../community/look/accent";
import "./accent-banner.css";

interface AccentBannerProps {
  /** Whose picture it is: the community's, or the one that an invitation lets its guests see. */
  kind: Extract<PhotoKind, "banner" | "inviteBanner">;
  id: string;
  revision: number | null;
  accent: string | null;
}

/** The community's picture, else its colour; without either there is none. */
export function AccentBanner({ kind, id, revision, accent }: AccentBannerProps) {
  const url = usePhotoUrl(kind, id, revision);
  const backgroundImage = bannerImage(url, accent);
  if (!backgroundImage) return null;
  return <div className="accent-banner" style={{ backgroundImage }} />;
}
