/** Keeps the messages that people have given enough stars in a channel of their own. */
import { withBotDefaults } from "../../../contract/bots/official/bot-settings";
import { ORIGIN } from "../../../contract/deployment";
import { EMBED_LIMITS } from "../../../contract/messages/embed-limits";
import type { MessagePayload } from "../../../contract/messages/message-payload";
import { cutText } from "../../../contract/text/cutting";
import { bareEmoji } from "../../../contract/text/emoji";
import { changeAs } from "../../conversations/messages/program-posts";
import { reactionKind } from "../../conversations/messages/reactions";
import type { MessageRecord } from "../../conversations/records";
import { conversationTables } from "../../conversations/tables";
import { isOpenToAll } from "../../rights/open-channels";
import { channelsIn } from "../../rights/org-members";
import type { ActivityRecord, ConversationRecord } from "../../rights/records";
import type { Service } from "../../service";
import { isBot } from "../bot-users";
import { change, say } from "../speaking";
import { attempt, type BotAtWork, type BotWork } from "./at-work";
import { checkChannel } from "./channels";
import { nameIn } from "./commands";

const USUAL_STARS = ["⭐", "🌟"];
const GOLD = 0xe0b040;
/** What can change who sees a channel. It may also be archived in the same step. */
const CLOSING = [
  "channel.access",
  "channel.archive",
  "channel.restore",
  "channel.order",
  "category.access",
  "category.delete",
  "role.update",
];

interface StarredRecord {
  /** Of the message that people like. */
  id: string;
  orgId: string;
  channelId: string;
  postId: string;
  stars: number;
}

export function starredTable({ store }: Pick<Service, "store">) {
  const starred = store.largeTable<StarredRecord>("starred_messages");
  return { starred, starredIn: starred.index("orgId"), starredInChannel: starred.index("channelId") };
}

export const starboard: BotWork = {
  hear(bot, { payload }, conversation) {
    const { channelId, excludeChannelIds } = settingsOf(bot);
    if (channelId === null || payload.target === undefined) return;
    if (payload.type !== "reaction" || !isStar(bot, payload.emoji)) return;
    const known = starredTable(bot.service).starred.get(payload.target);
    const isLeftOut = conversation.id === channelId || excludeChannelIds.includes(conversation.id);
    // What lies behind closed doors stays there.
    if (isLeftOut || !isOpenToAll(bot.service, conversation)) return;
    const message = conversationTables(bot.service).messages.get(payload.target);
    if (message && !message.deleted) show(bot, channelId, conversation, message, known);
  },

  check(bot) {
    const { channelId, threshold } = settingsOf(bot);
    const quiet = { ok: false, detail: "Starboard stays quiet until you pick one." };
    const detail = `${threshold} ${starsOf(bot).join(" or ")}`;
    return [
      checkChannel(bot, "Starboard channel", channelId, quiet),
      { label: "Stars needed", ok: true, detail },
    ];
  },
};

const settingsOf = ({ settings }: BotAtWork) => withBotDefaults("starboard", settings);

function starsOf(bot: BotAtWork): readonly string[] {
  const { emoji } = settingsOf(bot);
  return emoji ? [emoji] : USUAL_STARS;
}

function isStar(bot: BotAtWork, emoji = ""): boolean {
  return starsOf(bot).some((star) => bareEmoji(star) === bareEmoji(emoji));
}

/** One person counts once, whichever star they take. */
function countStars(bot: BotAtWork, { id: target, senderUserId }: MessageRecord): number {
  const { changesOf } = conversationTables(bot.service);
  const { selfStar } = settingsOf(bot);
  const people = starsOf(bot)
    .flatMap((star) => changesOf.list({ target, kind: reactionKind(star) }))
    .map(({ event }) => event.senderUserId);
  const counting = people.filter((id) => !isBot(bot.service, id) && (selfStar || id !== senderUserId));
  return new Set(counting).size;
}

function show(
  bot: BotAtWork,
  channelId: string,
  conversation: ConversationRecord,
  message: MessageRecord,
  known: StarredRecord | undefined,
): void {
  const { service, orgId, userId } = bot;
  const { starred } = starredTable(service);
  const stars = countStars(bot, message);
  if (stars === known?.stars || (!known && stars < settingsOf(bot).threshold)) return;
  const said = describe(bot, conversation, message, stars);
  const along = (post: MessageRecord) => {
    starred.put({ id: message.id, orgId, channelId: conversation.id, postId: post.id, stars });
  };
  attempt(bot, "Starred message", () => {
    const post = known && conversationTables(service).messages.get(known.postId);
    // Somebody may have deleted the post, and then nobody wants to see it again.
    if (known && (!post || post.deleted)) return;
    if (post) change(service, userId, post, { type: "edit", ...said }, { along });
    else say(service, userId, channelId, said, { along, saidFor: message.saidFor ?? message.senderUserId });
  });
}

/** Edited words follow, also when the bot has been turned off meanwhile. */
export function followStarred(service: Service, message: MessageRecord): void {
  const known = starredTable(service).starred.get(message.id);
  if (!known) return;
  const channel = conversationTables(service).conversations.get(known.channelId);
  if (!channel || !isOpenToAll(service, channel)) takeDown(service, known);
  else {
    const embeds = [boxOf(service, known.orgId, message)];
    changePost(service, known, ({ text, buttons }) => ({ type: "edit", text, embeds, buttons }));
  }
}

/** Deleted words don't stay in public, also when the bot has been turned off meanwhile. */
export function forgetStarred(service: Service, { id }: Pick<MessageRecord, "id">): void {
  const known = starredTable(service).starred.get(id);
  if (known) takeDown(service, known);
}

const TAKEN_DOWN_AT_ONCE = 20;

/**
 * A channel may have been closed after its messages had come to the starboard, also when the bot has been turned off
 * meanwhile. Gives whether there may be more.
 */
export function forgetSomeClosedStars(service: Service, { orgId, action }: ActivityRecord): boolean {
  if (!CLOSING.includes(action)) return false;
  const closed = channelsIn(service, orgId).filter((channel) => !isOpenToAll(service, channel));
  return closed.some(({ id }) => forgetSomeStarredIn(service, id));
}

/** For a channel that ends. Gives whether there may be more. */
export function forgetSomeStarredIn(service: Service, channelId: string): boolean {
  const some = starredTable(service).starredInChannel.list({ channelId }, { limit: TAKEN_DOWN_AT_ONCE });
  for (const known of some) takeDown(service, known);
  return some.length === TAKEN_DOWN_AT_ONCE;
}

function takeDown(service: Service, known: StarredRecord): void {
  service.store.together(() => {
    starredTable(service).starred.remove(known.id);
    changePost(service, known, () => ({ type: "delete" }));
  });
}

/** Whatever the bot may do by now. */
function changePost(
  service: Service,
  { postId }: StarredRecord,
  changeOf: (shown: MessagePayload) => MessagePayload,
): void {
  const { messages, conversations } = conversationTables(service);
  const post = messages.get(postId);
  const place = post && conversations.get(post.conversationId);
  if (!place || post.deleted) return;
  const payload = { ...changeOf(post.payload), target: postId };
  changeAs(service, place, post.senderUserId, post, { payload });
}

function describe(bot: BotAtWork, { name }: ConversationRecord, message: MessageRecord, stars: number) {
  const url = `${ORIGIN}/m/${message.conversationId}/${message.id}`;
  return {
    text: `${starsOf(bot)[0]} ${stars} · #${name}`,
    embeds: [boxOf(bot.service, bot.orgId, message)],
    buttons: [{ kind: "link", label: "Go to the message", url }],
  };
}

function boxOf(service: Service, orgId: string, { senderUserId, payload }: MessageRecord) {
  const author = nameIn(service, orgId, senderUserId) ?? "Somebody who left";
  const files = (payload.attachments ?? []).map((file) => `📎 ${file.name}`);
  const words = [payload.text, ...files].filter(Boolean).join("\n");
  const description = cutText(words, EMBED_LIMITS.description);
  return { author: { name: author }, description, color: GOLD };
}
