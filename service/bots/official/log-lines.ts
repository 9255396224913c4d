/** Who has come into a community or left it by themselves, as its log tells it. */
import type { ActivityRecord } from "../../rights/records";

/** Null for lines about anything else. */
export function whoJoined({ action, actorId, target }: ActivityRecord): string | null {
  if (action === "invite.accept") return actorId;
  return action === "member.add" || action === "member.approve" ? target : null;
}

export function whoLeft({ action, actorId }: ActivityRecord): string | null {
  return action === "member.leave" ? actorId : null;
}
