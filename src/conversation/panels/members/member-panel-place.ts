/** Whether the members, or the other person's profile, stand beside a conversation. */
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import type { Route } from "../../../application/navigation/routes";
import { type AppPreferences, usePreferences } from "../../../application/preferences/prefs";
import { useMediaQuery } from "../../../application/ui/media-query";

/** From here on there is room for them beside the sidebar and the conversation. */
const WIDE_LAYOUT_QUERY = "(min-width: 1241px)";

/** By it, the button in the conversation's head says what it shows and hides. */
export const MEMBER_PANEL_ID = "member-panel";

export function useWideLayout(): boolean {
  return useMediaQuery(WIDE_LAYOUT_QUERY);
}

/** The user keeps the two open or closed on their own. */
export function memberPanelPreference({ type }: Pick<Conversation, "type">): "dmProfile" | "memberList" {
  return type === "DM" ? "dmProfile" : "memberList";
}

export function showsMemberPanel(
  conversation: Pick<Conversation, "type" | "voice">,
  panel: Route["panel"],
  isWide: boolean,
  preferences: Pick<AppPreferences, "dmProfile" | "memberList">,
): boolean {
  if (conversation.voice) return false;
  if (panel !== null) return panel === "members";
  return isWide && preferences[memberPanelPreference(conversation)];
}

export function useMemberPanelShown(conversation: Conversation, panel: Route["panel"]): boolean {
  return showsMemberPanel(conversation, panel, useWideLayout(), usePreferences());
}
