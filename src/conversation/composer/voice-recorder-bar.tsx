/** Records a voice message in place of the text field, lets the user hear it, and sends it. */
import { ArrowUp, LoaderCircle, Pause, Play, Square, Trash2, X } from "lucide-react";
import { type ReactNode, useEffect, useEffectEvent, useId, useReducer, useRef, useState } from "react";
import { errorMessageOr } from "../../application/readable-error";
import { RefusedDeviceError } from "../../application/refused-device";
import { DesktopSettingsButton } from "../../application/ui/links/desktop-settings-button";
import { useVoicePlayer, voicePlayer } from "../../media/voice/voice-playback";
import { VoiceRecorder, type VoiceRecording } from "../../media/voice/voice-recorder";
import { formatVoiceClock, LONGEST_RECORDING } from "../../media/voice/voice-rules";
import type { VoiceDraftPlace } from "./voice-drafts";
import "./voice-recorder-bar.css";

const CLOCK_TICK = 250;

type Phase = { kind: "starting" | "recording" } | { kind: "error"; text: string; isRefused?: boolean };

interface VoiceRecorderBarProps extends VoiceDraftPlace {
  /** Answers whether it went out. */
  onSend: (recording: VoiceRecording) => Promise<boolean>;
  onClose: () => void;
}

export function VoiceRecorderBar(props: VoiceRecorderBarProps) {
  const { draft } = props;
  return draft ? <HeardBar {...props} {...draft} /> : <RecordingBar {...props} />;
}

function RecordingBar({ keep, onClose }: VoiceRecorderBarProps) {
  const { phase, elapsed, stop, cancel } = useRecording(keep);
  if (phase.kind === "error") {
    return (
      <div className="voice-recorder-bar">
        <p role="alert">{phase.text}</p>
        {phase.isRefused && <DesktopSettingsButton part="permissions" />}
        <button type="button" className="button secondary small" onClick={onClose}>
          Close
        </button>
      </div>
    );
  }
  const isStarting = phase.kind === "starting";
  const clock = `${formatVoiceClock(elapsed)} / ${formatVoiceClock(LONGEST_RECORDING)}`;
  return (
    <div className="voice-recorder-bar">
      <button
        type="button"
        className="icon-button"
        aria-label="Cancel recording"
        onClick={() => {
          cancel();
          onClose();
        }}
      >
        <X size={20} aria-hidden />
      </button>
      <span className="voice-recorder-bar-dot" />
      <p>
        {isStarting && <LoaderCircle className="forms-spinner" size={16} aria-hidden />}
        {isStarting ? " Starting…" : <time>{clock}</time>}
      </p>
      <button
        type="button"
        className="button secondary small"
        // biome-ignore lint/a11y/noAutofocus: whoever has begun it stops it next
        autoFocus
        // Not "disabled": its neighbour would get the focus, where the next key throws the recording away.
        aria-disabled={isStarting || undefined}
        onClick={stop}
      >
        <Square size={14} aria-hidden />
        Stop
      </button>
    </div>
  );
}

/** What was said until the user looks elsewhere is a recording, too. */
function useRecording(keep: VoiceDraftPlace["keep"]) {
  const [phase, setPhase] = useState<Phase>({ kind: "starting" });
  const [, tick] = useReducer((ticks: number) => ticks + 1, 0);
  const recorder = useRef<VoiceRecorder>(null);
  const isRecording = phase.kind === "recording";

  const begin = useEffectEvent((started: VoiceRecorder) => {
    recorder.current = started;
    setPhase({ kind: "recording" });
    keep("speaking");
  });
  const stop = async () => {
    const running = recorder.current;
    if (!running) return;
    // The limit, the button and a hidden window may all ask for it.
    recorder.current = null;
    const recording = await running.stop();
    keep(recording && { recording, isSending: false });
    if (!recording) setPhase({ kind: "error", text: "Too short to send. Hold on a little longer." });
  };
  const stopRecording = useEffectEvent(() => void stop());
  const cancel = () => {
    recorder.current?.cancel();
    recorder.current = null;
    keep(null);
  };

  useEffect(() => {
    const made = new VoiceRecorder(() => stopRecording());
    let isOpen = true;
    const start = async () => {
      try {
        await made.start();
        if (!isOpen) return made.cancel();
        begin(made);
      } catch (error) {
        const text = errorMessageOr(error, "Recording couldn't start.");
        setPhase({ kind: "error", text, isRefused: error instanceof RefusedDeviceError });
      }
    };
    void start();
    return () => {
      isOpen = false;
      stopRecording();
      made.cancel();
    };
  }, []);

  useEffect(() => {
    if (!isRecording) return;
    const stopWhenHidden = () => {
      if (document.visibilityState === "hidden") stopRecording();
    };
    const timer = setInterval(tick, CLOCK_TICK);
    document.addEventListener("visibilitychange", stopWhenHidden);
    return () => {
      clearInterval(timer);
      document.removeEventListener("visibilitychange", stopWhenHidden);
    };
  }, [isRecording]);
  return { phase, elapsed: recorder.current?.elapsedMs ?? 0, stop: () => void stop(), cancel };
}

interface HeardBarProps extends VoiceRecorderBarProps {
  recording: VoiceRecording;
  isSending: boolean;
}

function HeardBar({ recording, isSending, keep, onSend, onClose }: HeardBarProps) {
  const send = async () => {
    keep({ recording, isSending: true });
    if (await onSend(recording)) close();
    else keep({ recording, isSending: false });
  };
  const close = () => {
    keep(null);
    onClose();
  };
  return (
    <RecordedBar recording={recording} isSending={isSending} onDelete={close}>
      <button
        type="button"
        className="icon-button go"
        aria-label="Send voice message"
        disabled={isSending}
        onClick={() => void send()}
      >
        <ArrowUp size={20} aria-hidden />
      </button>
    </RecordedBar>
  );
}

interface RecordedBarProps extends Pick<HeardBarProps, "recording" | "isSending"> {
  onDelete: () => void;
  /** What else can be done with it. */
  children: ReactNode;
}

/** A recording to be heard before anybody else does. */
function RecordedBar({ recording, isSending, onDelete, children }: RecordedBarProps) {
  const { blob, durationMs } = recording;
  const key = useId();
  const [url, setUrl] = useState<string | null>(null);
  const player = useVoicePlayer();
  const isPlaying = player.key === key && player.status === "playing";
  useEffect(() => {
    const made = URL.createObjectURL(blob);
    setUrl(made);
    return () => {
      voicePlayer.release(key);
      URL.revokeObjectURL(made);
    };
  }, [blob, key]);

  const playLabel = `Play voice message, ${Math.round(durationMs / 1000)} seconds`;
  return (
    <div className="voice-recorder-bar">
      <button
        type="button"
        className="icon-button"
        aria-label="Delete voice message"
        disabled={isSending}
        onClick={onDelete}
      >
        <Trash2 size={20} aria-hidden />
      </button>
      <button
        type="button"
        className="icon-button"
        aria-label={isPlaying ? "Pause" : playLabel}
        onClick={() => url && voicePlayer.toggle(key, url)}
      >
        {isPlaying ? <Pause size={20} aria-hidden /> : <Play size={20} aria-hidden />}
      </button>
      <p>
        <time>{formatVoiceClock(durationMs)}</time>
      </p>
      {children}
    </div>
  );
}
