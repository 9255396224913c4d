/** The user as they would stand in a conversation and in a list of people. */
import type { AvatarMedia, ProfileStyle } from "../../../../contract/people/people-records";
import { StyledAvatar } from "../../../people/look/user-avatar";
import { StyledName } from "../../../people/look/user-name";
import "./look-samples.css";

export interface Wearer {
  /**
   * The names match the props of `StyledAvatar`, so that the whole face can be spread into it.
   */
  face: { userId: string; name: string; colorIndex: number; photoRev: number | null };
  /** The moving avatar, where there is one. */
  media: AvatarMedia | null;
  username: string;
}

/**
 * Takes the person from `who` and the rest from `style`, so an unsaved look can be tried on the
 * real face at whatever size the place needs.
 */
export function WearerAvatar({ who, style, size }: { who: Wearer; style: ProfileStyle; size: number }) {
  const { decoration, collectibles } = style;
  return (
    <StyledAvatar
      {...who.face}
      media={who.media}
      decoration={decoration}
      collectibles={collectibles}
      size={size}
    />
  );
}

interface LookSamplesProps {
  who: Wearer;
  style: ProfileStyle;
  /**
   * A ready text that is printed as it stands, not a moment to be formatted.
   */
  time: string;
  message: string;
}

/**
 * Shows the look at two sizes, 40 in a message and 32 in a list, since details that read well on a
 * large preview may get lost there.
 */
export function LookSamples({ who, style, time, message }: LookSamplesProps) {
  // One element is used in both samples. React mounts it separately in each place, so they share
  // no state.
  const name = <StyledName name={who.face.name} style={style} className="ellipsis" />;
  return (
    <>
      <div className="look-sample">
        <WearerAvatar who={who} style={style} size={40} />
        <span className="look-sample-words">
          <span className="look-sample-line">
            <strong>{name}</strong>
            <time>{time}</time>
          </span>
          <span>{message}</span>
        </span>
      </div>
      <div className="look-sample">
        <WearerAvatar who={who} style={style} size={32} />
        <strong className="look-sample-words">{name}</strong>
      </div>
    </>
  );
}
