/** Emoji for the text, and the GIFs and stickers that go out at once. */
import { Smile, Sticker } from "lucide-react";
import { type ReactNode, type RefObject, useState } from "react";
import { cutText } from "../../application/messages/clean-text";
import type { PostingCapabilities } from "../../application/messages/posting-rules";
import type { Conversation } from "../../application/records/conversations";
import { useCommunityExpressions } from "../../expressions/expression-lists";
import {
  type CustomExpression,
  type ExpressionList,
  USUAL_LIMITS,
} from "../../expressions/expression-records";
import type { GifProvider, GifResult } from "../../expressions/gifs";
import { toExpressionRef } from "../../media/expression-rules";
import { type ExpressionTab, PIECES } from "./pieces";
import { typeInto } from "./type-into";
import type { Outgoing } from "./use-outgoing";
import type { Writing } from "./writing";

interface ExpressionButtonsProps {
  conversation: Conversation;
  abilities: PostingCapabilities;
  disabled: boolean;
  field: RefObject<HTMLTextAreaElement | null>;
  writing: Writing;
  outgoing: Outgoing;
}

const BUTTONS: readonly { tab: ExpressionTab; label: string; picture: ReactNode }[] = [
  { tab: "emoji", label: "Insert emoji", picture: <Smile size={20} aria-hidden /> },
  { tab: "gifs", label: "GIFs", picture: <span className="composer-gif">GIF</span> },
  { tab: "stickers", label: "Stickers", picture: <Sticker size={20} aria-hidden /> },
];

const NO_EXPRESSIONS: ExpressionList = { expressions: [], limits: USUAL_LIMITS };

export function ExpressionButtons(props: ExpressionButtonsProps) {
  const { conversation, abilities, disabled } = props;
  const [tab, setTab] = useState<ExpressionTab>("emoji");
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const orgId = conversation.type === "CHANNEL" ? conversation.orgId : null;
  const list = useCommunityExpressions(orgId, true) ?? NO_EXPRESSIONS;
  const close = () => setAnchor(null);
  const { community, ...picks } = picksOf(props, close);
  const { ExpressionPicker } = PIECES;
  if (!ExpressionPicker) return null;
  const offered = BUTTONS.filter((button) => button.tab === "emoji" || abilities[button.tab]);
  return (
    <>
      {offered.map((button) => (
        <button
          key={button.tab}
          type="button"
          className={button.tab === "emoji" ? "icon-button" : "icon-button composer-extra"}
          aria-label={button.label}
          aria-haspopup="dialog"
          aria-expanded={anchor !== null && tab === button.tab}
          disabled={disabled}
          onClick={(event) => {
            setTab(button.tab);
            setAnchor(event.currentTarget);
          }}
        >
          {button.picture}
        </button>
      ))}
      {anchor && (
        <ExpressionPicker
          {...{ anchor, tab, onTab: setTab, onClose: close }}
          canSend={conversation.canPost}
          allowedTabs={offered.map((button) => button.tab)}
          library={{ currentOrgId: orgId, externalAllowed: abilities.externalEmoji }}
          community={{ list, ...community }}
          {...picks}
        />
      )}
    </>
  );
}

/** A message with a longer one is refused whole. */
const LONGEST_TITLE = 200;

/** What each pick does, after it has closed the picker. */
function picksOf({ field, writing, outgoing }: ExpressionButtonsProps, close: () => void) {
  const write = (text: string) => {
    close();
    if (field.current) typeInto(field.current, text);
  };
  const send = (...message: Parameters<Outgoing["sendRich"]>) => {
    close();
    void outgoing.sendRich(...message);
  };
  return {
    onEmoji: write,
    onGif: ({ id, title, gif: { url, width, height } }: GifResult, provider: GifProvider) => {
      const size = { width: wholeSide(width), height: wholeSide(height) };
      const name = cutText(title, LONGEST_TITLE) || undefined;
      send({ gif: { provider, id, url, ...size, title: name } }, "Couldn't send the GIF.");
    },
    onSticker: (pack: string, id: string) => send({ sticker: { pack, id } }),
    onAnimoji: (animoji: string) => send({ animoji }),
    community: {
      onEmoji: (expression: CustomExpression) => {
        writing.pickEmoji(toExpressionRef(expression));
        write(`:${expression.name}: `);
      },
      onSticker: (expression: CustomExpression) => {
        const customSticker = toExpressionRef(expression);
        send({ customSticker }, "Couldn't send the sticker.", `:${expression.name}:`);
      },
    },
  };
}

function wholeSide(side: number): number {
  return Math.max(1, Math.round(side));
}
