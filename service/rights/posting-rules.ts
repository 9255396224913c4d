/** What a member may say in a channel, beside the right to post at all. */
import type { MessagePayload } from "../../contract/messages/message-payload";
import { hasHeadingLine, policyErrorText } from "../../contract/messages/posting-refusals";
import { isAllowedGifUrl } from "../../contract/messages/references";
import { addressesIn } from "../../contract/text/addresses";
import { ApiFailure } from "../failure";
import type { Capability } from "./capabilities";
import type { ChannelSettings } from "./records";
import type { Rights } from "./rights";

export interface PostingPlace {
  orgId: string;
  channel: Pick<
    ChannelSettings,
    "format" | "readOnly" | "posterRoleIds" | "textOnly" | "noGifs" | "slowmodeSec"
  >;
  rights: Rights;
  /** The poster's own. */
  roleIds: readonly string[];
  /** Roles that everybody may mention. */
  mentionableRoleIds: readonly string[];
  /** Somebody has replied to the message already to which this is a reply. */
  isThread: boolean;
}

/** Channels set their limits for members, not for the people who look after them. */
export function moderates(rights: Rights): boolean {
  return rights.has("channels.manage") || rights.has("messages.manage");
}

const GIF_PLACE = /\b(?:tenor|giphy)\.com\/|\.gif\b/i;
const MAP = "https://www.openstreetmap.org/";

function hasGifLink(text: string): boolean {
  return addressesIn(text).some(({ address }) => GIF_PLACE.test(address));
}

/** The text of a GIF or a place is the address that older apps show instead, and no other. */
function hasLink({ text = "", link, gif, location }: MessagePayload): boolean {
  const isOwn = (address: string) =>
    (gif !== undefined && isAllowedGifUrl(gif) && gif.url.startsWith(address)) ||
    (location !== undefined && address.startsWith(MAP));
  return link !== undefined || addressesIn(text).some(({ address }) => !isOwn(address));
}

type Rule = (payload: MessagePayload, place: PostingPlace) => boolean;

const lacks =
  (capability: Capability, isUsed: Rule): Rule =>
  (payload, place) =>
    !place.rights.has(capability) && isUsed(payload, place);

const forMembers =
  (isBroken: Rule): Rule =>
  (payload, place) =>
    !moderates(place.rights) && isBroken(payload, place);

const hasFiles: Rule = ({ attachments = [] }) => attachments.length > 0;
const hasVoice: Rule = ({ attachments = [] }) => attachments.some(({ voice }) => voice);

/** The first that is broken gives its code. An edit has to keep them as well. */
const RULES: readonly (readonly [code: string, isBroken: Rule])[] = [
  [
    "read_only_channel",
    forMembers((_, { channel, roleIds }) => {
      return channel.readOnly && !roleIds.some((id) => channel.posterRoleIds.includes(id));
    }),
  ],
  [
    "text_only_channel",
    forMembers((payload, place) => {
      const { gif, sticker, customSticker } = payload;
      return place.channel.textOnly && Boolean(hasFiles(payload, place) || gif || sticker || customSticker);
    }),
  ],
  [
    "gifs_not_allowed",
    forMembers(({ gif, text = "" }, { channel }) => {
      return (channel.noGifs || channel.textOnly) && (gif !== undefined || hasGifLink(text));
    }),
  ],
  ["voice_messages_not_allowed", lacks("messages.voice", hasVoice)],
  ["files_not_allowed", lacks("messages.attach", hasFiles)],
  ["links_not_allowed", lacks("messages.embed", hasLink)],
  [
    "external_emoji_not_allowed",
    lacks("messages.external_emoji", ({ customEmoji = [], customSticker }, { orgId }) =>
      [...customEmoji, ...(customSticker ? [customSticker] : [])].some((used) => used.orgId !== orgId),
    ),
  ],
  ["polls_not_allowed", lacks("messages.polls", ({ poll }) => poll !== undefined)],
  ["headings_not_allowed", lacks("messages.big_text", ({ text = "" }) => hasHeadingLine(text))],
  [
    "threads_not_allowed",
    // A forum's posts are there to be answered.
    lacks("threads.create", ({ threadRoot }, { isThread, channel }) => {
      return threadRoot !== undefined && !isThread && channel.format !== "forum";
    }),
  ],
  ["thread_replies_not_allowed", lacks("threads.post", ({ threadRoot }) => threadRoot !== undefined)],
  [
    "role_mention_not_allowed",
    lacks("messages.mention_all", ({ roleMentions = [] }, { mentionableRoleIds }) =>
      roleMentions.some((id) => !mentionableRoleIds.includes(id)),
    ),
  ],
];

export function brokenRule(payload: MessagePayload, place: PostingPlace): string | null {
  return RULES.find(([, isBroken]) => isBroken(payload, place))?.[0] ?? null;
}

export function refusal(code: string): ApiFailure {
  return new ApiFailure(403, code, policyErrorText(code) ?? "You can't send that in this channel.");
}

/** When a member may post again; null when there is nothing to wait for. */
export function nextPostAt(
  { slowmodeSec }: Pick<ChannelSettings, "slowmodeSec">,
  rights: Rights,
  lastPostAt: number | null,
  now: number,
): number | null {
  if (slowmodeSec === 0 || lastPostAt === null || skipsSlowMode(rights)) return null;
  // After a clock was set back, a channel counts on from the time that it had. Nobody waits until that comes.
  const isRecent = lastPostAt <= now && lastPostAt + slowmodeSec * 1000 > now;
  return isRecent ? lastPostAt + slowmodeSec * 1000 : null;
}

export function skipsSlowMode(rights: Rights): boolean {
  return moderates(rights) || rights.has("messages.bypass_slowmode");
}
