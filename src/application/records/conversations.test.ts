/*
 * Pins down how leniently records from the service are read. A bad value can cost the whole
 * record, turn into a fallback such as "unknown" or null, or make just its own key disappear, and
 * the tests tell these outcomes apart. Each case lays a few members over a minimal valid record
 * and parses the result.
 */
import * as v from "valibot";
import { describe, expect, it } from "vitest";
import { Conversation, Org, OrgSafety } from "./conversations";

const conversation = {
  id: "c",
  type: "CHANNEL",
  archived: false,
  createdAt: 1,
  updatedAt: 2,
  memberCount: 3,
  joined: true,
  canPost: true,
  canManage: false,
};
const org = { id: "o", name: "Lyrax", memberCount: 3, createdAt: 1 };

/**
 * The members come last, so they replace those of the base record. A refused record throws here,
 * which is why refusals are checked with `v.is` instead.
 */
const readConversation = (members: object) => v.parse(Conversation, { ...conversation, ...members });
const readOrg = (members: object) => v.parse(Org, { ...org, ...members });

describe("a conversation", () => {
  it("fails with a type that this client doesn't know, but not with an unknown format", () => {
    expect(v.is(Conversation, { ...conversation, type: "SPACE" })).toBe(false);
    expect(readConversation({}).format).toBe("text");
    expect(readConversation({ format: "thread" }).format).toBe("unknown");
  });

  // Three outcomes: an empty object is filled with defaults, null stays null, and 51 poster roles
  // are too many, which removes the key but keeps the conversation.
  it("loses options that are invalid", () => {
    expect(readConversation({ options: {} }).options).toMatchObject({ stage: false, posterRoleIds: [] });
    expect(readConversation({ options: null }).options).toBeNull();
    const posterRoleIds = Array(51).fill("r");
    expect(readConversation({ options: { posterRoleIds } })).not.toHaveProperty("options");
  });

  // Unlike invalid options, a call with 13 participants makes the whole conversation fail. Without
  // a list of participants it reads as an empty one.
  it("fails with more people in its call than are shown", () => {
    const activeCall = { id: "k", video: false, state: "ACTIVE", startedAt: 1 };
    expect(readConversation({ activeCall }).activeCall?.participantIds).toEqual([]);
    const participantIds = Array(13).fill("u");
    expect(v.is(Conversation, { ...conversation, activeCall: { ...activeCall, participantIds } })).toBe(
      false,
    );
  });

  it("lets three messages through before a request is accepted", () => {
    expect(readConversation({ request: { state: "pending", incoming: false } }).request?.limit).toBe(3);
  });
});

describe("a community", () => {
  it("is a private team that one is invited to, unless it says otherwise", () => {
    expect(readOrg({})).toMatchObject({ kind: "team", visibility: "private", joinPolicy: "invite" });
    expect(readOrg({ kind: "club" }).kind).toBe("unknown");
  });

  it.each([
    ["ABCD", "ABCD"],
    ["ABCDE", null],
    ["abc", null],
  ])("reads the tag %s as %s", (tag, expected) => {
    expect(readOrg({ tag }).tag).toBe(expected);
  });

  // One task without its members turns the whole guide into null, whereas members that are merely
  // absent are filled in. A negative count in the rules channel refuses the community itself.
  it("survives an invalid guide, but not an invalid rules channel", () => {
    expect(readOrg({ guide: { tasks: [{}] } }).guide).toBeNull();
    expect(readOrg({ guide: { colour: "red" } }).guide).toStrictEqual({
      colour: "red",
      welcome: null,
      tasks: [],
      resources: [],
    });
    expect(v.is(Org, { ...org, rulesChannel: { count: -1 } })).toBe(false);
  });

  // Null isn't treated alike everywhere: for `links` it removes the key, for `inviteSlug` it is
  // kept as a value.
  it("leaves out what it can't use", () => {
    const read = readOrg({ onboardingRequired: null, links: null, lockedUntil: "soon", inviteSlug: null });
    expect(read).not.toHaveProperty("onboardingRequired");
    expect(read).not.toHaveProperty("links");
    expect(read).not.toHaveProperty("lockedUntil");
    expect(read.inviteSlug).toBeNull();
  });

  it("is protected against raids by default", () => {
    expect(v.parse(OrgSafety, {})).toMatchObject({ raidProtection: true, verificationLevel: "none" });
  });
});
