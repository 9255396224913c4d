/** What a bot or a webhook adds to its message: boxes, a giveaway and buttons. */
import { ExternalLink, Image } from "lucide-react";
import { type CSSProperties, useState } from "react";
import { buttonDisplayLabel, embedColorHex } from "../../application/messages/rich/bot-fields";
import type { Embed, MessageButton, RichContent } from "../../application/messages/rich-content";
import { GiveawayStatus } from "./giveaway-status";
import { displayHostname } from "./link-warning";
import { InlineMarkdownText, MarkdownText } from "./markdown-text";
import { SafeLink } from "./safe-link";
import { CloseTicketDialog, OpenTicketDialog } from "./ticket-dialogs";
import "./rich-post.css";

interface PostPlace {
  /** Null outside communities. */
  orgId: string | null;
  channelId: string;
}

interface RichPostContentProps extends PostPlace {
  rich: RichContent;
}

/** Nothing for the messages of people. */
export function RichPostContent({ rich, ...place }: RichPostContentProps) {
  const { embeds = [], giveaway, buttons = [] } = rich;
  if (embeds.length === 0 && !giveaway && buttons.length === 0) return null;
  return (
    <div className="rich-post">
      {embeds.map((embed, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the boxes of a post keep their places
        <EmbedBox key={index} embed={embed} />
      ))}
      {giveaway && <GiveawayStatus giveaway={giveaway} />}
      {buttons.length > 0 && <PostButtons buttons={buttons} {...place} />}
    </div>
  );
}

export function EmbedBox({ embed }: { embed: Embed }) {
  const { title, url, description, author, footer, image, thumbnail, color } = embed;
  const edge = embedColorHex(color);
  const style = edge ? ({ "--edge": edge } as CSSProperties) : undefined;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a box is no group of fields
    <div className="rich-post-box" role="group" aria-label={title ?? "Box"} style={style}>
      <div className="rich-post-words">
        {author && (
          <p className="rich-post-author" dir="auto">
            <InlineMarkdownText text={author} />
          </p>
        )}
        {title && (
          <p className="rich-post-title" dir="auto">
            <EmbedTitle title={title} url={url} />
          </p>
        )}
        {description && <MarkdownText text={description} />}
        {image && <EmbedPicture address={image} className="rich-post-image" />}
        {footer && (
          <p className="rich-post-footer" dir="auto">
            {footer}
          </p>
        )}
      </div>
      {thumbnail && <EmbedPicture address={thumbnail} className="rich-post-thumbnail" />}
    </div>
  );
}

function EmbedTitle({ title, url }: { title: string; url: string | undefined }) {
  const words = <InlineMarkdownText text={title} />;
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
    <img
      src={address}
      className={className}
      alt=""
      loading="lazy"
      referrerPolicy="no-referrer"
      draggable={false}
      onError={() => setFailed(true)}
    />
  );
}

interface PostButtonsProps extends PostPlace {
  buttons: readonly MessageButton[];
}

export function PostButtons({ buttons, ...place }: PostButtonsProps) {
  return (
    <div className="rich-post-buttons">
      {buttons.map((button, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the buttons of a post keep their places
        <PostButton key={index} button={button} {...place} />
      ))}
    </div>
  );
}

function PostButton({ button, orgId, channelId }: PostPlace & { button: MessageButton }) {
  const [isOpen, setOpen] = useState(false);
  const label = <span dir="auto">{buttonDisplayLabel(button)}</span>;
  if (button.kind === "link") {
    return (
      <SafeLink href={button.url} className="button secondary small">
        {label}
        <ExternalLink size={14} aria-hidden />
      </SafeLink>
    );
  }
  const isOpening = button.action === "open_ticket";
  const hasDialog = (isOpening ? OpenTicketDialog : CloseTicketDialog) !== null;
  const close = () => setOpen(false);
  return (
    <>
      <button
        type="button"
        className={isOpening ? "button small" : "button danger small"}
        disabled={!orgId || !hasDialog}
        onClick={() => setOpen(true)}
      >
        {label}
      </button>
      {isOpen && orgId && isOpening && OpenTicketDialog && (
        <OpenTicketDialog orgId={orgId} panelId={button.panelId} onClose={close} />
      )}
      {isOpen && orgId && !isOpening && CloseTicketDialog && (
        <CloseTicketDialog orgId={orgId} channelId={channelId} onClose={close} />
      )}
    </>
  );
}
