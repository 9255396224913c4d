import * as v from "valibot";
import { expect, test } from "vitest";
import { ChannelOptions, Conversation } from "../../../contract/conversations/conversation-records";
import { ApiError } from "../api/api";
import {
  formatPostingWait,
  POSTING_DEFAULTS,
  postingCapabilities,
  postingErrorText,
  postingHold,
  postingStatus,
} from "./posting-rules";

const NOW = 1_000_000;
const HOUR = 3_600_000;

function channel(given: Partial<Conversation> = {}): Conversation {
  const least = { id: "c1", type: "CHANNEL", orgId: "o1", archived: false, createdAt: 1, updatedAt: 1 };
  const rights = { memberCount: 3, joined: true, canPost: true, canManage: false };
  return v.parse(Conversation, { ...least, ...rights, ...given });
}

function withOptions(options: v.InferInput<typeof ChannelOptions>, given: Partial<Conversation> = {}) {
  return channel({ ...given, options: v.parse(ChannelOptions, options) });
}

const rules = { channelId: "c1", required: true, count: 2, agreedAt: 5, mustAgree: false };
const request = { state: "pending", incoming: true, limit: 3 };
const member = { isOwner: false, effective: [], myRoleIds: ["r1"] };

test.each<[string, Partial<Conversation>, Partial<typeof rules>, object]>([
  ["a channel to post in", {}, { channelId: "c2" }, { post: true, react: true, rulesChannel: false }],
  ["rules to agree to first", {}, { mustAgree: true }, { post: false, react: false, mustAgree: true }],
  ["the rules themselves", { canPost: false }, {}, { post: false, react: true, rulesChannel: true }],
  ["any other closed channel", { canPost: false }, { channelId: "c2" }, { post: false, react: false }],
  ["archived rules", { canPost: false, archived: true }, {}, { react: false }],
  ["rules, for somebody timed out", { canPost: false, timedOutUntil: NOW + 1 }, {}, { react: false }],
  ["rules, after a time-out", { canPost: false, timedOutUntil: NOW }, {}, { react: true }],
  ["a message request", { type: "DM", orgId: null, request }, {}, { post: true, react: false }],
  ["a group", { type: "GROUP", orgId: null }, { mustAgree: true }, { post: true, mustAgree: false }],
])("posting and reacting: %s", (_, conversation, summary, status) => {
  const org = { rulesChannel: { ...rules, ...summary } };
  expect(postingStatus(channel(conversation), org, NOW)).toMatchObject(status);
});

test("outside communities everybody who may post has every way to", () => {
  const group = channel({ type: "GROUP", orgId: null, canAttach: false });
  const capabilities = { ...POSTING_DEFAULTS, attach: false, voice: false, moderate: true };
  expect(postingCapabilities(group, null, true)).toEqual(capabilities);
});

test("until the access is known, only what few members hold is missing", () => {
  expect(postingCapabilities(channel(), null, true)).toEqual({ ...POSTING_DEFAULTS, externalEmoji: false });
});

test("a permission opens what it names", () => {
  const none = postingCapabilities(channel(), member, true);
  expect(none).toMatchObject({
    attach: true,
    voice: false,
    polls: false,
    newReactions: false,
    headings: false,
  });
  const effective = ["messages.voice", "messages.polls", "messages.external_emoji", "threads.manage"];
  const some = postingCapabilities(channel(), { ...member, effective }, true);
  const opened = { voice: true, polls: true, externalEmoji: true, moderateThreads: true };
  expect(some).toEqual({ ...none, ...opened });
  const owner = postingCapabilities(channel(), { ...member, isOwner: true }, true);
  expect(owner).toEqual({
    ...POSTING_DEFAULTS,
    moderate: true,
    moderateThreads: true,
    mentionAnyRole: true,
  });
});

test.each([
  ["a voice message needs the right to share files", {}, ["messages.voice"], false],
  ["and one of its own", { canAttach: true }, [], false],
  ["whoever has both can speak", { canAttach: true }, ["messages.voice"], true],
])("%s", (_, given, effective, voice) => {
  const conversation = channel({ canAttach: false, ...given });
  expect(postingCapabilities(conversation, { ...member, effective }, true).voice).toBe(voice);
});

test("a channel's limits don't hold for its managers", () => {
  const limits = { textOnly: true, readOnly: true, posterRoleIds: ["r2"] };
  const limited = { attach: false, gifs: false, stickers: false, readOnlyHere: true };
  const free = { attach: true, gifs: true, stickers: true, readOnlyHere: false };
  const manager = { ...member, effective: ["messages.manage"] };
  expect(postingCapabilities(withOptions(limits), member, true)).toMatchObject(limited);
  expect(postingCapabilities(withOptions(limits), manager, true)).toMatchObject(free);
  expect(postingCapabilities(withOptions(limits, { canManage: true }), null, true)).toMatchObject(free);
  const poster = { ...member, myRoleIds: ["r2"] };
  expect(postingCapabilities(withOptions(limits), poster, true)).toMatchObject({
    ...limited,
    readOnlyHere: false,
  });
  expect(postingCapabilities(withOptions({ noGifs: true }), member, true)).toMatchObject({
    ...free,
    gifs: false,
  });
});

test.each([
  [{ mustFinishOnboarding: true, lockedUntil: NOW + 1 }, false, true, { kind: "onboarding" }],
  [{ lockedUntil: NOW + 1 }, false, true, { kind: "locked", until: NOW + 1 }],
  [{ lockedUntil: NOW + 1 }, true, false, null],
  [{ lockedUntil: NOW }, false, true, { kind: "readOnly" }],
  [null, false, true, null],
])("the community %j holds a post back, moderator: %s", (org, moderate, readOnlyHere, hold) => {
  expect(postingHold(org, { moderate, readOnlyHere }, NOW)).toEqual(hold);
});

test.each([
  ["polls_not_allowed", undefined, "You can't make polls here."],
  ["community_locked_posting", {}, "This community is locked. Only moderators can post right now."],
  [
    "community_locked_posting",
    { until: NOW + HOUR },
    "This community is locked for 1 hour. Only moderators can post right now.",
  ],
  [
    "verification_required",
    { reason: "email", allowedAt: NOW + HOUR },
    "This community asks for a verified email before you post. Verify yours in Settings › My Account.",
  ],
  [
    "verification_required",
    { reason: "age", allowedAt: NOW + 90_000 },
    "This community asks newcomers to wait a little. You can post in 2 minutes.",
  ],
  ["verification_required", { allowedAt: NOW }, "You can post now. Try again."],
  ["constructor", undefined, null],
])("the refusal %s %j reads %j", (code, details, text) => {
  expect(postingErrorText(new ApiError(403, code, "Refused", { details }), NOW)).toBe(text);
});

test("only the service refuses posts", () => {
  expect(postingErrorText(new TypeError("polls_not_allowed"), NOW)).toBeNull();
});

test.each([
  [-5, "1 second"],
  [1, "1 second"],
  [59_001, "1 minute"],
  [90_000, "2 minutes"],
  [47 * HOUR, "47 hours"],
  [48 * HOUR, "2 days"],
])("a wait of %i ms reads %s", (milliseconds, text) => {
  expect(formatPostingWait(milliseconds)).toBe(text);
});
