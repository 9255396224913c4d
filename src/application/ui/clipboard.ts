import type { Engine } from "../engine/engine";

/** Answers whether the clipboard took it. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return false;
  }
}

/** Nobody is told that something was copied when it wasn't. Answers whether it was. */
export async function copyAndTell(engine: Engine, text: string, done: string): Promise<boolean> {
  const isCopied = await copyText(text);
  if (isCopied) engine.notice("info", done);
  else engine.notice("error", "Couldn't copy that.");
  return isCopied;
}
