/** What a channel can refuse in a post, and the sentence for whoever wrote it. */
export function hasHeadingLine(text: string): boolean {
  // With the `m` flag, `^` matches after each line break too, so a heading further down counts.
  // The space is required: "#channel" is no heading, and in "#### Text" a fourth # stands where
  // the space should be.
  return /^#{1,3} /m.test(text);
}

/**
 * The keys are the codes that `policyErrorText` is asked for, matched exactly. The values are
 * shown to people as they stand, so they are whole sentences.
 */
const POLICY_ERROR_TEXTS: ReadonlyMap<string, string> = new Map([
  [
    "reactions_not_allowed",
    "You can't add new reactions here. You can still join the ones already on a message.",
  ],
  ["links_not_allowed", "Links aren't allowed for you in this channel."],
  ["text_only_channel", "This channel is text only: no files, GIFs or stickers."],
  ["gifs_not_allowed", "GIFs aren't allowed in this channel. Pictures are fine."],
  ["read_only_channel", "This channel is read-only. Only some roles can post here."],
  ["voice_messages_not_allowed", "You can't send voice messages here."],
  ["external_emoji_not_allowed", "Emoji from other communities aren't allowed for you here."],
  ["polls_not_allowed", "You can't make polls here."],
  [
    "headings_not_allowed",
    "Headings (#) aren't allowed for you here. Remove the # at the start of the line.",
  ],
  ["threads_not_allowed", "You can't start threads here."],
  ["thread_replies_not_allowed", "You can't reply in threads here."],
  ["role_mention_not_allowed", "You can't mention that role."],
  ["manage_messages_required", "Only moderators can do that here."],
  ["community_locked_posting", "This community is locked. Only moderators can post right now."],
  ["onboarding_not_finished", "Finish this community's onboarding before you post or react."],
  ["nickname_not_allowed", "You can't change your nickname in this community."],
  ["voice_banned", "You've been banned from this community's voice channels."],
]);

/**
 * A code without a sentence gives null, not the bare code, so the caller has to choose what to say
 * then.
 */
export function policyErrorText(code: string): string | null {
  return POLICY_ERROR_TEXTS.get(code) ?? null;
}
