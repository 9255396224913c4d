/** A way to another place that a dialog leads to once its work is done. */
import { type GoTo, goThere } from "../keys/message-boxes";

/** Like `goThere`; only that whoever has left the dialog before that stays where they are. */
export function wayOut(left: AbortSignal | undefined, move: (goTo: GoTo) => Promise<unknown>): Promise<void> {
  return goThere((goTo) => move((...there) => !left?.aborted && goTo(...there)));
}
