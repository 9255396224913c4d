/** Emoji for the text, and the GIFs and stickers that go out at once. */
import { Smile, Sticker } from "lucide-react";
import { type ReactNode, type RefObject, useState } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { toExpressionRef } from "../../../contract/messages/expression-rules";
import { cutText } from "../../../contract/text/cutting";
import type { PostingCapabilities } from "../../application/messages/posting-rules";
import type { ExpressionPickerProps, ExpressionTab } from "../../expressions/expression-picker";
import { ExpressionPicker, usePreparedPickers } from "../../expressions/picker";
import { typeInto } from "./type-into";
import type { Outgoing } from "./use-outgoing";
import type { Writing } from "./writing";

interface ExpressionButtonsProps {
  conversation: Conversation;
  abilities: PostingCapabilities;
  field: RefObject<HTMLTextAreaElement | null>;
  writing: Writing;
  outgoing: Outgoing;
}

const BUTTONS: readonly { tab: ExpressionTab; label: string; picture: ReactNode }[] = [
  { tab: "emoji", label: "Insert emoji", picture: <Smile size={20} aria-hidden /> },
  { tab: "gifs", label: "GIFs", picture: <span className="composer-gif" /> },
  { tab: "stickers", label: "Stickers", picture: <Sticker size={20} aria-hidden /> },
];

export function ExpressionButtons(props: ExpressionButtonsProps) {
  const { conversation, abilities } = props;
  const [tab, setTab] = useState<ExpressionTab>("emoji");
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const orgId = conversation.type === "CHANNEL" ? conversation.orgId : null;
  const close = () => setAnchor(null);
  usePreparedPickers();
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
          onClick={({ currentTarget }) => {
            setTab(button.tab);
            setAnchor(currentTarget === anchor ? null : currentTarget);
          }}
        >
          {button.picture}
        </button>
      ))}
      {anchor && (
        <ExpressionPicker
          anchor={anchor}
          tab={tab}
          onTab={setTab}
          onClose={close}
          canSend={conversation.canPost}
          allowedTabs={offered.map((button) => button.tab)}
          library={{ currentOrgId: orgId, externalAllowed: abilities.externalEmoji }}
          {...picksOf(props, close)}
        />
      )}
    </>
  );
}

/** A message with a longer one is refused whole. */
const LONGEST_TITLE = 200;

/** What each pick does, after it has closed the picker. */
function picksOf(
  { field, writing, outgoing }: ExpressionButtonsProps,
  close: () => void,
): Pick<ExpressionPickerProps, "onEmoji" | "onGif" | "onSticker" | "onAnimoji" | "community"> {
  const write = (text: string) => {
    close();
    if (field.current) typeInto(field.current, text);
  };
  const send = (...message: Parameters<Outgoing["sendRich"]>) => {
    close();
    field.current?.focus();
    void outgoing.sendRich(...message);
  };
  return {
    onEmoji: write,
    onGif: ({ id, title, gif: { url, width, height } }, provider) => {
      const size = { width: wholeSide(width), height: wholeSide(height) };
      const name = cutText(title, LONGEST_TITLE) || undefined;
      send({ gif: { provider, id, url, ...size, title: name } }, "Couldn't send the GIF.");
    },
    onSticker: (pack, id) => send({ sticker: { pack, id } }),
    onAnimoji: (animoji) => send({ animoji }),
    community: {
      onEmoji: (expression) => {
        writing.pickEmoji(toExpressionRef(expression));
        write(`:${expression.name}: `);
      },
      onSticker: (expression) => {
        const customSticker = toExpressionRef(expression);
        send({ customSticker }, "Couldn't send the sticker.", `:${expression.name}:`);
      },
    },
  };
}

function wholeSide(side: number): number {
  return Math.max(1, Math.round(side));
}
