/** Everything that a community can let its members do, in words for the people who decide it. */

interface Entry {
  /**
   * Groups the entry for display: general, membership, text, voice or advanced. The type is a
   * plain string, so the compiler doesn't catch a misspelt category. It needn't agree with the
   * first part of the key: "roles.manage" is general while "roles.assign" is under membership, and
   * "threads.post" is under text. What a channel may decide is picked by key, so moving an entry
   * to another category changes nothing there.
   */
  category: string;
  /**
   * Wording only. The shown checks go by the key, so a label can be rephrased without touching
   * what anybody may do.
   */
  label: string;
  /**
   * Says where the power ends as well as what it gives, as "messages.react" covers only an emoji
   * that nobody has given yet. It reaches the editors of roles through CAPABILITY_LIST, so it has
   * to keep step with the checks that use the key.
   */
  description: string;
  /** An administrator's power: only who may delegate gives it to a role. */
  admin?: true;
  /** No role can have it. */
  ownerOnly?: true;
  /**
   * Like the other flags it is either true or left out, never false, so a missing flag reads as
   * undefined. In the catalogue each entry with this flag is restrictable too, but not the other
   * way round: "messages.polls" is restrictable without being open to guests. No entry marked
   * admin or ownerOnly carries either of the two.
   */
  guestAllowed?: true;
  /** A role may take it away. */
  restrictable?: true;
}

/**
 * The keys are what rules and checks refer to: an Overwrite lists them under allow and deny, and
 * they are compared as exact strings. A renamed key would therefore no longer match rules that
 * were stored under the old one. The part before the first dot counts as well, because
 * CHANNEL_CAPABILITIES takes every key that begins with channels, messages, threads or voice: a
 * new "threads.x" would join it at once, a "members.x" wouldn't. The order of the entries is also
 * the order of all lists made from them.
 */
const CATALOG = {
  "channels.view": {
    category: "general",
    label: "See channels",
    description: "Find channels, open them and read along.",
    guestAllowed: true,
    restrictable: true,
  },
  "channels.manage": {
    category: "general",
    label: "Manage channels",
    description: "Change, archive and delete channels and categories, and put them in order.",
    admin: true,
  },
  "channels.create": {
    category: "general",
    label: "Create channels",
    description: "Make new channels and categories.",
  },
  "channels.visibility": {
    category: "general",
    label: "Manage channel access",
    description: "Decide who sees a channel and what they may do there.",
    admin: true,
  },
  "roles.view": {
    category: "general",
    label: "See roles",
    description: "Look up the roles and what each of them may do.",
  },
  "roles.manage": {
    category: "general",
    label: "Manage roles",
    description: "Create, change, order and archive roles.",
    admin: true,
  },
  "expressions.manage": {
    category: "general",
    label: "Manage emoji and stickers",
    description: "Add, rename and remove the community's emoji and stickers.",
  },
  "workspace.edit": {
    category: "general",
    label: "Manage the community",
    description: "Change its name, look, rules and settings.",
    admin: true,
  },
  "webhooks.manage": {
    category: "general",
    label: "Manage webhooks",
    description: "Let other apps post into channels.",
    admin: true,
  },
  "audit.view": {
    category: "general",
    label: "See the audit log",
    description: "Read who changed what in the community.",
  },
  "members.view": {
    category: "general",
    label: "See the member list",
    description: "Look people up in the community's directory.",
    restrictable: true,
  },
  "members.invite": {
    category: "general",
    label: "Invite people",
    description: "Make invitations to the community.",
    restrictable: true,
  },
  "members.invites.manage": {
    category: "general",
    label: "Manage invitations",
    description: "See and revoke everybody's invitations.",
  },
  "members.nickname": {
    category: "general",
    label: "Change own nickname",
    description: "Go by another name in this community.",
    guestAllowed: true,
    restrictable: true,
  },
  "members.nicknames": {
    category: "general",
    label: "Manage nicknames",
    description: "Change the nicknames of others.",
  },
  "members.titles": {
    category: "general",
    label: "Manage titles",
    description: "Change the titles of others.",
  },
  "members.remove": {
    category: "membership",
    label: "Remove members",
    description: "Take people out of the community. With an invitation they can come back.",
  },
  "members.ban": {
    category: "membership",
    label: "Ban members",
    description: "Take people out of the community for good.",
    admin: true,
  },
  "members.timeout": {
    category: "membership",
    label: "Time out members",
    description: "Keep people from posting and talking for a while.",
  },
  "members.approve": {
    category: "membership",
    label: "Handle applications",
    description: "Let in people who apply, or decline them.",
  },
  "members.roles": {
    category: "membership",
    label: "Change base roles",
    description: "Make members guests, and guests members.",
    admin: true,
  },
  "roles.assign": {
    category: "membership",
    label: "Assign roles",
    description: "Give and take roles that carry no more than one's own powers.",
  },
  "reports.view": {
    category: "membership",
    label: "Handle reports",
    description: "Read what members report, and settle it.",
  },
  "messages.post": {
    category: "text",
    label: "Send messages",
    description: "Write in text channels and forums.",
    guestAllowed: true,
    restrictable: true,
  },
  "messages.embed": {
    category: "text",
    label: "Post links",
    description: "Send messages with links in them.",
    guestAllowed: true,
    restrictable: true,
  },
  "messages.attach": {
    category: "text",
    label: "Share files",
    description: "Send pictures, videos and other files.",
    guestAllowed: true,
    restrictable: true,
  },
  "messages.voice": {
    category: "text",
    label: "Send voice messages",
    description: "Record a message instead of writing it.",
    guestAllowed: true,
    restrictable: true,
  },
  "messages.react": {
    category: "text",
    label: "Add reactions",
    description: "React with an emoji that nobody has given yet. Everybody can join one that is there.",
    guestAllowed: true,
    restrictable: true,
  },
  "messages.external_emoji": {
    category: "text",
    label: "Use emoji from elsewhere",
    description: "Send emoji and stickers of other communities.",
    restrictable: true,
  },
  "messages.polls": {
    category: "text",
    label: "Make polls",
    description: "Ask everybody in a channel to vote.",
    restrictable: true,
  },
  "messages.big_text": {
    category: "text",
    label: "Use headings",
    description: "Write lines in large letters.",
    restrictable: true,
  },
  "messages.mention_all": {
    category: "text",
    label: "Mention everyone",
    description: "Call everybody in a channel, or any role.",
    restrictable: true,
  },
  "messages.manage": {
    category: "text",
    label: "Manage messages",
    description: "Delete the messages of others and pin messages. The limits of a channel don't apply.",
  },
  "messages.bypass_slowmode": {
    category: "text",
    label: "Skip slow mode",
    description: "Post without waiting between messages.",
  },
  "messages.announce": {
    category: "text",
    label: "Post announcements",
    description: "Write in announcement channels.",
  },
  "threads.create": {
    category: "text",
    label: "Start threads",
    description: "Be the first to reply in a message's thread.",
    guestAllowed: true,
    restrictable: true,
  },
  "threads.post": {
    category: "text",
    label: "Reply in threads",
    description: "Write in threads that are there already.",
    guestAllowed: true,
    restrictable: true,
  },
  "threads.manage": {
    category: "text",
    label: "Manage threads",
    description: "Delete the replies of others in threads.",
  },
  "messages.history": {
    category: "text",
    label: "Read earlier messages",
    description: "Read what was written before one joined the channel.",
    guestAllowed: true,
    restrictable: true,
  },
  "voice.connect": {
    category: "voice",
    label: "Join voice channels",
    description: "Enter voice channels and listen.",
    guestAllowed: true,
    restrictable: true,
  },
  "voice.speak": {
    category: "voice",
    label: "Speak",
    description: "Talk in voice channels.",
    guestAllowed: true,
    restrictable: true,
  },
  "voice.mute_members": {
    category: "voice",
    label: "Mute members",
    description: "Silence people in voice channels, and decide who speaks on a stage.",
  },
  "voice.move_members": {
    category: "voice",
    label: "Disconnect members",
    description: "Take people out of voice channels.",
  },
  "roles.delegate": {
    category: "advanced",
    label: "Hand on administrator powers",
    description: "Give roles the powers that are marked as an administrator's.",
    admin: true,
  },
  "workspace.usage.view": {
    category: "advanced",
    label: "See usage",
    description: "Read how much the community stores and uses.",
  },
  "workspace.transfer": {
    category: "advanced",
    label: "Transfer ownership",
    description: "Hand the community to another member.",
    ownerOnly: true,
  },
  "workspace.delete": {
    category: "advanced",
    label: "Delete the community",
    description: "End the community for everybody.",
    ownerOnly: true,
  },
} satisfies Record<string, Entry>;

/**
 * The exact union of the keys above. It stays exact because the catalogue is checked with
 * "satisfies": annotated as Record<string, Entry> instead, it would make this type accept any
 * string, and a misspelt key would compile. It is gone at run time, so text that comes from
 * outside has to be looked up in CAPABILITIES before it is treated as one.
 */
export type Capability = keyof typeof CATALOG;

/**
 * Object.keys is typed as string[], hence the cast; it holds because the catalogue's own keys are
 * exactly the union. They come in the order in which they are written, from "channels.view" to
 * "workspace.delete", and the map and filter below keep that order. The array is made once, when
 * the module loads, and shared by whoever imports it, so sorting it needs a copy first.
 */
export const CAPABILITIES = Object.keys(CATALOG) as Capability[];

/**
 * Widens the entry to Entry, so that a flag can be read for any key: for "roles.view", admin is
 * simply undefined, whereas the catalogue's own narrower type has no such property there.
 * CAPABILITY_LIST calls this while the module loads, so the catalogue has to stand above that
 * list.
 */
export function capabilityEntry(key: Capability): Entry {
  // Hands out the catalogue's own object, not a copy, so callers must only read it;
  // CAPABILITY_LIST spreads it into new objects. A string merely cast to Capability would give
  // undefined here, in spite of the return type.
  return CATALOG[key];
}

/** The catalogue as the editors of roles show it. */
export const CAPABILITY_LIST = CAPABILITIES.map((key) => ({ key, ...capabilityEntry(key) }));

/** What a category or a channel may decide for itself. */
export const CHANNEL_CAPABILITIES = CAPABILITIES.filter((key) =>
  /^(?:channels|messages|threads|voice)\./.test(key),
);
