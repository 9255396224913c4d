/**
 * What is being written in a dialog for a conversation, such as a poll. Should that go, or become another kind of place, its
 * words are all that is left.
 */
import { useEffect } from "react";
import { type Engine, engineMemory } from "../application/engine/engine";
import { useEngine } from "../application/state/engine-context";

/** By the conversation. */
const words = engineMemory(() => new Map<string, string>());

export function useDialogWords(conversationId: string): (text: string) => void {
  const engine = useEngine();
  useEffect(() => {
    const formatNow = () => engine.state.get().conversations[conversationId]?.format;
    const format = formatNow();
    return () => void (formatNow() === format && words(engine).delete(conversationId));
  }, [engine, conversationId]);
  return (text) => {
    words(engine).set(conversationId, text);
  };
}

export function dialogWordsIn(engine: Engine, conversationId: string): string {
  return words(engine).get(conversationId) ?? "";
}
