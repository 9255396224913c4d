/** The words of edits that the service has refused. Where their message is gone, they stand nowhere else. */
import { useSyncExternalStore } from "react";
import * as v from "valibot";
import { record } from "../../../contract/reading/record";
import { type Engine, type EngineArea, engineMemory } from "../../application/engine/engine";
import type { OutboxRecord } from "../../application/engine/messages/outbox-record";
import { useEngine } from "../../application/state/engine-context";
import { Listeners } from "../../application/state/listeners";

const memory = engineMemory(() => ({
  /** By the message. */
  texts: new Map<string, string>(),
  listeners: new Listeners(),
}));

/** They may be refused for being what no device would read. */
const Edit = v.pipe(
  v.string(),
  v.parseJson(),
  record({ type: v.literal("edit"), target: v.string(), text: v.string() }),
);

async function keepWords(engine: Engine, { payloadJson }: OutboxRecord): Promise<void> {
  const { success, output } = v.safeParse(Edit, payloadJson);
  if (!success) return;
  const { texts, listeners } = memory(engine);
  texts.set(output.target, output.text);
  listeners.tell();
}

export function useRefusedEdit(messageId: string): string | null {
  const { texts, listeners } = memory(useEngine());
  return useSyncExternalStore(listeners.subscribe, () => texts.get(messageId) ?? null);
}

export const REFUSED_EDITS: EngineArea = { refused: keepWords };
