/** People decide who may put them into groups. What the user is told when somebody doesn't want it. */
import { isJsonObject } from "../../../contract/reading/record";
import { ApiError } from "../../application/api/api";

const MOST_NAMES = 2;

/** Null for every other failure. */
export function groupAddRefusal(
  error: unknown,
  nameOf: (userId: string) => string | undefined,
): string | null {
  if (!(error instanceof ApiError) || error.code !== "group_add_not_allowed") return null;
  const ids = isJsonObject(error.details) ? error.details.userIds : null;
  const userIds = Array.isArray(ids) ? ids.filter((id) => typeof id === "string") : [];
  return refusalText(userIds.map((id) => nameOf(id) ?? "Someone"));
}

function refusalText(names: readonly string[]): string {
  const [first, second] = names;
  if (first === undefined) return "Someone here doesn't let you add them to group chats.";
  if (second === undefined) return `${first} doesn't let you add them to group chats.`;
  const more = names.length - MOST_NAMES;
  const people = more > 0 ? `${first}, ${second} and ${more} more` : `${first} and ${second}`;
  return `${people} don't let you add them to group chats.`;
}
