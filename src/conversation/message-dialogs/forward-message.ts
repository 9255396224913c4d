/** Sends what a message says once more, to other conversations. Its sender isn't named there. */
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import type { PollDefinition } from "../../../contract/messages/message-payload";
import { cutText } from "../../../contract/text/cutting";
import type { Engine } from "../../application/engine/engine";
import { sendText } from "../../application/engine/messages/compose";
import type { LocalMessage } from "../../application/messages/local-message";
import type { ForwardOrigin, RichContent } from "../../application/messages/rich-content";
import { ReadableError } from "../../application/readable-error";
import type { AppState } from "../../application/state/app-state";
import { uploadAttachments } from "../../media/transfers/attachments";
import { downloadAttachment } from "../../media/transfers/download";
import type { OutgoingFile } from "../../media/transfers/outgoing-file";
import { throwIfUploadCancelled } from "../../media/transfers/transfer-rules";

export const MOST_TARGETS = 5;
export const LONGEST_NOTE = 2000;
const LONGEST_PLACE = 60;

export interface Forwarded {
  conversationId: string;
  messageId: string;
}

/** Answers where it arrived. Fails only when it arrived nowhere. Once the signal has aborted, nothing more goes out. */
export async function forwardMessage(
  engine: Engine,
  message: LocalMessage,
  targets: string | readonly string[],
  note = "",
  signal?: AbortSignal,
): Promise<Forwarded[]> {
  if (message.kind !== "text" || message.deleted) throw new ReadableError("This message can't be forwarded.");
  const files = await fetchFiles(engine, message.attachments, signal);
  const rich = forwardedContent(message, engine.state.get());
  const words = cutText(note.trim(), LONGEST_NOTE);
  const sent: Forwarded[] = [];
  const failures: unknown[] = [];
  for (const conversationId of [...new Set([targets].flat())].slice(0, MOST_TARGETS)) {
    try {
      const attachments =
        files.length > 0 ? await uploadAttachments(engine, conversationId, files, undefined, { signal }) : [];
      throwIfUploadCancelled(signal);
      const options = { attachments, rich, forwarded: true };
      sent.push({ conversationId, messageId: await sendText(engine, conversationId, message.text, options) });
      if (words) await sendText(engine, conversationId, words);
    } catch (error) {
      failures.push(error);
      if (signal?.aborted) break;
    }
  }
  if (sent.length === 0) throw failures[0];
  return sent;
}

/** One after another: several large files at once would take the memory of all of them. */
async function fetchFiles(
  engine: Engine,
  refs: readonly AttachmentRef[],
  signal?: AbortSignal,
): Promise<OutgoingFile[]> {
  const files: OutgoingFile[] = [];
  for (const ref of refs) {
    const source = await downloadAttachment(engine, ref, undefined, signal);
    const { name, mime: type, voice, durationMs } = ref;
    const facts = { name, type, size: source.size, lastModified: 0, source };
    files.push(voice ? { ...facts, voiceDurationMs: durationMs ?? 0 } : facts);
  }
  return files;
}

/** What only a bot or a webhook may post stays behind. */
export function forwardedContent(
  message: LocalMessage,
  state: AppState,
  now = Date.now(),
): RichContent | undefined {
  const {
    embeds,
    buttons,
    webhook,
    giveaway,
    textFromEmbeds,
    votes,
    votePrivacy,
    pollClosed,
    origin,
    ...kept
  } = message.rich ?? {};
  const poll = kept.poll && startAnew(kept.poll, message, now);
  const content = { ...kept, ...(poll && { poll }), origin: forwardOrigin(message, state) };
  return Object.values(content).some((value) => value !== undefined) ? content : undefined;
}

/** It is open as long as it was the first time. */
function startAnew(
  { endsAt, ...poll }: PollDefinition,
  { sortTs }: LocalMessage,
  now: number,
): PollDefinition {
  return endsAt === undefined || endsAt <= sortTs ? poll : { ...poll, endsAt: now + endsAt - sortTs };
}

/** Only communities are named, never private conversations. */
function forwardOrigin(message: LocalMessage, { conversations, orgs }: AppState): ForwardOrigin | undefined {
  const { id, conversationId, sentAt, sortTs } = message;
  const conversation = conversations[conversationId];
  const place = orgs.find((org) => org.id === conversation?.orgId)?.name.trim();
  if (conversation?.type !== "CHANNEL" || !place) return undefined;
  return {
    place: cutText(place, LONGEST_PLACE),
    at: sentAt || sortTs || null,
    conversationId,
    messageId: id,
  };
}
