/** Of two edits that were written on two devices the later one holds, whichever of them arrives last. */
import type { Service } from "../../service";
import type { EventRecord, MessageRecord } from "../records";
import { conversationTables } from "../tables";

/** What the message has been changed to since this edit was written. One device sends its own in their order. */
export function laterEdit(
  service: Service,
  target: MessageRecord,
  { senderDeviceId, editedAt = 0 }: Pick<EventRecord, "senderDeviceId" | "editedAt">,
): EventRecord | undefined {
  const known = conversationTables(service).changesOf.list({ target: target.id, kind: "edit" });
  // Nothing was written in a time that is still to come, whatever a clock that was ahead has told.
  const isLater = (other = 0) => other > editedAt && other <= service.now();
  return known
    .map(({ event }) => event)
    .find((event) => event.senderDeviceId !== senderDeviceId && isLater(event.editedAt));
}
