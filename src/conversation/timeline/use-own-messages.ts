/** Whoever writes while older messages are shown wants to see what they have written. */
import { useEffect, useEffectEvent } from "react";
import { useEngine } from "../../application/state/engine-context";

interface Place {
  conversationId: string;
  /** Null is for what stands in no thread. */
  threadRoot: string | null;
}

export function useOwnMessages(
  { conversationId, threadRoot }: Place,
  isWatching: boolean,
  onWritten: () => void,
): void {
  const { store } = useEngine();
  const written = useEffectEvent(onWritten);
  useEffect(() => {
    if (!isWatching) return;
    const since = Date.now();
    const look = async (id: string) => {
      const message = await store.message(id);
      const isHere = message?.conversationId === conversationId && message.threadRootId === threadRoot;
      if (isHere && message.status === "SENDING" && message.sentAt >= since) written();
    };
    return store.onMessagesWritten((ids) => {
      for (const id of ids) void look(id);
    });
  }, [store, conversationId, threadRoot, isWatching]);
}
