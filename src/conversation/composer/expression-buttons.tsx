/** Emoji for the text, and the GIFs and stickers that go out at once. */
import { Smile, Sticker } from "lucide-react";
import { type ReactNode, type RefObject, useState } from "react";
import { sendText } from "../../application/engine/compose";
import { cutText } from "../../application/messages/clean-text";
import type { PostingCapabilities } from "../../application/messages/posting-rules";
import type { Conversation } from "../../application/records/conversations";
import { useEngine } from "../../application/state/engine-context";
import { useCommunityExpressions } from "../../expressions/expression-lists";
import {
  type CustomExpression,
  type ExpressionList,
  USUAL_LIMITS,
} from "../../expressions/expression-records";
import { toExpressionRef } from "../../media/expression-rules";
import { type ExpressionTab, PIECES, type PickedGif } from "./pieces";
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

/** A message with a longer one is refused whole. */
const LONGEST_TITLE = 200;

const NO_EXPRESSIONS: ExpressionList = { expressions: [], limits: USUAL_LIMITS };

export function ExpressionButtons(props: ExpressionButtonsProps) {
  const { conversation, abilities, disabled, field, writing, outgoing } = props;
  const { ExpressionPicker } = PIECES;
  const { id, type, canPost } = conversation;
  const engine = useEngine();
  const [tab, setTab] = useState<ExpressionTab>("emoji");
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const orgId = type === "CHANNEL" ? conversation.orgId : null;
  const list = useCommunityExpressions(orgId, true) ?? NO_EXPRESSIONS;
  const allowedTabs: ExpressionTab[] = ["emoji"];
  if (abilities.gifs) allowedTabs.push("gifs");
  if (abilities.stickers) allowedTabs.push("stickers");

  if (!ExpressionPicker) return null;

  const close = () => setAnchor(null);
  const write = (text: string) => {
    close();
    if (field.current) typeInto(field.current, text);
  };
  const writeCommunityEmoji = (expression: CustomExpression) => {
    writing.pickEmoji(toExpressionRef(expression));
    write(`:${expression.name}: `);
  };
  const sendCommunitySticker = (expression: CustomExpression) => {
    close();
    const rich = { customSticker: toExpressionRef(expression) };
    const post: Parameters<Outgoing["send"]>[0] = (reply) =>
      sendText(engine, id, `:${expression.name}:`, { ...reply, rich });
    void outgoing.send(post, "Couldn't send the sticker.");
  };
  const sendGif = (
    { id: gifId, title, gif: { url, width, height } }: PickedGif,
    provider: "tenor" | "giphy",
  ) => {
    close();
    const size = { width: Math.max(1, Math.round(width)), height: Math.max(1, Math.round(height)) };
    const gif = { provider, id: gifId, url, ...size, title: cutText(title, LONGEST_TITLE) || undefined };
    void outgoing.sendRich({ gif }, "Couldn't send the GIF.");
  };
  const button = (itsTab: ExpressionTab, label: string, picture: ReactNode) => (
    <button
      key={itsTab}
      type="button"
      className={itsTab === "emoji" ? "icon-button" : "icon-button composer-extra"}
      aria-label={label}
      aria-haspopup="dialog"
      aria-expanded={anchor !== null && tab === itsTab}
      disabled={disabled}
      onClick={(event) => {
        setTab(itsTab);
        setAnchor(event.currentTarget);
      }}
    >
      {picture}
    </button>
  );
  return (
    <>
      {button("emoji", "Insert emoji", <Smile size={20} aria-hidden />)}
      {abilities.gifs && button("gifs", "GIFs", <span className="composer-gif">GIF</span>)}
      {abilities.stickers && button("stickers", "Stickers", <Sticker size={20} aria-hidden />)}
      {anchor && (
        <ExpressionPicker
          anchor={anchor}
          tab={tab}
          onTab={setTab}
          onClose={close}
          canSend={canPost}
          allowedTabs={allowedTabs}
          onEmoji={write}
          onGif={sendGif}
          onSticker={(pack, stickerId) => {
            close();
            void outgoing.sendRich({ sticker: { pack, id: stickerId } });
          }}
          onAnimoji={(animoji) => {
            close();
            void outgoing.sendRich({ animoji });
          }}
          library={{ currentOrgId: orgId, externalAllowed: abilities.externalEmoji }}
          community={{ list, onEmoji: writeCommunityEmoji, onSticker: sendCommunitySticker }}
        />
      )}
    </>
  );
}
