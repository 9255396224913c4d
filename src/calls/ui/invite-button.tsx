/** Asks others of the community into the voice channel of the call. */
import { UserPlus } from "lucide-react";
import { useAppState } from "../../application/state/engine-context";
import { useOrgDetail } from "../../community/permissions/access";

/** The shell answers with its dialog. */
export function inviteToCommunity(orgId: string): void {
  window.dispatchEvent(new CustomEvent("vantro:invite-to-community", { detail: orgId }));
}

/** Null outside the voice channels of communities, and for who may bring nobody into this one. */
export function useInvitingCommunity(): string | null {
  const orgId = useAppState(({ call, conversations }) =>
    call.voiceRoom ? (conversations[call.conversationId ?? ""]?.orgId ?? null) : null,
  );
  return useOrgDetail(orgId).perms.canInvite ? orgId : null;
}

export function InviteToVoiceButton() {
  const orgId = useInvitingCommunity();
  const isEnded = useAppState(({ call }) => call.phase === "ended");
  if (!orgId || isEnded) return null;
  return (
    <button type="button" className="button secondary small" onClick={() => inviteToCommunity(orgId)}>
      <UserPlus size={16} aria-hidden />
      Invite to voice
    </button>
  );
}
