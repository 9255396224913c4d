/** Who is in a conversation; of a conversation between two, the other one. */
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { updatePreferences } from "../../../application/preferences/prefs";
import type { PanelProps } from "../panel-place";
import { DmProfilePanel } from "./dm-profile-panel";
import { MemberListPanel } from "./member-list-panel";
import { memberPanelPreference, useMemberPanelShown, useWideLayout } from "./member-panel-place";

function MemberPanel(props: PanelProps) {
  return props.conversation.type === "DM" ? <DmProfilePanel {...props} /> : <MemberListPanel {...props} />;
}

/** As the address asks for it. In a voice channel its room shows who is there. */
export function MembersPanel({ onClose, ...place }: PanelProps) {
  const { conversation } = place;
  const isWide = useWideLayout();
  if (conversation.voice) return null;
  const close = () => {
    // Where there is room, they would only change into those that stay.
    if (isWide) hideMembers(conversation);
    onClose();
  };
  return <MemberPanel {...place} onClose={close} />;
}

/** Stays beside every conversation until the user closes it. */
export function DockedMemberPanel(place: Omit<PanelProps, "onClose">) {
  const { conversation } = place;
  if (!useMemberPanelShown(conversation, null)) return null;
  return <MemberPanel {...place} onClose={() => hideMembers(conversation)} />;
}

function hideMembers(conversation: Conversation): void {
  updatePreferences({ [memberPanelPreference(conversation)]: false });
}
