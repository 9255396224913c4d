/** What other areas bring into the composer. The entries of a piece show once it stands here. */
import type { ComponentType } from "react";
import type { PollDefinition } from "../../application/messages/message-payload";
import { PlainDraftList, PlainTransferList } from "./plain-file-lists";

export interface VoiceRecording {
  blob: Blob;
  mime: string;
  durationMs: number;
}

/** Records from the microphone. It calls its argument when the longest recording is reached, and goes on. */
interface VoiceRecorder {
  readonly elapsedMs: number;
  start(): Promise<void>;
  /** Null when the recording is too short to keep. */
  stop(): Promise<VoiceRecording | null>;
  cancel(): void;
}

export interface VoicePiece {
  VoiceRecorder: new (onLimit: () => void) => VoiceRecorder;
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

/** Shows the files that wait to be sent. */
type DraftList = ComponentType<{
  files: readonly File[];
  disabled: boolean;
  onRemove: (index: number) => void;
}>;

interface ComposerPieces {
  RulesAgreeBar: ComponentType<{ orgId: string }> | null;
  OnboardingRunner: ComponentType<{ orgId: string; onClose: () => void }> | null;
  PollBuilderDialog: ComponentType<{ onSend: (poll: PollDefinition) => void; onClose: () => void }> | null;
  voice: VoicePiece | null;
  optimizeVideo: OptimizeVideo | null;
  AttachmentDraftList: DraftList;
  /** Shows the files of a conversation that are on their way. */
  TransferList: ComponentType<{ conversationId: string }>;
}

export const PIECES: ComposerPieces = {
  RulesAgreeBar: null,
  OnboardingRunner: null,
  PollBuilderDialog: null,
  voice: null,
  optimizeVideo: null,
  AttachmentDraftList: PlainDraftList,
  TransferList: PlainTransferList,
};
