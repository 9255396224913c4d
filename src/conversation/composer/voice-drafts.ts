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

/** Somebody is speaking: as soon as that ends, there is a recording. */
type Speaking = "speaking";

const memory = engineMemory((engine) => {
  /** By conversation. */
  const drafts = new Map<string, VoiceDraft | Speaking>();
  holdPageFor(engine, ({ conversations }) => [...drafts.keys()].some((id) => id in conversations));
  return { drafts, listeners: new Listeners() };
});

export interface VoiceDraftPlace {
  draft: VoiceDraft | null;
  /** Works also after the user has gone elsewhere. */
  keep: (draft: VoiceDraft | Speaking | null) => void;
}

interface OwnVoiceDraft extends VoiceDraftPlace {
  /** It wasn't sent after all. The next one may have taken its place. */
  giveBack: (recording: VoiceRecording) => void;
}

export function useVoiceDraft(conversationId: string): OwnVoiceDraft {
  const { drafts, listeners } = memory(useEngine());
  const kept = useSyncExternalStore(listeners.subscribe, () => drafts.get(conversationId) ?? null);
  const keep: VoiceDraftPlace["keep"] = (next) => {
    if (next) drafts.set(conversationId, next);
    else drafts.delete(conversationId);
    listeners.tell();
  };
  const giveBack = (recording: VoiceRecording) => {
    if (!drafts.has(conversationId)) keep({ recording, isSending: false });
  };
  return { draft: kept === "speaking" ? null : kept, keep, giveBack };
}
