/**
 * Takes in messages that an older client kept on its device. Nobody can tell whether they were ever said, so whoever
 * brings them sees them alone.
 */
import * as v from "valibot";
import { HISTORY_LIMITS } from "../../../contract/messages/history-limits";
import { signedInUser } from "../../accounts/sessions";
import { ApiFailure } from "../../failure";
import { memberAccess } from "../../rights/access";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { inTurns } from "../../turns";
import type { EventRecord, MessageRecord } from "../records";
import { conversationTables } from "../tables";
import { applyChange } from "./changes";
import { ownCopyId } from "./describe-event";
import { keepMessage } from "./keep-message";
import { readPayload } from "./payloads";
import { isReaction } from "./reactions";

const IMPORTS = { times: 600, withinMs: 60_000 };
const LONGEST_REQUEST = 8 * 1024 * 1024;
/** The changes that an older client kept beside its messages. */
const CONTROLS = new Set(["reaction", "vote", "poll_close", "pin"]);

const identifier = v.pipe(v.string(), v.regex(/^[A-Za-z0-9_-]{1,64}$/));
const time = v.pipe(v.number(), v.safeInteger(), v.minValue(1));

const importedItem = v.object({
  id: v.pipe(identifier, v.minLength(8)),
  conversationId: v.string(),
  senderUserId: identifier,
  cls: v.picklist(["message", "control"]),
  payload: v.looseObject({}),
  sentAt: time,
  serverTs: time,
});
type ImportedItem = v.InferOutput<typeof importedItem>;

const importBody = v.object({ items: v.pipe(v.array(v.unknown()), v.maxLength(HISTORY_LIMITS.items)) });

export function importRoutes(service: Service): Routes {
  return {
    "POST /v2/messages/import": async (call) => {
      const { items } = await call.json(importBody, LONGEST_REQUEST);
      const { user } = signedInUser(service, call);
      service.limits.attempt(`import ${user.id}`, IMPORTS);
      let added = 0;
      for await (const item of inTurns(items)) added += Number(tryItem(service, user.id, item));
      return { added, skipped: items.length - added };
    },
  };
}

/** What can't be taken doesn't hold up the rest. */
function tryItem(service: Service, userId: string, raw: unknown): boolean {
  const read = v.safeParse(importedItem, raw, { abortEarly: true });
  if (!read.success || read.output.serverTs > service.now()) return false;
  try {
    return takeItem(service, userId, read.output);
  } catch (error) {
    if (error instanceof ApiFailure) return false;
    throw error;
  }
}

function takeItem(service: Service, userId: string, item: ImportedItem): boolean {
  const { messages } = conversationTables(service);
  const { conversation } = memberAccess(service, item.conversationId, userId);
  const payload = readPayload(item.cls, item.payload);
  const ownId = ownCopyId(item.id, userId);
  const event: EventRecord = {
    ...item,
    id: ownId,
    senderDeviceId: null,
    payload,
    mentionAll: false,
    importedBy: userId,
    onlyFor: userId,
  };
  if (item.cls === "message") {
    if (messages.get(item.id) || messages.get(ownId)) return false;
    const message: MessageRecord = { ...event, cls: "message", deleted: false, deliveredTo: [] };
    service.store.together(() => keepMessage(service, message));
    return true;
  }
  const target = messages.get(ownCopyId(payload.target ?? "", userId));
  const isOdd = payload.type === "reaction" && !isReaction(payload.emoji ?? "");
  if (target?.conversationId !== conversation.id || !CONTROLS.has(payload.type) || isOdd) return false;
  service.store.together(() => applyChange(service, event, target));
  return true;
}
