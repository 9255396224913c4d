import type { Engine } from "../../../application/engine/engine";

/** Says so only when it worked. */
export async function copyText(engine: Engine, text: string, done: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
  } catch {
    engine.notice("error", "Couldn't copy that.");
    return;
  }
  engine.notice("info", done);
}
