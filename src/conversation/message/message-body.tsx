/** What a message says, by its kind. */
import { Phone, PhoneMissed, Trash2, TriangleAlert, Video } from "lucide-react";
import { callEntryTexts } from "../../application/messages/call-outcome";
import type { LocalMessage } from "../../application/messages/local-message";
import { quotedWords } from "../../application/messages/message-preview";
import { givenTitle } from "../../application/messages/threads";
import { useEngine } from "../../application/state/engine-context";
import { nameToneClass } from "../../application/ui/pictures/avatar";
import { formatClockTime, formatDayLabel } from "../../i18n/dates";
import { useText } from "../../i18n/text";
import { namePaintStyle } from "../../people/look/name-paint";
import { StyledAvatar } from "../../people/look/user-avatar";
import { forumPostBody } from "../forum-posts";
import { InlineTranslation } from "../message-dialogs/inline-translation";
import { RichPostContent } from "../text/rich-post";
import { RichText } from "../text/rich-text";
import type { Speaker } from "../timeline/speakers";
import type { TimelineRow } from "../timeline/timeline-rows";
import { isOneToThreeEmoji } from "./emoji-text";
import { ForwardedHeader } from "./forwarded-header";
import { MessageLinkCard } from "./link-cards/message-link-card";
import { MessageFiles } from "./message-files";
import { useMessagePlace } from "./message-place";
import { MessageProblem, MessageStatus } from "./message-status";
import { specialContent } from "./special-content";
import "./message-body.css";

export function MessageBody({ row }: { row: TimelineRow }) {
  const { message, speaker } = row;
  if (message.kind === "call") return <CallEntry message={message} speaker={speaker} />;
  if (message.kind === "undecryptable") {
    return (
      <p className="message-note" title={message.errorText ?? undefined}>
        <TriangleAlert size={14} aria-hidden />
        {message.text}
      </p>
    );
  }
  if (message.deleted) return <DeletedNote />;
  return (
    <>
      {row.quoted && <Quote message={row.quoted} speaker={row.quotedSpeaker} />}
      {message.forwarded && <ForwardedHeader origin={message.rich?.origin} />}
      <Content row={row} />
      {message.rich && <RichPostContent rich={message.rich} conversationId={message.conversationId} />}
      <MessageFiles message={message} speaker={speaker} />
      {(message.rich?.link || message.text.includes("://")) && <MessageLinkCard message={message} />}
      <MessageProblem message={message} />
    </>
  );
}

function DeletedNote() {
  const text = useText();
  return (
    <p className="message-note">
      <Trash2 size={14} aria-hidden />
      {text("msg_deleted")}
    </p>
  );
}

interface SpokenProps {
  message: LocalMessage;
  speaker: Speaker | null;
}

function Quote({ message, speaker }: SpokenProps) {
  const { jumpTo } = useMessagePlace();
  const name = message.outgoing ? "You" : (speaker?.name ?? "Unknown");
  const text = message.deleted ? "Deleted message" : quotedWords(message);
  return (
    <button
      type="button"
      className="message-quote"
      aria-label={`Reply to ${name}: ${text}`}
      onClick={() => jumpTo(message.id)}
    >
      <strong
        className={nameToneClass(speaker?.colorIndex ?? 0)}
        style={speaker?.roleColor ? namePaintStyle([speaker.roleColor]) : undefined}
        dir="auto"
      >
        {name}
      </strong>
      <span dir="auto">{text || "Attachment"}</span>
    </button>
  );
}

function Content({ row }: { row: TimelineRow }) {
  const { username } = useEngine().device;
  const { translated, orgId, roleNames } = useMessagePlace();
  const { message, mentionNames, translation } = row;
  const { rich, editedAt } = message;
  const special = specialContent(message);
  if (special) {
    return (
      <div className="message-special">
        {special}
        <MessageStatus message={message} />
      </div>
    );
  }
  const title = givenTitle(message);
  const text = rich?.textFromEmbeds ? "" : message.text;
  // Files alone carry the mark themselves.
  if (!text) return message.attachments.length > 0 ? null : <MessageStatus message={message} />;
  return (
    <>
      <div className={isOneToThreeEmoji(text, rich?.customEmoji) ? "message-text big-emoji" : "message-text"}>
        {/* The words have a direction of their own; the bubble around them has the page's. */}
        <div dir="auto">
          {title && <strong className="message-title">{title}</strong>}
          <RichText
            text={title ? forumPostBody(message) : text}
            mentionNames={mentionNames}
            roleNames={roleNames}
            myUsername={username}
            customEmoji={rich?.customEmoji}
            orgId={orgId}
          />
          {editedAt !== null && <small> (edited)</small>}
          <MessageStatus message={message} />
        </div>
      </div>
      {translation !== null && (
        <InlineTranslation text={translation} onHide={() => translated(message.id, null)} />
      )}
    </>
  );
}

function CallEntry({ message, speaker }: SpokenProps & { speaker: Speaker }) {
  const { call, outgoing } = message;
  const time = message.sortTs;
  const isVideo = call?.video === true;
  const { title, detail, missed } = callEntryTexts(call?.info, isVideo, outgoing, speaker.name);
  const when = `${formatDayLabel(time)} ${formatClockTime(time)}`;
  const CallIcon = missed ? PhoneMissed : isVideo ? Video : Phone;
  const { id, name, colorIndex, photoRev, avatarMedia } = speaker;
  return (
    <div className={missed ? "message-call missed" : "message-call"}>
      <span className="icon-tile">
        <CallIcon size={18} aria-hidden />
      </span>
      <span className="two-lines">
        <strong>{title}</strong>
        <small>{[detail, when].filter(Boolean).join(" · ")}</small>
      </span>
      <StyledAvatar
        userId={id}
        name={name}
        colorIndex={colorIndex}
        photoRev={photoRev}
        media={avatarMedia}
        size={28}
      />
    </div>
  );
}
