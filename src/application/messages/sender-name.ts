/** What whoever has sent a message is called, in lists and notices. A webhook brings its name along. */
import type { LocalMessage } from "./local-message";

export function senderNameOf(
  { senderUserId, rich }: Pick<LocalMessage, "senderUserId" | "rich">,
  users: Readonly<Record<string, { displayName: string }>>,
  /** By which people go where it was said. */
  nicknames?: ReadonlyMap<string, string>,
): string | undefined {
  return rich?.webhook?.name ?? nicknames?.get(senderUserId) ?? users[senderUserId]?.displayName;
}
