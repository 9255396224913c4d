/** A video in the viewer, with controls of the app's own look. */
import { Pause, Play, Volume2, VolumeX } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { Slider } from "../../application/ui/forms/slider";
import { FullScreenButton } from "../../application/ui/full-screen-button";
import { useKeyDown } from "../../application/ui/use-key-down";
import { formatMinutesSeconds } from "./attachment-kinds";
import { useMediaClock } from "./media-clock";
import "./video-player.css";

interface VideoPlayerProps {
  url: string;
  name: string;
  /** In milliseconds, as the message tells it. */
  durationMs?: number;
}

/**
 * The `video` element, the space key, the button and the slider all work through one clock, so
 * `toggle` and `seek` act on the same element. `media` and `events` must therefore both stay on
 * that element.
 */
export function VideoPlayer({ url, name, durationMs }: VideoPlayerProps) {
  // Serves two ends: it takes the focus after mounting, for which the `div` needs its `tabIndex`
  // of -1, and it is what the full screen button gets, so that the controls are inside it along
  // with the video.
  const player = useRef<HTMLDivElement>(null);
  const [hasFailed, setFailed] = useState(false);
  const { media, events, isPlaying, time, duration, toggle, seek } =
    useMediaClock<HTMLVideoElement>(durationMs);
  useSpaceKey(toggle);
  // Runs once, after mounting. Focus that is already somewhere else, on an element without
  // `data-autofocus`, is left where it is.
  useEffect(() => {
    // Otherwise the space bar would press the button that has the focus from the start, which closes the viewer.
    if (document.activeElement?.hasAttribute("data-autofocus")) player.current?.focus();
  }, []);
  // This return must stay below all the hooks, or their order would change when the video fails.
  // The failure lasts as long as the component does.
  if (hasFailed) {
    return (
      <p className="media-viewer-problem" role="alert">
        Vantro cannot play this video's codec. Download the original to play it in another app.
      </p>
    );
  }
  const clock = [time, duration].map(formatMinutesSeconds);
  const PlayIcon = isPlaying ? Pause : Play;
  return (
    <div ref={player} className="video-player" tabIndex={-1}>
      <video
        ref={media}
        src={url}
        aria-label={name}
        autoPlay
        playsInline
        {...events}
        onClick={toggle}
        onError={() => setFailed(true)}
      />
      <div className="media-viewer-controls video-player-controls">
        <button
          type="button"
          className="icon-button"
          aria-label={isPlaying ? "Pause" : "Play"}
          onClick={toggle}
        >
          <PlayIcon size={18} aria-hidden />
        </button>
        <time>{clock.join(" / ")}</time>
        <Slider
          label="Position"
          value={time}
          max={Math.max(duration, time)}
          step={0.1}
          keyStep={1}
          valueText={clock.join(" of ")}
          onValue={seek}
        />
        <Volume media={media} />
        <FullScreenButton of={player} />
      </div>
    </div>
  );
}

/** Buttons take the key for themselves. */
function useSpaceKey(toggle: () => void): void {
  useKeyDown((event) => {
    // `closest` also finds a button around the target, such as when the event comes from something
    // inside it. A focused button reacts to the space bar itself, so toggling here too could undo
    // its press.
    const isTaken = event.target instanceof Element && event.target.closest("input, textarea, button, .menu");
    if (event.key !== " " || event.defaultPrevented || isTaken) return;
    // The space bar would otherwise scroll the page.
    event.preventDefault();
    toggle();
  });
}

/**
 * The volume is kept in state for drawing and written to the element through the clock's ref.
 */
function Volume({ media }: { media: { current: HTMLVideoElement | null } }) {
  const [volume, setVolume] = useState(1);
  const [isMuted, setMuted] = useState(false);
  // Loudness and muting change together. Muting at 0.4 keeps 0.4 in state while the slider shows
  // 0, so unmuting brings 0.4 back. Dragging to 0 also mutes, and the button then calls `change(1,
  // false)`, as returning to 0 would stay silent.
  const change = (next: number, muted: boolean) => {
    setVolume(next);
    setMuted(muted);
    if (media.current) Object.assign(media.current, { volume: next, muted });
  };
  const Icon = isMuted ? VolumeX : Volume2;
  return (
    <>
      <button
        type="button"
        className="icon-button"
        aria-label={isMuted ? "Unmute" : "Mute"}
        onClick={() => change(isMuted && volume === 0 ? 1 : volume, !isMuted)}
      >
        <Icon size={18} aria-hidden />
      </button>
      <span className="video-player-volume">
        <Slider
          label="Volume"
          value={isMuted ? 0 : volume}
          max={1}
          step={0.05}
          valueText={`${Math.round((isMuted ? 0 : volume) * 100)}%`}
          onValue={(next) => change(next, next === 0)}
        />
      </span>
    </>
  );
}
