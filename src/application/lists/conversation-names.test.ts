import { expect, test } from "vitest";
import { conversationDisplayName } from "./conversation-names";

const members = [
  { id: "me", displayName: "Me" },
  { id: "ada", displayName: "Ada then" },
];

test.each([
  [{ type: "CHANNEL", name: "" }, "channel"],
  [{ type: "CHANNEL", name: "general" }, "general"],
  [{ type: "GROUP", name: null }, "Group"],
  [{ type: "DM", members }, "Ada now"],
  [{ type: "DM", members: [members[0]] }, "Direct message"],
])("%j is called %s", (conversation, name) => {
  const users = { ada: { id: "ada", displayName: "Ada now" } };
  expect(conversationDisplayName(conversation as never, "me", users as never)).toBe(name);
});

test("without news of a person, the member list knows the name", () => {
  expect(conversationDisplayName({ type: "DM", members } as never, "me", {})).toBe("Ada then");
});
