/** Who is in a conversation; of a conversation between two, the other one. */
import { updatePreferences } from "../../../application/prefs";
import type { PanelProps } from "../panel-place";
import { DmProfilePanel } from "./dm-profile-panel";
import { MemberListPanel } from "./member-list-panel";
import { memberPanelPreference, useMemberPanelShown } from "./member-panel-place";

function MemberPanel(props: PanelProps) {
  return props.conversation.type === "DM" ? <DmProfilePanel {...props} /> : <MemberListPanel {...props} />;
}

/** As the address asks for it. In a voice channel its room shows who is there. */
export function MembersPanel(props: PanelProps) {
  return props.conversation.voice ? null : <MemberPanel {...props} />;
}

/** Stays beside every conversation until the user closes it. */
export function DockedMemberPanel(place: Omit<PanelProps, "onClose">) {
  const { conversation } = place;
  if (!useMemberPanelShown(conversation, null)) return null;
  const close = () => updatePreferences({ [memberPanelPreference(conversation)]: false });
  return <MemberPanel {...place} onClose={close} />;
}
