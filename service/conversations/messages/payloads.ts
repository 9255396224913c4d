/** What people may say for themselves, and nothing beside it. */
import {
  type MessagePayload,
  readMessagePayload,
  stripBotFields,
} from "../../../contract/messages/message-payload";
import { isEmoji } from "../../../contract/text/emoji";
import { isVisibleText } from "../../../contract/text/visible-text";
import { ApiFailure } from "../../failure";

type Member = keyof MessagePayload;

/** The members that each control has. */
const CONTROLS: Readonly<Record<string, readonly Member[]>> = {
  edit: ["target", "text", "mentions"],
  delete: ["target"],
  reaction: ["target", "emoji", "add"],
  pin: ["target", "pinned"],
  vote: ["target", "choices", "anonymous"],
  poll_close: ["target"],
  read: ["upTo", "threadRoot"],
  call_invite: ["callId", "video", "e2eeKey"],
  call_key_request: ["callId"],
};

const CONTROL_MEMBERS = new Set<string>(Object.values(CONTROLS).flat());
const SHARED_MEMBERS = new Set<string>(["text", "mentions", "threadRoot"]);

/** One of these makes a message; a text alone may be blank. */
const CONTENT: readonly Member[] = [
  "attachments",
  "contact",
  "location",
  "animoji",
  "poll",
  "sticker",
  "gif",
  "customSticker",
  "title",
];

export function readPayload(cls: "message" | "control", raw: object): MessagePayload {
  const payload = readMessagePayload(raw);
  const members = payload && Object.hasOwn(CONTROLS, payload.type) ? CONTROLS[payload.type] : undefined;
  const isKnown = cls === "control" ? members !== undefined : payload?.type === "text";
  if (!payload || !isKnown) throw unreadable();
  const { embeds, buttons, webhook, textFromEmbeds, giveaway } = payload;
  if (embeds || buttons || webhook || textFromEmbeds || giveaway) {
    throw new ApiFailure(403, "bots_only", "Only bots can send that.");
  }
  if (!members) return readText(payload);
  if (members.includes("target") && payload.target === undefined) throw unreadable();
  return keep(payload, (member) => members.some((known) => known === member));
}

function readText(given: MessagePayload): MessagePayload {
  const { animoji } = given;
  // Drawn in huge letters, anything else would bury the messages around it.
  const payload = { ...given, animoji: animoji && isEmoji(animoji) ? animoji : undefined };
  const isEmpty = !payload.text?.trim() && !CONTENT.some((member) => hasContent(payload[member]));
  if (isEmpty) throw new ApiFailure(400, "empty_message", "There is nothing in that message.");
  return stripBotFields(
    keep(payload, (member) => SHARED_MEMBERS.has(member) || !CONTROL_MEMBERS.has(member)),
  );
}

function hasContent(value: unknown): boolean {
  if (typeof value === "string") return isVisibleText(value);
  return Array.isArray(value) ? value.length > 0 : value !== undefined;
}

function keep(payload: MessagePayload, isKept: (member: string) => boolean): MessagePayload {
  const kept = Object.entries(payload).filter(([member, value]) => isKept(member) && value !== undefined);
  return { type: payload.type, ...Object.fromEntries(kept) };
}

function unreadable(): ApiFailure {
  return new ApiFailure(400, "invalid_payload", "That message can't be read.");
}
