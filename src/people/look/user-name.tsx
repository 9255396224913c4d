/** Names as people style them, with the marks that stand beside a name. */
import { useRef } from "react";
import type { CommunityTag, ProfileStyle } from "../../../contract/people/people-records";
import { BotTag, CommunityTagChip, NameBadgeMark } from "./badges";
import { chooseNameBadge } from "./look-tables";
import { namePaintStyle } from "./name-paint";
import { useShimmer } from "./shimmer";
import { useUserLook } from "./user-look";
import "./name-faces.css";
import "./user-name.css";

interface StyledNameProps {
  name: string;
  style?: ProfileStyle | null;
  tag?: CommunityTag | null;
  bot?: boolean;
  /** The person's highest role colours a name that has no paint of its own. */
  roleColor?: string | null;
  roleColor2?: string | null;
  /** For names without any paint. */
  toneClass?: string;
  className?: string;
  hideBadge?: boolean;
}

/**
 * Draws a name from the values it is given; UserDisplayName is the variant that looks them up by
 * user.
 */
export function StyledName({ name, style, tag, bot, className, hideBadge, ...colours }: StyledNameProps) {
  const { roleColor, roleColor2, toneClass } = colours;
  // Sits on the letters alone, so the shimmer leaves the tags and the badge beside them as they
  // are.
  const text = useRef<HTMLSpanElement>(null);
  // The second role colour counts only together with a first; if it is null or undefined, the
  // filter leaves a list of one.
  const rolePaint = roleColor ? [roleColor, roleColor2].filter((colour) => typeof colour === "string") : [];
  // The person's own colours replace those of the role as a whole, never mixed with them. An empty
  // list counts as no paint.
  const paint = style?.nameColors?.length ? style.nameColors : rolePaint;
  // The same split as in namePaintStyle, so class and style agree: one colour goes with "painted"
  // and `--tone`, several with "grad" and `--name-paint`.
  const isGradient = paint.length > 1;
  useShimmer(text, style?.nameEffect === "shimmer", isGradient);
  // Parts that don't apply are false, undefined or empty and are filtered out before joining. One
  // colour with a glow gives "sname painted ne-glow".
  const classes = [
    "sname",
    style?.nameFont && `nf-${style.nameFont}`,
    paint.length === 1 && "painted",
    isGradient && "grad",
    style?.nameEffect && `ne-${style.nameEffect}`,
    paint.length === 0 && toneClass,
    className,
  ];
  const badge = hideBadge ? null : chooseNameBadge(style?.shownBadge);
  return (
    <span className="identity-name">
      <span ref={text} className={classes.filter(Boolean).join(" ")} style={namePaintStyle(paint)} dir="auto">
        {name}
      </span>
      {bot && <BotTag />}
      {tag && <CommunityTagChip tag={tag} />}
      {badge && <NameBadgeMark badge={badge} />}
    </span>
  );
}

interface UserDisplayNameProps {
  userId: string;
  name: string;
  /** Shows the community's tag too. */
  withMarks?: boolean;
  hideBadge?: boolean;
  toneClass?: string;
  className?: string;
}

/**
 * Looks up style, tag and bot mark by `userId` and hands the rest of its props on to StyledName.
 */
export function UserDisplayName({
  userId,
  withMarks,
  className = "ellipsis",
  ...name
}: UserDisplayNameProps) {
  const { profileStyle, tag, bot } = useUserLook(userId);
  // `hideBadge` takes away the community's tag as well, even with `withMarks`; the bot mark
  // depends on neither.
  const shownTag = withMarks && !name.hideBadge ? tag : null;
  return <StyledName {...name} className={className} style={profileStyle} bot={bot} tag={shownTag} />;
}
