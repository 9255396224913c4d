import { expect, test } from "vitest";
import { ApiError } from "../../application/api/api";
import { groupAddRefusal } from "./refusals";

const NAMES: Record<string, string> = { a: "Ada", b: "Ben", c: "Cleo" };

test.each([
  [["a"], "Ada doesn't let you add them to group chats."],
  [["a", 7, "x"], "Ada and Someone don't let you add them to group chats."],
  [["a", "b", "c"], "Ada, Ben and 1 more don't let you add them to group chats."],
  [undefined, "Someone here doesn't let you add them to group chats."],
])("%j", (userIds, text) => {
  const error = new ApiError(403, "group_add_not_allowed", "No", { details: { userIds } });
  expect(groupAddRefusal(error, (id) => NAMES[id])).toBe(text);
});

test("another refusal is none of these", () => {
  expect(groupAddRefusal(new ApiError(403, "group_full", "Full"), () => "Ada")).toBeNull();
});
