/** What somebody types as an invitation code, judged before the service is asked. */
import { groupInviteCode, INVITE_CODE_ALPHABET } from "../application/navigation/links";

type InviteCodeCheck =
  { kind: "incomplete" } | { kind: "invalid"; reason: string } | { kind: "ok"; code: string };

export function checkInviteCode(text: string): InviteCodeCheck {
  const characters = text.toUpperCase().match(/[\p{L}\p{N}]/gu) ?? [];
  const foreign = [...new Set(characters)].filter((character) => !INVITE_CODE_ALPHABET.includes(character));
  if (foreign.length > 0) {
    const list = foreign.sort().join(", ");
    return {
      kind: "invalid",
      reason: `Invite codes never contain ${list}. Check the code with whoever sent it.`,
    };
  }
  const { length } = characters;
  if (length < 12) return { kind: "incomplete" };
  if (length > 20 || length % 4 !== 0) {
    return { kind: "invalid", reason: "That doesn't look like a whole invite code (XXXX-XXXX-XXXX)." };
  }
  return { kind: "ok", code: groupInviteCode(characters.join("")) };
}
