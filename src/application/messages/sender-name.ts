/** What whoever has sent a message is called, in lists and notices. A webhook brings its name along. */
import type { LocalMessage } from "./local-message";

export function senderNameOf(
  { senderUserId, rich }: Pick<LocalMessage, "senderUserId" | "rich">,
  users: Readonly<Record<string, { displayName: string }>>,
): string | undefined {
  return rich?.webhook?.name ?? users[senderUserId]?.displayName;
}
