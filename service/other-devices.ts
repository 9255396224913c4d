/** Telling a user's devices of what one of them has changed. */
import type { ServerFrame } from "./realtime";
import type { Service } from "./service";

/** The device that made the change, by its session, knows already. */
export function tellOtherDevices(
  { realtime }: Service,
  userId: string,
  changedBy: { id: string },
  frame: ServerFrame,
): void {
  realtime.send(frame, (receiver) => receiver.userId === userId && receiver.sessionId !== changedBy.id);
}
