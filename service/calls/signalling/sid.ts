import { randomBytes } from "node:crypto";

/** Names a room, a participant or a track. Their kinds are told apart by the prefix. */
export function newSid(prefix: "RM_" | "PA_" | "TR_"): string {
  return prefix + randomBytes(9).toString("hex");
}
