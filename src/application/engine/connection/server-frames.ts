/**
 * What the service and the app tell each other over the socket: JSON texts with their kind in `t`. A frame of an
 * unknown kind or a wrong form is dropped, so that a newer service can't confuse this app.
 */
import * as v from "valibot";
import { CallRecord } from "../../../../contract/conversations/call-records";
import { isJsonWithinLimits } from "../../../../contract/reading/json-limits";
import { parseOutsideJson } from "../../../../contract/reading/outside-json";
import { isJsonObject, lenient, record } from "../../../../contract/reading/record";
import { cutText } from "../../../../contract/text/cutting";

const LONGEST_FRAME = 4 * 1024 * 1024;
const LONGEST_REPLY = 4000;

export type ClientFrame =
  | { t: "auth"; token: string }
  | { t: "ping" }
  | { t: "ack"; ids: readonly number[]; backlog?: boolean }
  | { t: "typing"; c: string; on: boolean };

const identifier = v.pipe(v.string(), v.minLength(1), v.maxLength(128));
/** True only when it was sent as exactly that. */
const flag = v.pipe(
  v.unknown(),
  v.transform((value) => value === true),
);
const textOrNull = lenient<string | null>(v.string(), null);
const nothing = record({});

/** How somebody comes to be in a community no more. */
const LOSSES = ["left", "removed", "banned", "deleted"] as const;
export type Loss = (typeof LOSSES)[number];

const SERVER_FRAMES = {
  hello: nothing,
  pong: nothing,
  queue: record({ items: lenient<unknown[]>(v.array(v.unknown()), () => []), backlog: flag }),
  "queue.drained": nothing,
  typing: record({ c: identifier, u: identifier, on: flag }),
  presence: record({ userId: identifier, online: flag, presence: textOrNull }),
  "conv.updated": record({ conversationId: identifier }),
  "connections.updated": nothing,
  "org.updated": nothing,
  "org.applications": nothing,
  "org.application": nothing,
  "org.reports": nothing,
  "org.deleted": record({ orgId: identifier, reason: lenient<Loss | null>(v.picklist(LOSSES), null) }),
  "meeting.updated": nothing,
  "meeting.soon": record({ meetingId: textOrNull }),
  "reminders.changed": nothing,
  "reminder.due": nothing,
  "prefs.updated": record({ workspaceId: identifier }),
  "devices.changed": record({ userId: identifier }),
  "user.updated": record({ userId: identifier }),
  call: record({ call: CallRecord, event: textOrNull }),
  "interaction.reply": record({
    interactionId: identifier,
    conversationId: identifier,
    botId: identifier,
    command: identifier,
    content: v.pipe(
      v.string(),
      v.transform((content) => cutText(content, LONGEST_REPLY)),
    ),
    at: lenient(v.number(), () => Date.now()),
  }),
} satisfies Record<string, v.GenericSchema>;

type Kind = keyof typeof SERVER_FRAMES;
type Fields = { [K in Kind]: v.InferOutput<(typeof SERVER_FRAMES)[K]> };

/** `extra` is the whole frame of a call's event, whose further members depend on the event. */
export type ServerFrame<K extends Kind = Kind> = K extends "call"
  ? { t: K } & Fields[K] & { extra: Readonly<Record<string, unknown>> }
  : { t: K } & Fields[K];

export function decodeFrame(data: unknown): ServerFrame | null {
  if (typeof data !== "string" || data.length > LONGEST_FRAME) return null;
  try {
    return parseServerFrame(parseOutsideJson(data));
  } catch {
    return null;
  }
}

function parseServerFrame(value: unknown): ServerFrame | null {
  if (!isJsonObject(value) || typeof value.t !== "string" || !isJsonWithinLimits(value, true)) return null;
  if (!Object.hasOwn(SERVER_FRAMES, value.t)) return null;
  const kind = value.t as Kind;
  const fields = v.safeParse(SERVER_FRAMES[kind], value);
  if (!fields.success) return null;
  const extra = kind === "call" ? { extra: value } : {};
  return { t: kind, ...fields.output, ...extra } as ServerFrame;
}
