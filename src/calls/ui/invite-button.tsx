/** Asks others of the community into the voice channel of the call. */
import { UserPlus } from "lucide-react";
import { useAppState } from "../../application/state/engine-context";

/** The shell answers it with its dialog. Its detail is a community's id. */
export const INVITE_TO_COMMUNITY_EVENT = "vantro:invite-to-community";

/** Null outside the voice channels of communities. */
export function useCallCommunity(): string | null {
  return useAppState(({ call, conversations }) =>
    call.voiceRoom ? (conversations[call.conversationId ?? ""]?.orgId ?? null) : null,
  );
}

export function InviteToVoiceButton() {
  const orgId = useCallCommunity();
  const isEnded = useAppState(({ call }) => call.phase === "ended");
  if (!orgId || isEnded) return null;
  const invite = () => window.dispatchEvent(new CustomEvent(INVITE_TO_COMMUNITY_EVENT, { detail: orgId }));
  return (
    <button type="button" className="button secondary small" onClick={invite}>
      <UserPlus size={16} aria-hidden />
      Invite to voice
    </button>
  );
}
