import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { RouteSection } from "../../application/navigation/routes";

/** What every panel is given: where it stands, and the way out. */
export interface PanelProps {
  conversation: Conversation;
  /** Where the user is while they look at the conversation. */
  section: RouteSection;
  onClose: () => void;
}
