/**
 * Rules that name people who are out of the place. What they allow ends then: it would let somebody in again however they
 * come back. What they deny waits for that day.
 */
import { memberOfSubject } from "../../contract/communities/rule-subjects";
import type { ChannelSettings, Overwrite } from "./records";

export type IsOut = (userId: string) => boolean;

export function withoutAllowed(overwrites: readonly Overwrite[], isOut: IsOut): Overwrite[] {
  return overwrites.flatMap((overwrite) => {
    const { subject, deny } = overwrite;
    const userId = memberOfSubject(subject);
    if (userId === null || !isOut(userId)) return [overwrite];
    return deny.length > 0 ? [{ subject, allow: [], deny }] : [];
  });
}

/** Nor does anybody come back with the channel's last move, or to its stage. */
export function channelWithout(channel: ChannelSettings, isOut: IsOut): ChannelSettings {
  const { overwrites, moved, speakerIds } = channel;
  const end = (rules: readonly Overwrite[]) => withoutAllowed(rules, isOut);
  return {
    ...channel,
    overwrites: end(overwrites),
    speakerIds: speakerIds.filter((userId) => !isOut(userId)),
    ...(moved && { moved: { ...moved, before: end(moved.before), after: end(moved.after) } }),
  };
}
