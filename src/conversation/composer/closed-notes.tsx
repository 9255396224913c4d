/** What stands in the composer's place where the user can't post, and says why. */
import { Lock } from "lucide-react";
import type { PostingHold } from "../../application/messages/posting-rules";
import type { Conversation } from "../../application/records/conversations";
import { useAppState } from "../../application/state/engine-context";
import { formatTimeUntil } from "../../i18n/dates";
import { type Translate, useText } from "../../i18n/text";
import { useNowUntil } from "./use-now";

export function ClosedNote({ text }: { text: string }) {
  return (
    <div className="composer">
      <div className="composer-closed" role="note">
        <Lock size={18} aria-hidden />
        <p>{text}</p>
      </div>
    </div>
  );
}

export function RulesBar() {
  const text = useText();
  return <ClosedNote text={text("rules_agree_prompt")} />;
}

export function ComposerHoldBar({ hold }: { hold: PostingHold }) {
  return <ClosedNote text={holdText(hold)} />;
}

function holdText(hold: PostingHold): string {
  switch (hold.kind) {
    case "onboarding":
      return "Finish this community's onboarding to start chatting. You can read everything meanwhile.";
    case "locked":
      return `This community is locked and unlocks ${formatTimeUntil(hold.until)}. Only moderators can post right now.`;
    case "readOnly":
      return "This channel is read-only. Everyone can read and react; only some roles can post.";
  }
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
    const end = formatTimeUntil(timedOutUntil, now);
    return `You're timed out in this community until ${end}. You can read, but not post.`;
  }
  if (isRulesChannel) return text("rules_channel_locked");
  if (kind === "ANNOUNCEMENT") return "Only the people who manage this announcement channel can post here.";
  return "You can't post in this conversation.";
}
