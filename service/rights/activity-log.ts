/** Notes what people do with their rights, for those who look after the community. */
import type { Service } from "../service";
import type { ActivityRecord } from "./records";
import { orgTables } from "./tables";

type Entry = Pick<ActivityRecord, "action"> &
  Partial<Pick<ActivityRecord, "target" | "detail" | "personId" | "meetingId">>;

export function log(service: Service, orgId: string, actorId: string, entry: Entry): void {
  const id = service.store.nextNumber("activity");
  const [subject = ""] = entry.action.split(".");
  const at = service.now();
  const { target = null, detail = null } = entry;
  orgTables(service).activity.put({ ...entry, target, detail, id, orgId, subject, actorId, at });
}
