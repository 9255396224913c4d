/** One message of a timeline. */
import { MessageSquareText } from "lucide-react";
import type { MouseEvent } from "react";
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import { nameToneClass } from "../../application/ui/pictures/avatar";
import { formatClockTime, formatFullDate, machineTime } from "../../i18n/dates";
import { pluralize } from "../../i18n/pluralize";
import { StyledAvatar } from "../../people/look/user-avatar";
import { StyledName } from "../../people/look/user-name";
import { openProfileCard } from "../../people/profile/open-profile";
import type { Speaker } from "../timeline/speakers";
import type { TimelineRow } from "../timeline/timeline-rows";
import { InlineEdit } from "./inline-edit";
import { MessageBody } from "./message-body";
import { MessageFiles } from "./message-files";
import { useMessagePlace } from "./message-place";
import { ReactionChips } from "./reactions/reactions";
import { WebhookAvatar, WebhookName } from "./webhook-identity";
import "./message-row.css";

export const messageElementId = (messageId: string) => `msg-${messageId}`;

export function MessageRow({ row }: { row: TimelineRow }) {
  const { message, speaker, first, editing, threadCount } = row;
  const { id, rich } = message;
  const time = message.sortTs;
  const name = rich?.webhook?.name ?? speaker.name;
  const saidId = `${messageElementId(id)}-said`;
  return (
    <article
      id={messageElementId(id)}
      className={rowClasses(row, useEngine().device.userId)}
      tabIndex={-1}
      aria-label={`${name}, ${formatFullDate(time)}`}
      // Whoever goes from message to message hears what each one says.
      aria-describedby={saidId}
      // The timeline lets it tell its news.
      aria-live="off"
    >
      <div className="message-row-gutter">
        {first ? (
          <SpeakerPicture message={message} speaker={speaker} />
        ) : (
          <>
            {/* Whoever listens hears for each message who speaks. */}
            <span className="visually-hidden">{name}</span>
            <ClockTime time={time} />
          </>
        )}
      </div>
      <div className="message-row-body">
        {first && <Author message={message} speaker={speaker} />}
        <div id={saidId} className="message-row-said">
          {editing && !message.deleted ? (
            <>
              <InlineEdit message={message} />
              <MessageFiles message={message} speaker={speaker} />
            </>
          ) : (
            <MessageBody row={row} />
          )}
          <ReactionChips message={message} />
          {threadCount > 0 && <ThreadLink message={message} count={threadCount} />}
        </div>
      </div>
    </article>
  );
}

function rowClasses({ message, first, highlighted, waiting, editing }: TimelineRow, ownId: string): string {
  const { outgoing, deleted, mentions, mentionAll, status } = message;
  return [
    "message-row",
    first && "run-start",
    outgoing && "own",
    !outgoing && !deleted && (mentionAll || mentions.includes(ownId)) && "mentioned",
    status === "FAILED" && "failed",
    highlighted && "highlight",
    waiting && "waiting",
    editing && "editing",
  ]
    .filter(Boolean)
    .join(" ");
}

interface SpeakerProps {
  message: LocalMessage;
  speaker: Speaker;
}

function useOpenProfile({ id, name }: Speaker) {
  const { orgId } = useMessagePlace();
  return ({ currentTarget }: MouseEvent) => openProfileCard(id, name, { orgId, anchor: currentTarget });
}

function SpeakerPicture({ message, speaker }: SpeakerProps) {
  const open = useOpenProfile(speaker);
  const { webhook } = message.rich ?? {};
  if (webhook) return <WebhookAvatar {...webhook} />;
  const { id, name, colorIndex, photoRev, avatarMedia, profileStyle } = speaker;
  return (
    // The name beside it is a button too, and one stop is enough.
    <button
      type="button"
      className="message-row-picture"
      aria-label={`${name}'s profile`}
      tabIndex={-1}
      onClick={open}
    >
      <StyledAvatar
        userId={id}
        name={name}
        colorIndex={colorIndex}
        photoRev={photoRev}
        media={avatarMedia}
        decoration={profileStyle?.decoration}
        collectibles={profileStyle?.collectibles}
        size={38}
      />
    </button>
  );
}

function Author({ message, speaker }: SpeakerProps) {
  const open = useOpenProfile(speaker);
  const { name, colorIndex, roleColor, roleColor2, profileStyle, tag, bot } = speaker;
  const { webhook } = message.rich ?? {};
  return (
    <div className="message-author">
      {webhook ? (
        <WebhookName webhook={webhook} />
      ) : (
        <button type="button" onClick={open}>
          <StyledName
            name={name}
            style={profileStyle}
            tag={tag}
            bot={bot}
            roleColor={roleColor}
            roleColor2={roleColor2}
            toneClass={nameToneClass(colorIndex)}
            className="ellipsis"
          />
        </button>
      )}
      <ClockTime time={message.sortTs} withDate />
      {message.pinned && !message.deleted && <span className="tag">Pinned</span>}
    </div>
  );
}

function ClockTime({ time, withDate = false }: { time: number; withDate?: boolean }) {
  return (
    <time dateTime={machineTime(time)} title={withDate ? formatFullDate(time) : undefined}>
      {formatClockTime(time)}
    </time>
  );
}

function ThreadLink({ message, count }: { message: LocalMessage; count: number }) {
  const { openThread } = useMessagePlace();
  if (!openThread) return null;
  return (
    <button type="button" className="message-row-thread" onClick={() => openThread(message)}>
      <MessageSquareText size={14} aria-hidden />
      {pluralize(count, "reply", "replies")}
    </button>
  );
}
