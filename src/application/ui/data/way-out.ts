/** A way to another place that a dialog leads to once its work is done. */
import { type GoTo, typeAhead } from "../keys/message-boxes";

/** Like `typeAhead`; only that whoever has left the dialog before that stays where they are. */
export function wayOut(left: AbortSignal | undefined, move: (goTo: GoTo) => Promise<unknown>): Promise<void> {
  return typeAhead((goTo) => move((...there) => !left?.aborted && goTo(...there)));
}
