/** The kinds of channels that people choose from, and the icon that each has in every list. */
import { BookText, Hash, Lock, Megaphone, MessagesSquare, Volume2 } from "lucide-react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { NewChannel } from "./channels-api";

export type ChannelChoice = "text" | "voice" | "forum" | "announcement";

export const CHANNEL_TYPES: readonly { id: ChannelChoice; label: string; hint: string }[] = [
  { id: "text", label: "Text", hint: "Messages, pictures, files and threads" },
  { id: "voice", label: "Voice", hint: "Drop in to talk, without ringing anyone" },
  { id: "forum", label: "Discussion", hint: "Posts with a title, each with its own replies" },
  { id: "announcement", label: "Announcement", hint: "Only people who may announce can post" },
];

/** How the service knows it. Announcements are for everybody. */
export function channelKindFields(
  choice: ChannelChoice,
  isPrivate: boolean,
): Required<Pick<NewChannel, "kind" | "voice" | "format">> {
  const kind = isPrivate ? "PRIVATE" : "PUBLIC";
  return {
    kind: choice === "announcement" ? "ANNOUNCEMENT" : kind,
    voice: choice === "voice",
    format: choice === "forum" ? "forum" : "text",
  };
}

type Kind = Pick<Conversation, "kind" | "voice" | "format">;

/** Whether it is for the people who were added to it, or for those whom its rules name. */
export function isPrivateChannel({
  kind,
  closed,
}: Pick<Conversation, "kind"> & { closed?: boolean }): boolean {
  return kind === "PRIVATE" || closed === true;
}

export function channelChoiceOf({ kind, voice, format }: Kind): ChannelChoice {
  if (voice) return "voice";
  if (format === "forum") return "forum";
  return kind === "ANNOUNCEMENT" ? "announcement" : "text";
}

const ICONS = { text: Hash, voice: Volume2, forum: MessagesSquare, announcement: Megaphone };

interface ChannelKindIconProps extends Kind {
  closed?: boolean;
  /** It holds the community's rules. */
  rules?: boolean;
  size?: number;
}

export function ChannelKindIcon({ rules = false, size = 16, ...channel }: ChannelKindIconProps) {
  if (rules) return <BookText size={size} role="img" aria-label="Rules" />;
  const choice = channelChoiceOf(channel);
  if (choice === "text" && isPrivateChannel(channel)) {
    // It takes the room of the others, so that the names beside them stand in line.
    return <Lock size={size - 1} style={{ marginInlineEnd: 1 }} aria-hidden />;
  }
  const Icon = ICONS[choice];
  return <Icon size={size} aria-hidden />;
}
