/** An emoji with which people have reacted: any of all, or one of the community's own by its name. */
import { parseLoneShortcode } from "../../../contract/messages/expression-rules";
import { CustomEmojiByName } from "../library/expression-image";
import { useCommunityExpressions } from "../library/expression-lists";

interface ReactionEmojiProps {
  emoji: string;
  /** Null outside communities. */
  orgId: string | null;
}

export function ReactionEmoji({ emoji, orgId }: ReactionEmojiProps) {
  const name = parseLoneShortcode(emoji);
  if (name === null || orgId === null) return emoji;
  return <CommunityEmoji name={name} orgId={orgId} />;
}

function CommunityEmoji({ name, orgId }: { name: string; orgId: string }) {
  return <CustomEmojiByName name={name} list={useCommunityExpressions(orgId)} />;
}
