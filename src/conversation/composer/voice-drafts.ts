/** Recorded voice messages wait, like written ones, while their user looks at other conversations. */
import { useSyncExternalStore } from "react";
import { holdPageFor } from "../../application/account/account-hold";
import { engineMemory } from "../../application/engine/engine";
import { useEngine } from "../../application/state/engine-context";
import { Listeners } from "../../application/state/listeners";
import type { VoiceRecording } from "../../media/voice/voice-recorder";

interface VoiceDraft {
  recording: VoiceRecording;
  isSending: boolean;
}

const memory = engineMemory((engine) => {
  /** By conversation. */
  const drafts = new Map<string, VoiceDraft>();
  holdPageFor(engine, ({ conversations }) => [...drafts.keys()].some((id) => id in conversations));
  return { drafts, listeners: new Listeners() };
});

export interface VoiceDraftPlace {
  draft: VoiceDraft | null;
  /** Works also after the user has gone elsewhere. */
  keep: (draft: VoiceDraft | null) => void;
}

export function useVoiceDraft(conversationId: string): VoiceDraftPlace {
  const { drafts, listeners } = memory(useEngine());
  const draft = useSyncExternalStore(listeners.subscribe, () => drafts.get(conversationId) ?? null);
  const keep = (next: VoiceDraft | null) => {
    if (next) drafts.set(conversationId, next);
    else drafts.delete(conversationId);
    listeners.tell();
  };
  return { draft, keep };
}
