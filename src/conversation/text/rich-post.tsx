/** What a bot or a webhook adds to its message: boxes, a giveaway and buttons. */
import { ExternalLink, Image } from "lucide-react";
import { type CSSProperties, type ReactNode, useState } from "react";
import { buttonDisplayLabel, embedColorHex } from "../../application/messages/rich/bot-fields";
import type { Embed, MessageButton, RichContent } from "../../application/messages/rich-content";
import { useAppState } from "../../application/state/engine-context";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { displayHostname } from "../../application/ui/links/link-warning";
import { SafeLink } from "../../application/ui/links/safe-link";
import { ServicePicture } from "../../application/ui/pictures/service-picture";
import { GiveawayStatus } from "./giveaway-status";
import { LongText } from "./long-text";
import { marksIn } from "./markdown";
import { InlineMarkdownText, MarkdownText } from "./markdown-text";
import "./rich-post.css";

const OpenTicketDialog = lazyDialog(() => import("../../bots/tickets/open-ticket-dialog"));
const CloseTicketDialog = lazyDialog(() => import("../../bots/tickets/close-ticket-dialog"));

interface RichPostProps {
  rich: RichContent;
  /** Where it was posted. A preview stands nowhere yet. */
  conversationId?: string;
}

/** Nothing for the messages of people. */
export function RichPostContent({ rich, conversationId = "" }: RichPostProps) {
  const { embeds = [], giveaway, buttons = [] } = rich;
  if (embeds.length === 0 && !giveaway && buttons.length === 0) return null;
  return (
    <div className="rich-post">
      {embeds.map((embed, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the boxes of a post keep their places
        <EmbedBox key={index} embed={embed} isOneOfMany={embeds.length > MANY_BOXES} />
      ))}
      {giveaway && <GiveawayStatus giveaway={giveaway} />}
      {buttons.length > 0 && <PostButtons buttons={buttons} conversationId={conversationId} />}
    </div>
  );
}

const MANY_BOXES = 3;
/** Whoever writes more of them into one line doesn't mean to be read. */
const MOST_IN_LINE = 10;

/** Where there are many boxes, each has less to draw. */
const marksOfMany = (text: string) => marksIn(text).flatMap((at) => [at, at, at, at]);

function EmbedLine({ text }: { text: string }) {
  return marksIn(text).length > MOST_IN_LINE ? text : <InlineMarkdownText text={text} />;
}

function EmbedBox({ embed, isOneOfMany }: { embed: Embed; isOneOfMany: boolean }) {
  const { title, url, description, author, footer, image, thumbnail, color } = embed;
  const edge = embedColorHex(color);
  const style = edge ? ({ "--edge": edge } as CSSProperties) : undefined;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a box is no group of fields
    <div className="rich-post-box" role="group" aria-label={title ?? "Box"} style={style}>
      <div className="rich-post-words">
        {author && (
          <p className="rich-post-author" dir="auto">
            <EmbedLine text={author} />
          </p>
        )}
        {title && (
          <p className="rich-post-title" dir="auto">
            <EmbedTitle title={title} url={url} />
          </p>
        )}
        {description && (
          <LongText
            text={description}
            elementsIn={isOneOfMany ? marksOfMany : marksIn}
            draw={(part) => <MarkdownText text={part} />}
          />
        )}
        {image && <EmbedPicture address={image} className="rich-post-image" />}
        {footer && (
          <p className="rich-post-footer" dir="auto">
            <LongText text={footer} draw={(part) => part} />
          </p>
        )}
      </div>
      {thumbnail && <EmbedPicture address={thumbnail} className="rich-post-thumbnail" />}
    </div>
  );
}

function EmbedTitle({ title, url }: { title: string; url: string | undefined }) {
  const words = <EmbedLine text={title} />;
  if (!url) return words;
  return (
    <SafeLink href={url} masked>
      {words}
    </SafeLink>
  );
}

/** A picture that the page may not load from elsewhere is still a link away. */
function EmbedPicture({ address, className }: { address: string; className: string }) {
  const [hasFailed, setFailed] = useState(false);
  if (hasFailed) {
    return (
      <SafeLink href={address} className="rich-post-missing">
        <Image size={14} aria-hidden /> Picture · {displayHostname(address) ?? "link"}
      </SafeLink>
    );
  }
  return (
    <ServicePicture
      src={address}
      className={className}
      alt=""
      loading="lazy"
      referrerPolicy="no-referrer"
      draggable={false}
      onUnshown={() => setFailed(true)}
    />
  );
}

interface PostButtonsProps {
  buttons: readonly MessageButton[];
  conversationId: string;
}

function PostButtons({ buttons, conversationId }: PostButtonsProps) {
  return (
    <div className="rich-post-buttons">
      {buttons.map((button, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the buttons of a post keep their places
        <PostButton key={index} button={button} conversationId={conversationId} />
      ))}
    </div>
  );
}

function PostButton({ button, conversationId }: { button: MessageButton; conversationId: string }) {
  const label = <span dir="auto">{buttonDisplayLabel(button)}</span>;
  if (button.kind === "action") {
    return (
      <TicketButton button={button} conversationId={conversationId}>
        {label}
      </TicketButton>
    );
  }
  return (
    <SafeLink href={button.url} className="button secondary small">
      {label}
      <ExternalLink size={14} aria-hidden />
    </SafeLink>
  );
}

interface TicketButtonProps {
  button: Extract<MessageButton, { kind: "action" }>;
  conversationId: string;
  children: ReactNode;
}

/** Tickets belong to a community, so outside of one there is nothing to open. */
function TicketButton({ button: { action, panelId }, conversationId, children }: TicketButtonProps) {
  const orgId = useAppState(({ conversations }) => conversations[conversationId]?.orgId ?? null);
  const isArchived = useAppState(({ conversations }) => conversations[conversationId]?.archived ?? false);
  const { show, ui } = useOwnDialog();
  const open = () =>
    show((onClose) => {
      if (orgId === null) return null;
      if (action === "open_ticket")
        return <OpenTicketDialog orgId={orgId} panelId={panelId} onClose={onClose} />;
      return <CloseTicketDialog orgId={orgId} channelId={conversationId} onClose={onClose} />;
    });
  return (
    <>
      <button
        type="button"
        className={action === "open_ticket" ? "button small" : "button danger small"}
        disabled={orgId === null || isArchived}
        onClick={open}
      >
        {children}
      </button>
      {ui}
    </>
  );
}
