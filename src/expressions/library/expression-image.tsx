/** A community's own emoji or sticker. Until its picture is there, and where there is none, its name stands in. */
import type { ExpressionList } from "../../../contract/communities/expression-records";
import type { CustomExpressionRef } from "../../../contract/messages/message-payload";
import { usePreferences } from "../../application/preferences/prefs";
import { MotionAwareImage } from "../motion-aware-image";
import { expressionsOfKind, useCommunityExpressions } from "./expression-lists";
import { useExpressionPicture } from "./expression-pictures";
import "./expression-image.css";

const EMOJI_SIZE = 22;
const NAMED_EMOJI_SIZE = 20;

interface CustomExpressionImageProps {
  id: string;
  /** In messages: the community whose it is may have removed it since. */
  orgId?: string;
  name: string;
  /** Empty where the picture is taken as it comes. */
  sha256: string;
  /** In pixels; stickers have a size of their own. */
  size?: number;
  sticker?: boolean;
}

export function CustomExpressionImage(props: CustomExpressionImageProps) {
  const { id, orgId = null, name, sha256, size = EMOJI_SIZE, sticker = false } = props;
  const source = useExpressionPicture(id, sha256);
  const list = useCommunityExpressions(orgId);
  const { animatedEmoji } = usePreferences();
  const isRemoved = list !== null && !list.expressions.some((expression) => expression.id === id);
  const shortcode = `:${name}:`;
  if (!source || isRemoved) return shortcode;
  return (
    <MotionAwareImage
      src={source}
      alt={shortcode}
      title={shortcode}
      still={!animatedEmoji}
      className={sticker ? "expression-image large" : "expression-image"}
      style={sticker ? undefined : { width: size, height: size }}
    />
  );
}

interface CustomEmojiFromRefProps {
  expression: CustomExpressionRef;
  size?: number;
}

export function CustomEmojiFromRef({ expression, size }: CustomEmojiFromRefProps) {
  const { id, orgId, name, sha256 } = expression;
  return <CustomExpressionImage id={id} orgId={orgId} name={name} sha256={sha256} size={size} />;
}

interface CustomEmojiByNameProps {
  name: string;
  /** The emoji of the community in which the name was written. */
  list: ExpressionList | null;
}

export function CustomEmojiByName({ name, list }: CustomEmojiByNameProps) {
  const emoji = list && expressionsOfKind(list, "emoji").find((expression) => expression.name === name);
  if (!emoji) return `:${name}:`;
  return <CustomExpressionImage id={emoji.id} name={name} sha256="" size={NAMED_EMOJI_SIZE} />;
}
