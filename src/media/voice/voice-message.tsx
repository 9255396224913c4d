/** A voice message: heard in its place, while one reads on. */
import { LoaderCircle, Pause, Play } from "lucide-react";
import { useEffect, useId, useState } from "react";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { Slider } from "../../application/ui/forms/slider";
import { AttachmentRow, PlayButton } from "../views/attachment-row";
import { FileAttachment } from "../views/file-attachment";
import { useAttachmentUrl } from "../views/use-attachment-url";
import { useVoicePlayer, type VoicePlaybackState, voicePlayer } from "./voice-playback";
import { clampVoiceDuration, formatVoiceClock } from "./voice-rules";
import "./voice-message.css";

/**
 * Holds no playback state of its own: the shared player keeps status, place and speed under this
 * view's key, and a click or a moved slider goes back to that player.
 */
export function VoiceMessage({ file }: { file: AttachmentRef }) {
  // The id of the file alone wouldn't do: the same file shown in two places needs two keys, so
  // that only the clicked one appears to play.
  const key = `${file.id} ${useId()}`;
  // Raised by the first click and not lowered again, so the address stays wanted after a pause.
  const [isWanted, setWanted] = useState(false);
  const { url, error } = useAttachmentUrl(file, isWanted);
  const player = useVoicePlayer();
  // While another message holds the player, this one shows as idle and without that one's failure;
  // the speed is still taken over, since it is shared.
  const { status, rate, failed } =
    player.key === key ? player : { ...player, status: "idle" as const, failed: null };
  const positionMs = voicePlayer.positionOf(key);
  // An address that arrives after the click starts the waiting message; `provide` ignores it when
  // nobody waits. A failed address gives the player up, or it would stay at "loading".
  useEffect(() => {
    if (url) voicePlayer.provide(key, url);
    if (error) voicePlayer.release(key);
  }, [key, url, error]);
  // Kept apart from the effect above so that its cleanup depends on the key alone. With `url`
  // among the dependencies, a new address would stop the sound.
  useEffect(() => () => voicePlayer.release(key), [key]);
  if (error) return <FileAttachment file={file} error={error} />;

  const duration = clampVoiceDuration(file.durationMs);
  const seconds = Math.round(duration / 1000);
  const isPlaying = status === "playing";
  // A message that was moved but not yet played also counts as begun, so its clock reads "0:05 /
  // 1:00" after a jump to 5000 of 60000 ms.
  const hasBegun = status !== "idle" || positionMs > 0;
  const length = formatVoiceClock(duration);
  // On the first click `url` is usually still null: the player then goes to "loading", and the
  // effect above hands the address over later.
  const toggle = () => {
    setWanted(true);
    voicePlayer.toggle(key, url);
  };
  return (
    <AttachmentRow
      soundId={file.id}
      label={`Voice message, ${seconds} seconds`}
      note={
        failed && (
          <p className="attachment-row-note failed" role="alert">
            {failed}
          </p>
        )
      }
    >
      <PlayButton
        label={isPlaying ? "Pause voice message" : `Play voice message, ${seconds} seconds`}
        isPlaying={isPlaying}
        icon={<PlayIcon status={status} />}
        onClick={toggle}
      />
      <Slider
        label="Position"
        value={Math.min(positionMs, Math.max(1, duration))}
        max={Math.max(1, duration)}
        keyStep={1000}
        valueText={`${Math.round(positionMs / 1000)} seconds of ${seconds} seconds`}
        disabled={!url}
        onValue={(ms) => voicePlayer.seek(key, ms)}
      />
      <time>{hasBegun ? `${formatVoiceClock(positionMs)} / ${length}` : length}</time>
      {status !== "idle" && (
        <button
          type="button"
          className="voice-message-rate"
          aria-label={`Playback speed ${rate} times. Change speed`}
          onClick={() => voicePlayer.cycleRate()}
        >
          {rate}×
        </button>
      )}
    </AttachmentRow>
  );
}

function PlayIcon({ status }: Pick<VoicePlaybackState, "status">) {
  if (status === "loading") return <LoaderCircle className="forms-spinner" size={16} aria-hidden />;
  const Icon = status === "playing" ? Pause : Play;
  return <Icon size={16} aria-hidden />;
}
