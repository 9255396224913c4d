/** The one secret on show. Another takes its place, so whoever hasn't copied it is asked before they get one. */
import { type ReactNode, useState } from "react";
import { OneTimeSecretBox } from "../../application/ui/copy";
import { useLeaveQuestion } from "../../application/ui/dialogs/unsaved-changes";

interface ShownSecret {
  /** The bot or the app whose it is. */
  ownerId: string;
  title: string;
  secret: string;
}

export interface SecretShelf {
  show: (secret: ShownSecret) => void;
  /** For what is gone, and its secret with it. */
  forget: (ownerId: string) => void;
  /** Begins what ends with a new secret. An owner's new one makes the old one worthless, so nobody misses that. */
  beforeAnother: (begin: () => void, ownerId?: string) => void;
  ui: ReactNode;
}

export function useShownSecret(): SecretShelf {
  const [shown, show] = useState<ShownSecret | null>(null);
  const [kept, setKept] = useState<ShownSecret | null>(null);
  const question = useLeaveQuestion({
    title: "Go on without a copy?",
    text: `${shown?.title} will make room for the new one, and can't be shown again.`,
    stay: "Go back",
    leave: "Go on",
  });
  return {
    show,
    forget: (ownerId) => show((last) => (last?.ownerId === ownerId ? null : last)),
    beforeAnother: (begin, ownerId) => {
      if (!shown || shown === kept || shown.ownerId === ownerId) begin();
      else question.ask(begin);
    },
    ui: (
      <>
        {shown && (
          <OneTimeSecretBox
            title={shown.title}
            secret={shown.secret}
            onKept={() => setKept(shown)}
            onDone={() => show(null)}
          />
        )}
        {question.ui}
      </>
    ),
  };
}
