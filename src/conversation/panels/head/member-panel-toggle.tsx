/** Shows and hides who is in a conversation. */
import { UserRound, Users } from "lucide-react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { otherDmMember } from "../../../application/lists/conversation-names";
import { navigateTo, type Route } from "../../../application/navigation/routes";
import { updatePreferences } from "../../../application/preferences/prefs";
import { useEngine } from "../../../application/state/engine-context";
import { useText } from "../../../i18n/text";
import {
  MEMBER_PANEL_ID,
  memberPanelPreference,
  useMemberPanelShown,
  useWideLayout,
} from "../members/member-panel-place";

interface MemberPanelToggleProps {
  conversation: Conversation;
  route: Route;
}

/**
 * The keys are the names of the stored preferences, so a single value picks both the setting and
 * its labels. In each pair the first text is for showing, the second for hiding.
 */
const LABELS = {
  dmProfile: ["people_show_profile", "people_hide_profile"],
  memberList: ["people_show_members", "people_hide_members"],
} as const;

export function MemberPanelToggle({ conversation, route }: MemberPanelToggleProps) {
  const text = useText();
  const { userId } = useEngine().device;
  const isWide = useWideLayout();
  const isShown = useMemberPanelShown(conversation, route.panel);
  const { id: conversationId, type, voice } = conversation;
  // A direct conversation without another member is the user's own notes, which have nobody to
  // show.
  const isOwnNotes = type === "DM" && !otherDmMember(conversation, userId);
  // Stands below the hooks, which React needs to run in the same order at every render.
  if (voice || isOwnNotes) return null;

  const preference = memberPanelPreference(conversation);
  const [show, hide] = LABELS[preference];
  const open = (panel: Route["panel"]) => navigateTo({ section: route.section, conversationId, panel });
  // In a narrow layout the panel is a place in the route, so it is opened and closed by
  // navigating. In a wide one it is a lasting preference.
  const toggle = () => {
    if (!isWide) return open(isShown ? null : "members");
    updatePreferences({ [preference]: !isShown });
    // The route's panel also counts towards what is shown, so it is cleared to let the new
    // preference decide.
    if (route.panel) open(null);
  };
  const Icon = type === "DM" ? UserRound : Users;
  const label = text(isShown ? hide : show);
  return (
    <button
      type="button"
      className="icon-button conversation-head-wide"
      aria-label={label}
      title={label}
      aria-pressed={isShown}
      aria-controls={MEMBER_PANEL_ID}
      onClick={toggle}
    >
      <Icon size={18} aria-hidden />
    </button>
  );
}
