/** For places that show one secret at a time. Another takes its place, so whoever hasn't copied it is asked before. */
import { type ReactNode, useState } from "react";
import { useLeaveQuestion } from "./dialogs/unsaved-changes";

interface ShownSecret {
  /** What it belongs to, such as a bot. */
  ownerId: string;
  title: string;
  secret: string;
}

interface SecretPlace {
  shown: ShownSecret | null;
  show: (secret: ShownSecret) => void;
  /** For what is gone, and its secret with it. */
  forget: (ownerId: string) => void;
  /** Begins what ends with a new secret. An owner's new one makes the old one worthless, so nobody misses that. */
  beforeAnother: (begin: () => void, ownerId?: string) => void;
  /** What the box tells that shows it. */
  box: { onKept: () => void; onDone: () => void };
  question: ReactNode;
}

export function useShownSecret(): SecretPlace {
  const [shown, show] = useState<ShownSecret | null>(null);
  const [kept, setKept] = useState<ShownSecret | null>(null);
  const { ask, ui } = useLeaveQuestion({
    title: "Go on without a copy?",
    text: `${shown?.title} will make room for the new one, and can't be shown again.`,
    stay: "Go back",
    leave: "Go on",
  });
  return {
    shown,
    show,
    forget: (ownerId) => show((last) => (last?.ownerId === ownerId ? null : last)),
    beforeAnother: (begin, ownerId) => {
      if (!shown || shown === kept || shown.ownerId === ownerId) begin();
      else ask(begin);
    },
    box: { onKept: () => setKept(shown), onDone: () => show(null) },
    question: ui,
  };
}
