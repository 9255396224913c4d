/** A video or a sound in a message. Nothing of it is loaded before somebody wants to see or hear it. */
import { LoaderCircle, Music, Pause, Play } from "lucide-react";
import { useState } from "react";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { Slider } from "../../application/ui/forms/slider";
import { formatByteSize } from "../../i18n/numbers";
import { safeAttachmentName } from "../file-names";
import { formatMinutesSeconds, isVideoAttachment } from "./attachment-kinds";
import { AttachmentButton, AttachmentRow, PlayButton } from "./attachment-row";
import { FileAttachment } from "./file-attachment";
import { tileStyle } from "./image-attachment";
import { useMediaClock } from "./media-clock";
import { useMediaViewer } from "./open-viewer";
import { PreviewPicture, usePicturePreview } from "./picture-tile";
import { useAttachmentUrl } from "./use-attachment-url";
import "./playable-attachment.css";

const UNPLAYABLE = "Vantro cannot play this file. Download the original.";

/**
 * Nothing is fetched at first because `isWanted` starts false. `onPlay` sets it,
 * `useAttachmentUrl` then loads the file, and the view below swaps its play button for a player
 * once `url` is there. Nothing here sets the flag back, so the file is held until this component
 * goes away or shows another file.
 */
export function PlayableAttachment({ file }: { file: AttachmentRef }) {
  const [isWanted, setWanted] = useState(false);
  const [isUnplayable, setUnplayable] = useState(false);
  const { url, error, loading } = useAttachmentUrl(file, isWanted);
  // A failed load and a file that the browser refuses to play end in the same plain row. The
  // loading error comes first because it tells more. `isUnplayable` isn't reset here, so the row
  // stays once playing has failed.
  const problem = error ?? (isUnplayable ? UNPLAYABLE : null);
  if (problem) return <FileAttachment file={file} error={problem} />;
  // Both views are components of the module, so the choice has the same identity in each render
  // and their state survives. A component made in here would be mounted anew each time, which
  // would restart what is playing.
  const View = isVideoAttachment(file) ? Video : Sound;
  return (
    <View
      file={file}
      url={url}
      isLoading={loading}
      onPlay={() => setWanted(true)}
      onFail={() => setUnplayable(true)}
    />
  );
}

/**
 * The views don't load the file themselves: they show what the parent knows and report back
 * through the two callbacks.
 */
interface PlayableProps {
  file: AttachmentRef;
  /** Once it has been loaded. */
  url: string | null;
  isLoading: boolean;
  onPlay: () => void;
  onFail: () => void;
}

/**
 * There are two ways to play: the large button opens the viewer, and the small one calls `onPlay`
 * to load the video into this very place. The hooks stand above the branch on `url`, since React
 * needs them in the same order before and after the swap.
 */
function Video({ file, url, isLoading, onPlay, onFail }: PlayableProps) {
  const preview = usePicturePreview(file);
  const viewer = useMediaViewer(file);
  const name = safeAttachmentName(file.name);
  const size = formatByteSize(file.size);
  // The player takes the tile's place with the same `tileStyle`. It starts by itself because the
  // click on "Play inline" has already asked for it.
  if (url) {
    return (
      <span className="picture-tile" style={tileStyle(file)}>
        {/* biome-ignore lint/a11y/useMediaCaption: people send videos without captions */}
        <video
          className="playable-attachment-video"
          data-file={file.id}
          src={url}
          aria-label={`Inline video ${name}`}
          controls
          playsInline
          autoPlay
          preload="metadata"
          onError={onFail}
        />
      </span>
    );
  }
  // The message tells milliseconds and the formatter takes seconds, so 65000 goes in as 65.
  // Without a duration this is null, and `filter(Boolean)` below leaves the size alone, with no
  // separator before it.
  const length = file.durationMs === undefined ? null : formatMinutesSeconds(file.durationMs / 1000);
  // The two buttons are siblings, as HTML allows no button inside another. A preview that has
  // failed or is waiting is left out, so that its icon doesn't stand beneath the play mark.
  return (
    <span className="picture-tile" style={tileStyle(file)}>
      <button
        ref={preview.place}
        type="button"
        className="picture-tile-open"
        aria-label={`Play video ${name}, ${size}`}
        onClick={viewer.open}
      >
        {!preview.error && !preview.isWaiting && <PreviewPicture preview={preview} name={name} />}
        <span className="playable-attachment-mark">
          <Play size={24} aria-hidden />
        </span>
        <span className="playable-attachment-name">
          <span dir="auto">{name}</span>
          <small>{[length, size].filter(Boolean).join(" · ")}</small>
        </span>
      </button>
      <button
        type="button"
        className="playable-attachment-inline"
        aria-label={`Play ${name} inline`}
        disabled={isLoading}
        onClick={onPlay}
      >
        {isLoading ? "Loading video…" : "Play inline"}
      </button>
      {viewer.own}
    </span>
  );
}

/**
 * A row with one button until the sound is loaded. The clock is used in `SoundPlayer`, not here,
 * because its hook would otherwise follow an early return and break React's order of hooks.
 */
function Sound({ file, url, isLoading, onPlay, onFail }: PlayableProps) {
  const name = safeAttachmentName(file.name);
  const size = formatByteSize(file.size);
  if (url) return <SoundPlayer file={file} url={url} onFail={onFail} />;
  return (
    <AttachmentRow soundId={file.id}>
      <AttachmentButton
        label={`Play ${name}, ${size}`}
        icon={
          isLoading ? (
            <LoaderCircle className="forms-spinner" size={20} aria-hidden />
          ) : (
            <Music size={20} aria-hidden />
          )
        }
        title={name}
        detail={isLoading ? "Loading…" : `${size} · play here`}
        disabled={isLoading}
        onClick={onPlay}
      />
    </AttachmentRow>
  );
}

/**
 * The clock works through the `audio` element: `media` is its ref and `events` its handlers, so
 * both must be on the same element. `time` and `duration` are seconds. If the duration says 10 and
 * playing gets to 12, the slider's `max` becomes 12, which keeps the value within its range.
 */
function SoundPlayer({ file, url, onFail }: { file: AttachmentRef; url: string; onFail: () => void }) {
  const { media, events, isPlaying, time, duration, toggle, seek } = useMediaClock<HTMLAudioElement>(
    file.durationMs,
  );
  const name = safeAttachmentName(file.name);
  const clock = [time, duration].map(formatMinutesSeconds);
  const Icon = isPlaying ? Pause : Play;
  return (
    <AttachmentRow
      soundId={file.id}
      label={name}
      note={
        <p className="attachment-row-note ellipsis" dir="auto">
          {name}
        </p>
      }
    >
      <audio ref={media} src={url} autoPlay {...events} onError={onFail} />
      <PlayButton
        label={isPlaying ? `Pause ${name}` : `Play ${name}`}
        isPlaying={isPlaying}
        icon={<Icon size={16} aria-hidden />}
        onClick={toggle}
      />
      <Slider
        label="Position"
        value={time}
        max={Math.max(duration, time)}
        step={0.1}
        keyStep={1}
        valueText={clock.join(" of ")}
        onValue={seek}
      />
      <time>{clock.join(" / ")}</time>
    </AttachmentRow>
  );
}
