/** What the user can open: their conversations, or the channels of the selected community. */
import type { RouteSection } from "../../application/routes";
import { ConversationList } from "./conversation-list";

interface SidebarProps {
  orgId: string | null;
  section: RouteSection;
}

export function Sidebar(_: SidebarProps) {
  return <ConversationList />;
}
