/*
 * Checks which flaws a conversation survives when it is read, and which make it fail as a whole.
 * Each test spreads its own members over one small valid channel, so a different outcome comes
 * from just those members.
 */
import * as v from "valibot";
import { describe, expect, it } from "vitest";
import { Conversation } from "./conversation-records";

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
const readConversation = (members: object) => v.parse(Conversation, { ...conversation, ...members });
describe("a conversation", () => {
  it("fails with a type that this client doesn't know, but not with an unknown format", () => {
    expect(v.is(Conversation, { ...conversation, type: "SPACE" })).toBe(false);
    // A missing format becomes the default, while one that is present but unfamiliar becomes
    // "unknown".
    expect(readConversation({}).format).toBe("text");
    expect(readConversation({ format: "thread" }).format).toBe("unknown");
  });

  it("loses options that are invalid", () => {
    expect(readConversation({ options: {} }).options).toMatchObject({ stage: false, posterRoleIds: [] });
    expect(readConversation({ options: null }).options).toBeNull();
    // One above the limit of 50. The member is dropped altogether, which stays distinct from the
    // null that the service may send.
    const posterRoleIds = Array(51).fill("r");
    expect(readConversation({ options: { posterRoleIds } })).not.toHaveProperty("options");
  });

  it("fails with more people in its call than are shown", () => {
    const activeCall = { id: "k", video: false, state: "ACTIVE", startedAt: 1 };
    expect(readConversation({ activeCall }).activeCall?.participantIds).toEqual([]);
    // One above the limit of 12; `activeCall` isn't read leniently, so the conversation fails with
    // it.
    const participantIds = Array(13).fill("u");
    expect(v.is(Conversation, { ...conversation, activeCall: { ...activeCall, participantIds } })).toBe(
      false,
    );
  });

  it("lets three messages through before a request is accepted", () => {
    expect(readConversation({ request: { state: "pending", incoming: false } }).request?.limit).toBe(3);
  });
});
