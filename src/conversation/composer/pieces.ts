/** What other areas bring into the composer. The entries of a piece show once it stands here. */
import type { ComponentType } from "react";
import type { PollDefinition } from "../../application/messages/message-payload";
import { lazyDialog } from "../../application/ui/lazy-dialog";
import { AttachmentDraftList } from "../../media/drafts/attachment-drafts";
import { TransferList } from "../../media/drafts/transfer-list";
import { useVoicePlayer, voicePlayer } from "../../media/voice/voice-playback";
import { VoiceRecorder, type VoiceRecording } from "../../media/voice/voice-recorder";
import {
  formatVoiceClock,
  LONGEST_RECORDING,
  pickVoiceRecordingMime,
  voiceMessageFileName,
} from "../../media/voice/voice-rules";

export type { VoiceRecording };

/** The recorder, as far as the composer needs it. */
type Recorder = Pick<VoiceRecorder, "elapsedMs" | "start" | "stop" | "cancel">;

export interface VoicePiece {
  VoiceRecorder: new (onLimit: () => void) => Recorder;
  /** Null where nothing can be recorded. */
  pickVoiceRecordingMime: () => string | null;
  voiceMessageFileName: (mime: string, now: number) => string;
  formatVoiceClock: (ms: number) => string;
  /** In milliseconds. */
  longestRecording: number;
  /** The one that also plays the voice messages of the conversation. */
  voicePlayer: { toggle: (key: string, url: string) => void; release: (key: string) => void };
  useVoicePlayer: () => { key: string | null; status: string };
}

/** Makes a video smaller, or answers it as it is. */
type OptimizeVideo = (
  file: File,
  signal: AbortSignal,
  onProgress: (percent: number) => void,
) => Promise<File>;

interface ComposerPieces {
  RulesAgreeBar: ComponentType<{ orgId: string }> | null;
  OnboardingRunner: ComponentType<{ orgId: string; onClose: () => void }> | null;
  PollBuilderDialog: ComponentType<{ onSend: (poll: PollDefinition) => void; onClose: () => void }> | null;
  voice: VoicePiece | null;
  optimizeVideo: OptimizeVideo | null;
  AttachmentDraftList: typeof AttachmentDraftList;
  /** Shows the files of a conversation that are on their way. */
  TransferList: typeof TransferList;
}

export const PIECES: ComposerPieces = {
  RulesAgreeBar: null,
  OnboardingRunner: null,
  PollBuilderDialog: lazyDialog(() => import("../../media/drafts/poll-builder-dialog")),
  voice: {
    VoiceRecorder,
    pickVoiceRecordingMime,
    voiceMessageFileName,
    formatVoiceClock,
    longestRecording: LONGEST_RECORDING,
    voicePlayer,
    useVoicePlayer,
  },
  // Most messages have no video.
  optimizeVideo: async (...video) =>
    (await import("../../media/drafts/optimize-video")).optimizeVideo(...video),
  AttachmentDraftList,
  TransferList,
};
