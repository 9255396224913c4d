/**
 * Texts that are on their way with files. The service gets them only after those, which live as long as the page: should
 * it end before, by a crash or a dead battery, the text comes back to its conversation, and the person learns of the files.
 */
import { utf8 } from "../../../contract/crypto/bytes";
import { isJsonObject } from "../../../contract/reading/record";
import { SealedValues } from "../storage/sealed-values";
import { SharedLoad } from "./connection/shared-load";
import { saveDraft } from "./drafts";
import { type Engine, engineMemory } from "./engine";
import { setComposerNotice } from "./messages/composer-notice";

export interface UnsentText {
  conversationId: string;
  text: string;
  /** The names of its files. */
  files: readonly string[];
}

const unsent = engineMemory(() => new Set<UnsentText>());
const saves = engineMemory((engine) => new SharedLoad(() => saveTexts(engine)));

/** Until the answered function is called: the message has gone out, or is back with the person. */
export function keepUnsentText(engine: Engine, text: UnsentText): () => void {
  // A full disk must not keep a message from being sent.
  const save = () =>
    void saves(engine)
      .again()
      .catch(() => {});
  unsent(engine).add(text);
  save();
  return () => {
    if (unsent(engine).delete(text)) save();
  };
}

async function saveTexts(engine: Engine): Promise<void> {
  const sealed = new SealedValues(engine.store, engine.device.userId);
  const texts = [...unsent(engine)];
  if (texts.length === 0) await sealed.erase("unsentTexts");
  else await sealed.write("unsentTexts", utf8(JSON.stringify(texts)));
}

/** What the last life of the page has left. */
export async function restoreUnsentTexts(engine: Engine): Promise<void> {
  const sealed = new SealedValues(engine.store, engine.device.userId);
  const left = await sealed.read("unsentTexts");
  if (!Array.isArray(left)) return;
  const files = new Map<string, string[]>();
  for (const unsentText of left.filter(isUnsentText)) {
    const { conversationId, text } = unsentText;
    const draft = engine.state.get().local[conversationId]?.draft;
    await saveDraft(engine, conversationId, [draft, text].filter(Boolean).join("\n"));
    files.set(conversationId, [...(files.get(conversationId) ?? []), ...unsentText.files]);
  }
  for (const [conversationId, names] of files) setComposerNotice(conversationId, chooseAgain(names));
  await sealed.erase("unsentTexts");
}

function isUnsentText(value: unknown): value is UnsentText {
  if (!isJsonObject(value)) return false;
  const { conversationId, text, files } = value;
  return typeof conversationId === "string" && typeof text === "string" && Array.isArray(files);
}

const chooseAgain = (names: readonly string[]) =>
  `Vantro closed before this was sent. Choose the ${names.length === 1 ? "file" : "files"} again: ${names.join(", ")}`;
