/** What is being written in a dialog for a conversation, such as a poll. Should that go, its words are all that is left. */
import { useEffect } from "react";
import { type Engine, engineMemory } from "../application/engine/engine";
import { useEngine } from "../application/state/engine-context";

/** By the conversation. */
const words = engineMemory(() => new Map<string, string>());

export function useDialogWords(conversationId: string): (text: string) => void {
  const engine = useEngine();
  useEffect(() => {
    const forget = () => words(engine).delete(conversationId);
    return () => void (conversationId in engine.state.get().conversations && forget());
  }, [engine, conversationId]);
  return (text) => {
    words(engine).set(conversationId, text);
  };
}

export function dialogWordsIn(engine: Engine, conversationId: string): string {
  return words(engine).get(conversationId) ?? "";
}
