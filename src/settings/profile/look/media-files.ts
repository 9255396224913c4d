/** Which files can become a moving avatar or a banner, and in which form they are sent. */
import { avatarLoop } from "../../../media/pictures/avatar-loop";
import { animatedImageBytes, prepareBannerImage } from "../../../media/pictures/profile-pictures";

const MB = 1024 * 1024;

export const MEDIA_LIMITS = { avatarImageMb: 4, clipMb: 12, clipSeconds: 6, bannerAnimatedMb: 6 } as const;

export const AVATAR_MEDIA_TYPES = "image/gif,image/webp,video/mp4,video/webm,video/quicktime";
export const BANNER_TYPES = "image/jpeg,image/png,image/webp,image/gif";

export function isClip({ type }: Pick<File, "type">): boolean {
  return type.startsWith("video/");
}

export function checkAvatarMedia(file: Pick<File, "type" | "size">): string | null {
  const { avatarImageMb, clipMb } = MEDIA_LIMITS;
  if (isClip(file)) return file.size > clipMb * MB ? `Video clips can be up to ${clipMb} MB.` : null;
  return file.size > avatarImageMb * MB ? `Animated avatars can be up to ${avatarImageMb} MB.` : null;
}

/** Nobody gets more of a clip than others will see of it. */
export async function avatarMediaBytes(file: File): Promise<Uint8Array> {
  const sent = isClip(file) ? await avatarLoop(file) : file;
  return new Uint8Array(await sent.arrayBuffer());
}

export async function bannerBytes(file: File): Promise<Uint8Array> {
  return (await animatedImageBytes(file, "banner", true)) ?? (await prepareBannerImage(file));
}
