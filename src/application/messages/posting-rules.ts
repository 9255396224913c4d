/** What a user may post where, and how it is put when the service refuses a post. */
import type { Org } from "../../../contract/communities/community-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { policyErrorText } from "../../../contract/messages/posting-refusals";
import { isJsonObject } from "../../../contract/reading/record";
import { pluralize } from "../../i18n/pluralize";
import { ApiError } from "../api/api";

export function isCommunityChannel({ type, orgId }: Pick<Conversation, "type" | "orgId">): boolean {
  return type === "CHANNEL" && orgId !== null;
}

export interface PostingStatus {
  post: boolean;
  react: boolean;
  /** The community's rules come first. */
  mustAgree: boolean;
  /** This is the channel that shows them, where members react but don't post. */
  rulesChannel: boolean;
}

export function postingStatus(
  conversation: Conversation,
  org: Pick<Org, "rulesChannel"> | null | undefined,
  now: number,
): PostingStatus {
  const { id, type, canPost, archived, timedOutUntil, request } = conversation;
  const rules = type === "CHANNEL" ? org?.rulesChannel : null;
  const mustAgree = rules?.mustAgree ?? false;
  const rulesChannel = rules?.channelId === id;
  const isTimedOut = timedOutUntil !== null && timedOutUntil > now;
  const mayReact = canPost || (rulesChannel && !archived && !isTimedOut);
  const react = mayReact && !mustAgree && !request;
  return { post: canPost && !mustAgree, react, mustAgree, rulesChannel };
}

/** What a member holds in a community. */
export interface CommunityAccess {
  isOwner: boolean;
  /** The names of the permissions, like "messages.polls". */
  effective: readonly string[];
  myRoleIds: readonly string[];
}

export interface PostingCapabilities {
  attach: boolean;
  voice: boolean;
  gifs: boolean;
  stickers: boolean;
  polls: boolean;
  /** Reactions that nobody has given a message yet. */
  newReactions: boolean;
  headings: boolean;
  /** Also being the first to answer in one. */
  threads: boolean;
  moderate: boolean;
  /** Also by a right for threads alone. */
  moderateThreads: boolean;
  mentionAnyRole: boolean;
  externalEmoji: boolean;
  /** The channel is read-only, and not just for others. */
  readOnlyHere: boolean;
}

export const POSTING_DEFAULTS: PostingCapabilities = {
  attach: true,
  voice: true,
  gifs: true,
  stickers: true,
  polls: true,
  newReactions: true,
  headings: true,
  threads: true,
  moderate: false,
  moderateThreads: false,
  mentionAnyRole: false,
  externalEmoji: true,
  readOnlyHere: false,
};

/** While the access isn't known, what most members may do is allowed: the service has the last word. */
export function postingCapabilities(
  conversation: Conversation,
  access: CommunityAccess | null,
  hasRolePermissions: boolean,
): PostingCapabilities {
  const { canPost, canAttach = canPost, canManage, options } = conversation;
  if (!isCommunityChannel(conversation)) {
    return { ...POSTING_DEFAULTS, attach: canAttach, voice: canAttach, moderate: canPost };
  }
  const isGranted = (permission: string) =>
    access !== null && (access.isOwner || access.effective.includes(permission));
  const isPermitted = (permission: string) => access === null || isGranted(permission);

  const isManager = canManage || isGranted("messages.manage");
  const isTextOnly = !isManager && options?.textOnly === true;
  const hasNoGifs = isTextOnly || (!isManager && options?.noGifs === true);
  const isPoster = isManager || access?.myRoleIds.some((id) => options?.posterRoleIds.includes(id)) === true;
  const attach = canAttach && !isTextOnly;
  const moderate = hasRolePermissions ? isManager : canPost;
  return {
    attach,
    voice: attach && isPermitted("messages.voice"),
    gifs: !hasNoGifs,
    stickers: !isTextOnly,
    polls: isPermitted("messages.polls"),
    newReactions: isPermitted("messages.react"),
    headings: isPermitted("messages.big_text"),
    threads: isPermitted("threads.create") && isPermitted("threads.post"),
    moderate,
    moderateThreads: moderate || isGranted("threads.manage"),
    mentionAnyRole: isGranted("messages.mention_all"),
    externalEmoji: !hasRolePermissions || isGranted("messages.external_emoji"),
    readOnlyHere: options?.readOnly === true && !isPoster,
  };
}

export type PostingHold = { kind: "onboarding" } | { kind: "locked"; until: number } | { kind: "readOnly" };

/** Why the user can't post in a community's channel for now. */
export function postingHold(
  org: Pick<Org, "mustFinishOnboarding" | "lockedUntil"> | null | undefined,
  { moderate, readOnlyHere }: Pick<PostingCapabilities, "moderate" | "readOnlyHere">,
  now: number,
): PostingHold | null {
  if (!org) return null;
  if (org.mustFinishOnboarding) return { kind: "onboarding" };
  const until = org.lockedUntil ?? 0;
  if (until > now && !moderate) return { kind: "locked", until };
  return readOnlyHere ? { kind: "readOnly" } : null;
}

/** What to tell the user when the service refused a post by its rules; null for every other failure. */
export function postingErrorText(error: unknown, now: number): string | null {
  if (!(error instanceof ApiError)) return null;
  const { code, details } = error;
  if (code === "verification_required") return verificationGateText(details, now);
  const until = isJsonObject(details) ? details.until : undefined;
  if (code === "community_locked_posting" && typeof until === "number") {
    const wait = formatPostingWait(until - now);
    return `This community is locked for ${wait}. Only moderators can post right now.`;
  }
  return policyErrorText(code);
}

/** Some communities ask newcomers for a verified address, or to wait. */
function verificationGateText(details: unknown, now: number): string {
  const { reason, allowedAt } = isJsonObject(details) ? details : {};
  if (reason === "email" || typeof allowedAt !== "number") {
    return "This community asks for a verified email before you post. Verify yours in Settings › My Account.";
  }
  if (allowedAt <= now) return "You can post now. Try again.";
  const wait = formatPostingWait(allowedAt - now);
  return `This community asks newcomers to wait a little. You can post in ${wait}.`;
}

/** Rounded up, so that nobody tries too early. */
export function formatPostingWait(milliseconds: number): string {
  const seconds = Math.max(1, Math.ceil(milliseconds / 1000));
  if (seconds < 60) return pluralize(seconds, "second");
  const minutes = Math.ceil(seconds / 60);
  if (minutes < 60) return pluralize(minutes, "minute");
  const hours = Math.ceil(minutes / 60);
  return hours < 48 ? pluralize(hours, "hour") : pluralize(Math.ceil(hours / 24), "day");
}
