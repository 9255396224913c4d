/**
 * Texts that are on their way with files. The service gets them only after those, which live as long as the page: should
 * it end before, by a crash or a dead battery, the text comes back to its conversation, and the person learns of the files.
 */
import { utf8 } from "../../../contract/crypto/bytes";
import { isJsonObject } from "../../../contract/reading/record";
import type { DraftDetails } from "../messages/draft-details";
import { SealedValues } from "../storage/sealed-values";
import { SharedLoad } from "./connection/shared-load";
import { saveDraft } from "./drafts";
import { type Engine, engineMemory } from "./engine";
import { setComposerNotice } from "./messages/composer-notice";

export interface UnsentText {
  conversationId: string;
  threadRoot?: string;
  text: string;
  details?: DraftDetails;
  /** The names of its files. */
  files: readonly string[];
}

/** By thread, what the last life of the page has left there. It is kept until the thread is open again. */
const unsentReplies = engineMemory(() => new Map<string, readonly UnsentText[]>());

export function takeUnsentReplies(engine: Engine, threadRoot: string): readonly UnsentText[] {
  const replies = unsentReplies(engine).get(threadRoot) ?? [];
  if (unsentReplies(engine).delete(threadRoot)) void save(engine);
  return replies;
}

const unsent = engineMemory(() => new Set<UnsentText>());
const saves = engineMemory((engine) => new SharedLoad(() => saveTexts(engine)));

/** Until the answered function is called: the message has gone out, or is back with the person. */
export function keepUnsentText(engine: Engine, text: UnsentText): () => void {
  unsent(engine).add(text);
  void save(engine);
  return () => {
    if (unsent(engine).delete(text)) void save(engine);
  };
}

function save(engine: Engine): Promise<void> {
  // A full disk must not keep a message from being sent, or the app from opening.
  return saves(engine)
    .again()
    .catch(() => {});
}

async function saveTexts(engine: Engine): Promise<void> {
  const sealed = new SealedValues(engine.store, engine.device.userId);
  const texts = [...unsent(engine), ...[...unsentReplies(engine).values()].flat()];
  if (texts.length === 0) await sealed.erase("unsentTexts");
  else await sealed.write("unsentTexts", utf8(JSON.stringify(texts)));
}

/** What the last life of the page has left. */
export async function restoreUnsentTexts(engine: Engine): Promise<void> {
  const sealed = new SealedValues(engine.store, engine.device.userId);
  const left = await sealed.read("unsentTexts");
  if (!Array.isArray(left)) return;
  const texts = left.filter(isUnsentText);
  for (const text of texts) {
    const { conversationId, threadRoot } = text;
    if (threadRoot) {
      const others = unsentReplies(engine).get(threadRoot) ?? [];
      unsentReplies(engine).set(threadRoot, [...others, text]);
    } else await addToDraft(engine, text);
    const together = texts.filter((other) => other.conversationId === conversationId);
    setComposerNotice(conversationId, chooseAgain(together));
  }
  await save(engine);
}

function isUnsentText(value: unknown): value is UnsentText {
  if (!isJsonObject(value)) return false;
  const { conversationId, text, files } = value;
  return typeof conversationId === "string" && typeof text === "string" && Array.isArray(files);
}

async function addToDraft(engine: Engine, { conversationId, text, details }: UnsentText): Promise<void> {
  const { draft, draftDetails } = engine.state.get().local[conversationId] ?? {};
  const whole = [draft, text].filter(Boolean).join("\n");
  await saveDraft(engine, conversationId, whole, details ? { ...draftDetails, ...details } : draftDetails);
}

function chooseAgain(texts: readonly UnsentText[]): string {
  const names = texts.flatMap(({ files }) => files);
  const what = texts.every(({ threadRoot }) => threadRoot) ? "a reply in a thread" : "this";
  return `Vantro closed before ${what} was sent. Choose the ${names.length === 1 ? "file" : "files"} again: ${names.join(", ")}`;
}
