/** What stands in the composer's place where the user can't post, and says why. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { PostingHold } from "../../application/messages/posting-rules";
import { useAppState } from "../../application/state/engine-context";
import { OnboardingBar } from "../../discovery/onboarding/onboarding-bar";
import { formatEnd, formatTimeUntil } from "../../i18n/dates";
import { type Translate, useText } from "../../i18n/text";
import { ClosedNote } from "./closed-note";
import { useNowUntil } from "./use-now";

export function ComposerHoldBar({ hold, orgId }: { hold: PostingHold; orgId: string }) {
  return hold.kind === "onboarding" ? <OnboardingBar orgId={orgId} /> : <ClosedNote text={holdText(hold)} />;
}

function holdText(hold: Exclude<PostingHold, { kind: "onboarding" }>): string {
  if (hold.kind === "readOnly") {
    return "This channel is read-only. Everyone can read and react; only some roles can post.";
  }
  return `This community is locked and unlocks ${formatTimeUntil(hold.until)}. Only moderators can post right now.`;
}

export function LockedNote({ conversation }: { conversation: Conversation }) {
  const text = useText();
  const { id, orgId, timedOutUntil } = conversation;
  const rulesChannelId = useAppState(
    ({ orgs }) => orgs.find((org) => org.id === orgId)?.rulesChannel?.channelId,
  );
  const now = useNowUntil(timedOutUntil ?? 0);
  return <ClosedNote text={lockedText(conversation, rulesChannelId === id, now, text)} />;
}

function lockedText(
  { archived, timedOutUntil, kind }: Conversation,
  isRulesChannel: boolean,
  now: number,
  text: Translate,
): string {
  if (archived) return "This channel is archived. You can read it, but nobody can post.";
  if (timedOutUntil !== null && timedOutUntil > now) {
    const end = formatEnd(timedOutUntil, now);
    return `You're timed out in this community until ${end}. You can read, but not post.`;
  }
  if (isRulesChannel) return text("rules_channel_locked");
  if (kind === "ANNOUNCEMENT") return "Only the people who manage this announcement channel can post here.";
  return "You can't post in this conversation.";
}
