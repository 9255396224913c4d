/** The words of a message. */
import { Fragment } from "react";
import { findShortcodeSpans } from "../../../contract/messages/expression-rules";
import type { CustomExpressionRef } from "../../../contract/messages/message-payload";
import { CustomEmojiFromRef } from "../../expressions/library/expression-image";
import { isOneToThreeEmoji } from "../message/emoji-text";
import { LinkifiedText, type LinkifiedTextProps } from "./linkified-text";
import { LongText } from "./long-text";
import { textPieces } from "./text-pieces";

const EMOJI_SIZE = 22;
const LARGE_EMOJI_SIZE = 40;

interface RichTextProps extends LinkifiedTextProps {
  customEmoji?: readonly CustomExpressionRef[];
}

/** Whatever looks like markdown stays as people have written it. */
export function RichText(props: RichTextProps) {
  const { text, mentionNames, roleNames, customEmoji = [] } = props;
  const elementsIn = (part: string) => {
    const pieces = textPieces(part, mentionNames, roleNames).filter(({ kind }) => kind !== "words");
    const emoji = findShortcodeSpans(part, customEmoji);
    return [...pieces.map(({ at }) => at), ...emoji.map(({ start }) => start)].sort((a, b) => a - b);
  };
  return <LongText text={text} elementsIn={elementsIn} draw={(part) => <Words {...props} text={part} />} />;
}

function Words({ text, customEmoji = [], ...words }: RichTextProps) {
  const spans = findShortcodeSpans(text, customEmoji);
  if (spans.length === 0) return <LinkifiedText text={text} {...words} />;
  const size = isOneToThreeEmoji(text, customEmoji) ? LARGE_EMOJI_SIZE : EMOJI_SIZE;
  const lastEnd = spans.at(-1)?.end ?? 0;
  return (
    <>
      {spans.map(({ start, ref }, index) => (
        <Fragment key={start}>
          <LinkifiedText text={text.slice(spans[index - 1]?.end ?? 0, start)} {...words} />
          <CustomEmojiFromRef expression={ref} size={size} />
        </Fragment>
      ))}
      <LinkifiedText text={text.slice(lastEnd)} {...words} />
    </>
  );
}
