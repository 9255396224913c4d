/**
 * Messages as items of the history backup. The service can't read an item, nor tell which message or conversation it
 * belongs to: keyed tags stand for both, the same on all devices of the account.
 */
import * as v from "valibot";
import { fromBase64, toBase64, toBase64Url, utf8 } from "../../../contract/crypto/bytes";
import { HISTORY_ITEM_LABEL } from "../../../contract/crypto/labels";
import type { HistoryKeys } from "../../../contract/crypto/seed-keys";
import type { HistoryBackupPage } from "../../../contract/messages/message-records";
import type { LocalMessage } from "../messages/local-message";
import { HistoryItemDocument, restoreMessage, storeMessage } from "../messages/stored-message";
import { openObject, type Seal, sealObject } from "../storage/sealed-object";

export interface SealedItem {
  tag: string;
  /** The conversation's tag. */
  conv: string;
  ts: number;
  /** In base64. */
  body: string;
}

export async function sealMessage(keys: HistoryKeys, message: LocalMessage): Promise<SealedItem> {
  const tag = await tagOf(keys, `m|${message.id}`);
  const document = { v: 1, message: storeMessage(message) };
  return {
    tag,
    conv: await tagOf(keys, `c|${message.conversationId}`),
    ts: message.sortTs,
    body: toBase64(await sealObject(sealOf(keys, tag), document)),
  };
}

type ReceivedItem = HistoryBackupPage["items"][number];

/** Fails for what these keys can't open. Null for an item without a message, such as a newer version may write. */
export async function openMessage(
  keys: HistoryKeys,
  { tag, body }: ReceivedItem,
): Promise<LocalMessage | null> {
  const opened = await openObject(sealOf(keys, tag), fromBase64(body ?? ""), "not a history item");
  const document = v.safeParse(HistoryItemDocument, opened);
  const stored = document.success ? document.output.message : undefined;
  return stored ? restoreMessage(stored) : null;
}

function sealOf({ enc, userId }: HistoryKeys, tag: string): Seal {
  return { key: enc, place: [HISTORY_ITEM_LABEL, userId, tag] };
}

async function tagOf({ tag }: HistoryKeys, name: string): Promise<string> {
  return toBase64Url(new Uint8Array(await crypto.subtle.sign("HMAC", tag, utf8(name))));
}
