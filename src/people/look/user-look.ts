/** The look that a person gave themselves, as names and avatars need it. */
import type { AvatarMedia, CommunityTag, ProfileStyle } from "../../../contract/people/people-records";
import { shallowEqual, useAppState } from "../../application/state/engine-context";

export interface UserLook {
  avatarMedia: AvatarMedia | null;
  profileStyle: ProfileStyle | null;
  tag: CommunityTag | null;
  bot: boolean;
}

/** Draws its component again only when this person's look changes. */
export function useUserLook(userId: string): UserLook {
  return useAppState(({ users }) => {
    const user = users[userId];
    return {
      avatarMedia: user?.avatarMedia ?? null,
      profileStyle: user?.profileStyle ?? null,
      tag: user?.tag ?? null,
      bot: user?.bot === true,
    };
  }, shallowEqual);
}
