import type { Conversation } from "../application/records/conversations";
import type { RouteSection } from "../application/routes";

export function ForumView(_: { conversation: Conversation; section: RouteSection }) {
  return null;
}
