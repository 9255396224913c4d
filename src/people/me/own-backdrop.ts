/** What stands behind the user's own name. */
import { useAppState } from "../../application/state/engine-context";
import { usePhotoUrl } from "../../application/ui/pictures/user-photos";
import { useUserLook } from "../look/user-look";

/** As a CSS image: their banner, else the colours of their profile or their name. Undefined for who chose none. */
export function useOwnBackdrop(userId: string): string | undefined {
  const { profileStyle } = useUserLook(userId);
  const banner = useAppState(({ me }) => me?.profileBanner ?? null);
  const type = banner ? `image/${banner.kind}` : undefined;
  const bannerUrl = usePhotoUrl("profileBanner", userId, banner?.rev, type);
  if (bannerUrl) return `url("${bannerUrl}")`;
  const { themeColors, nameColors, accent } = profileStyle ?? {};
  const [first, ...others] = themeColors ?? nameColors ?? (accent ? [accent] : []);
  return first && `linear-gradient(120deg, ${[first, ...(others.length > 0 ? others : [first])].join(", ")})`;
}
