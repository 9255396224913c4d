/** Avatars as people dress them: moving pictures, frames, an aura, and the dot that says whether they are there. */
import { type CSSProperties, useEffect, useRef, useState } from "react";
import { type Collectible, isAvatarFrame } from "../../../contract/people/collectible-records";
import type { AvatarMedia } from "../../../contract/people/people-records";
import { getApiBase } from "../../application/api/config";
import { path } from "../../application/api/path";
import { PresenceDot } from "../../application/ui/pictures/avatar";
import { ServicePicture } from "../../application/ui/pictures/service-picture";
import { UserPhotoAvatar, usePhotoUrl } from "../../application/ui/pictures/user-photos";
import { AvatarFrameArt } from "./avatar-frame-art";
import { useReducedMotion, watchSeen } from "./motion";
import { useUserLook } from "./user-look";
import "./user-avatar.css";

const MEDIA_TYPES = { video: "video/mp4", gif: "image/gif", webp: "image/webp" } as const;

/** From this size on a collectible frame shows its full picture. */
const LARGE_AVATAR = 64;

export function collectibleAssetUrl(
  assetId: string,
  variant: "thumbnail" | "poster" | "full" = "poster",
): string {
  return getApiBase() + path`/v2/profile-collectibles/assets/${assetId}/${`${variant}.webp`}`;
}

function decorationImageUrl(id: string): string {
  return getApiBase() + path`/v2/decorations/${id}/image`;
}

interface AvatarFace {
  userId: string;
  name: string;
  colorIndex: number;
  photoRev?: number | null;
  size: number;
}

interface StyledAvatarProps extends AvatarFace {
  media?: AvatarMedia | null;
  /**
   * Either the key of a built-in frame, whose art is placed before the face, or the id of a
   * picture that is laid over it.
   */
  decoration?: string | null;
  collectibles?: readonly Collectible[];
  /** Without it there is no dot. */
  online?: boolean | null;
  presence?: string | null;
  /** A picture of this device in place of the stored moving one. */
  previewUrl?: { url: string; video: boolean };
}

/**
 * Stacks the layers of an avatar from what it is given, without looking anything up in the app's
 * state; UserAvatar does that and passes the result on. What is left in `person` after the split
 * goes to Face unchanged.
 */
export function StyledAvatar(props: StyledAvatarProps) {
  const { decoration, collectibles, size, online, presence, media, previewUrl, ...person } = props;
  const isReduced = useReducedMotion();
  const aura = collectibles?.find(({ category }) => category === "avatar-effect");
  // Takes the first frame that has an asset; a frame without one is passed over and the search
  // goes on. It is independent of `decoration`, so both can be drawn at once.
  const frameId = collectibles?.find(({ category, recipe }) => category === "avatar-frame" && recipe.assetId)
    ?.recipe.assetId;
  const [first, second] = aura?.recipe.colors ?? [];
  // Without an aura both custom properties are undefined, and React leaves them out. The cast
  // below is needed because CSSProperties doesn't know such names.
  const style = { width: size, height: size, "--collectible-a": first, "--collectible-b": second };
  return (
    <span
      className={aura ? "styled-avatar collectible-aura" : "styled-avatar"}
      style={style as CSSProperties}
    >
      {isAvatarFrame(decoration) && (
        <span className={`deco deco-art deco-${decoration}`}>
          <AvatarFrameArt kind={decoration} />
        </span>
      )}
      <Face {...person} size={size} media={media ?? null} previewUrl={previewUrl} isStill={isReduced} />
      {frameId && <FramePicture assetId={frameId} size={size} isStill={isReduced} />}
      {decoration && !isAvatarFrame(decoration) && <DecorationImage id={decoration} size={size} />}
      <PresenceDot online={online ?? undefined} presence={presence ?? undefined} />
    </span>
  );
}

interface FaceProps extends AvatarFace, Pick<StyledAvatarProps, "previewUrl"> {
  media: AvatarMedia | null;
  isStill: boolean;
}

/**
 * Chooses the best picture that can be shown now: the moving one, else the poster of a video, else
 * the plain photo. Each failure to load is remembered and the choice made again. A video that
 * fails gives way to its poster, and if that fails too, to UserPhotoAvatar.
 */
function Face({ media, previewUrl, isStill, ...photo }: FaceProps) {
  const { userId, size } = photo;
  // A preview hides the stored picture altogether, its poster included, so the two are never
  // mixed.
  const stored = previewUrl ? null : media;
  const storedUrl = usePhotoUrl(
    "avatarMedia",
    userId,
    stored?.rev,
    stored ? MEDIA_TYPES[stored.kind] : undefined,
  );
  // Only a stored video has a poster. The hook still runs for the others, with null as the
  // revision.
  const storedPosterUrl = usePhotoUrl("avatarPoster", userId, stored?.kind === "video" ? stored.rev : null);
  /** What this browser can't show gives way to the next best picture. */
  const [broken, setBroken] = useState<readonly string[]>([]);
  // Failures are kept by URL, so a new picture under another URL gets its own chance while the
  // broken one stays out.
  const working = (wanted: string | null) => (wanted && broken.includes(wanted) ? null : wanted);
  const url = working(previewUrl?.url ?? storedUrl);
  const posterUrl = working(storedPosterUrl);
  // `===` binds tighter than `??`: with a preview its own flag decides, and only without one the
  // kind of the stored media.
  const isVideo = previewUrl?.video ?? media?.kind === "video";
  // A poster stands in for a video when motion is reduced or the video itself has no working URL.
  const stillUrl = isVideo && (isStill || !url) ? posterUrl : null;
  // With reduced motion a GIF or WebP ends here too: it has no poster, and showing it might move.
  // A video ends here only if its poster is lacking as well.
  if (!stillUrl && (isStill || !url))
    return <UserPhotoAvatar {...photo} photoRev={photo.photoRev} decorative />;
  // Past the check above at least one of the two is set. `stillUrl` goes first because `url` may
  // still hold the video, which an `img` shouldn't get.
  const shownUrl = stillUrl ?? url ?? undefined;
  return (
    <span className="avatar-media" style={{ width: size, height: size }}>
      {url && isVideo && !isStill ? (
        <LoopingVideo url={url} posterUrl={posterUrl} onFail={() => setBroken([...broken, url])} />
      ) : (
        <img
          src={shownUrl}
          alt=""
          draggable={false}
          onError={() => shownUrl && setBroken([...broken, shownUrl])}
        />
      )}
    </span>
  );
}

interface LoopingVideoProps {
  url: string;
  posterUrl: string | null;
  onFail: () => void;
}

/**
 * Plays only while in sight. A failure to load goes up through `onFail` to Face, which then draws
 * something else in its place.
 */
function LoopingVideo({ url, posterUrl, onFail }: LoopingVideoProps) {
  const video = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    const element = video.current;
    if (!element) return;
    // The function that watchSeen returns becomes the cleanup of the effect, so the element is no
    // longer watched once it is gone. The effect needs no `url`: a new one changes the attribute
    // of the same element.
    return watchSeen(element, (isSeen) => {
      // Refused where the browser saves power; the poster stays then.
      if (isSeen) element.play().catch(() => {});
      else element.pause();
    });
  }, []);
  // Browsers let a video start by itself only when it is muted, and `playsInline` keeps phones
  // from opening it in full screen.
  return (
    <video
      ref={video}
      src={url}
      poster={posterUrl ?? undefined}
      muted
      loop
      autoPlay
      playsInline
      disablePictureInPicture
      tabIndex={-1}
      onError={onFail}
    />
  );
}

function FramePicture({ assetId, size, isStill }: { assetId: string; size: number; isStill: boolean }) {
  const large = isStill ? "poster" : "full";
  // Below 64 the thumbnail is used whether or not motion is reduced; from 64 on it is the full
  // picture, or the poster if it has to stand still.
  const url = collectibleAssetUrl(assetId, size < LARGE_AVATAR ? "thumbnail" : large);
  // A fifth larger than the face and moved back by a tenth, so it stays centred: a size of 50
  // gives a side of 60 at -5. The key makes a new component for each URL, so that an earlier
  // failure doesn't hide the next picture.
  return <OverlayPicture key={url} url={url} side={size * 1.2} offset={size * -0.1} />;
}

/**
 * Same proportions as a collectible frame, but in whole pixels: a size of 32 gives a side of 38
 * and an offset of -3. The offset is taken from the rounded side, to keep the picture centred.
 */
function DecorationImage({ id, size }: { id: string; size: number }) {
  const side = Math.round(size * 1.2);
  return (
    <OverlayPicture
      key={id}
      url={decorationImageUrl(id)}
      side={side}
      offset={Math.round((size - side) / 2)}
    />
  );
}

/** Larger than the face and over it. A picture that can't be had leaves no trace. */
function OverlayPicture({ url, side, offset }: { url: string; side: number; offset: number }) {
  // Lasts as long as the component does, which is why both callers give it a key that changes with
  // the picture.
  const [isBroken, setBroken] = useState(false);
  if (isBroken) return null;
  return (
    <ServicePicture
      className="avatar-overlay"
      src={url}
      alt=""
      aria-hidden
      loading="lazy"
      draggable={false}
      width={side}
      height={side}
      style={{ left: offset, top: offset }}
      onUnshown={() => setBroken(true)}
    />
  );
}

interface UserAvatarProps extends AvatarFace {
  online?: boolean | null;
  presence?: string | null;
}

/**
 * Adds the look found under `userId` in the app's state. Name, photo revision, size and presence
 * still come from the caller.
 */
export function UserAvatar(props: UserAvatarProps) {
  const { avatarMedia, profileStyle } = useUserLook(props.userId);
  return (
    <StyledAvatar
      {...props}
      media={avatarMedia}
      decoration={profileStyle?.decoration}
      collectibles={profileStyle?.collectibles}
    />
  );
}
