/** Avatars with the pictures that the service keeps. */
import { useEffect, useState } from "react";
import { path } from "../../api/path";
import type { Engine } from "../../engine/engine";
import { useEngine } from "../../state/engine-context";
import { Avatar, stringHash } from "./avatar";
import { cachedPhotoUrl, loadPhotoUrl } from "./photo";

/** Where each kind of picture lies, by the id of what it shows. */
const PHOTO_PATHS = {
  user: (id: string) => path`/v1/users/${id}/photo`,
  avatarMedia: (id: string) => path`/v1/users/${id}/avatar-media`,
  avatarPoster: (id: string) => path`/v1/users/${id}/avatar-poster`,
  profileBanner: (id: string) => path`/v1/users/${id}/profile-banner`,
  group: (id: string) => path`/v1/conversations/${id}/photo`,
  org: (id: string) => path`/v1/orgs/${id}/photo`,
  banner: (id: string) => path`/v1/orgs/${id}/banner`,
  inviteBanner: (id: string) => path`/v1/invites/${id}/banner`,
  webhook: (id: string) => path`/v1/webhooks/${id}/avatar`,
} as const;

export type PhotoKind = keyof typeof PHOTO_PATHS;

/** An object URL of a stored picture; null while it loads, when it can't be had, and without a revision. */
export function usePhotoUrl(
  kind: PhotoKind,
  id: string,
  revision: number | null | undefined,
  type?: string,
): string | null {
  const engine = useEngine();
  const key = revision === null || revision === undefined ? null : `${kind}:${id}:${revision}`;
  const [loaded, setLoaded] = useState<{ key: string; url: string | null } | null>(null);
  useEffect(() => {
    if (!key) return;
    let wanted = true;
    let stopWaiting = () => {};
    const load = async () => {
      const url = await loadPhotoUrl(engine, PHOTO_PATHS[kind](id), key, type);
      if (!wanted) return;
      setLoaded({ key, url });
      if (url === null) stopWaiting = onceOnlineAgain(engine, load);
    };
    // An id that can't be part of a path has no picture.
    load().catch(() => {});
    return () => {
      wanted = false;
      stopWaiting();
    };
  }, [engine, kind, id, key, type]);
  if (!key) return null;
  return loaded?.key === key ? loaded.url : cachedPhotoUrl(key);
}

/** Only while the network is away: there are many pictures, and each would look at every change of the state. */
function onceOnlineAgain({ state }: Engine, listener: () => void): () => void {
  const isOnline = () => state.get().connection === "online";
  if (isOnline()) return () => {};
  const stop = state.subscribe(() => {
    if (!isOnline()) return;
    stop();
    listener();
  });
  return stop;
}

interface UserPhotoAvatarProps {
  userId: string;
  name: string;
  colorIndex: number;
  photoRev: number | null | undefined;
  size?: number;
  online?: boolean;
  presence?: string;
  decorative?: boolean;
}

export function UserPhotoAvatar({ userId, photoRev, ...avatar }: UserPhotoAvatarProps) {
  return <Avatar {...avatar} photoUrl={usePhotoUrl("user", userId, photoRev)} />;
}

interface GroupAvatarProps {
  conversationId: string;
  name: string;
  photoRev: number | null | undefined;
  size?: number;
}

export function GroupAvatar({ conversationId, photoRev, ...avatar }: GroupAvatarProps) {
  const photoUrl = usePhotoUrl("group", conversationId, photoRev);
  return <Avatar {...avatar} colorIndex={stringHash(conversationId)} photoUrl={photoUrl} decorative />;
}

interface CommunityAvatarProps {
  orgId: string;
  name: string;
  photoRev: number | null | undefined;
  size?: number;
}

export function CommunityAvatar({ orgId, photoRev, size = 34, ...avatar }: CommunityAvatarProps) {
  const photoUrl = usePhotoUrl("org", orgId, photoRev);
  const look = { size, photoUrl, colorIndex: stringHash(orgId) };
  return <Avatar {...avatar} {...look} square decorative />;
}
