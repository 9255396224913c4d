/** A screen that somebody in the call shares, as large as the window allows. */
import { LayoutGrid, Play } from "lucide-react";
import { type CSSProperties, useCallback, useEffect, useRef, useState } from "react";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { FullScreenButton } from "../../../application/ui/full-screen-button";
import { useText } from "../../../i18n/text";
import type { ScreenShareInfo } from "../../call-state";
import { attachShare } from "../../call-view";
import { watchShare } from "../../screen-shares";
import "./share-viewer.css";

interface ShareViewerProps {
  share: ScreenShareInfo;
  /** Hears whether the screen is higher than wide. */
  onShape: (isUpright: boolean) => void;
}

export function ShareViewer({ share, onShape }: ShareViewerProps) {
  const engine = useEngine();
  const text = useText();
  const figure = useRef<HTMLElement>(null);
  // Serves as the key of SharedScreen. A new epoch therefore unmounts the old video, detaches its
  // share and attaches a fresh element.
  const mediaEpoch = useAppState(({ call }) => call.mediaEpoch);
  const stats = useAppState(({ call }) => call.watchStats);
  // Width divided by height, handed to the stylesheet as --shape. Until the video reports its
  // size, 16:9 holds the place.
  const [shape, setShape] = useState(16 / 9);
  // Runs on loaded metadata and on each resize of the video, since a shared window can change its
  // shape midway. At 1080×1920 the shape becomes 0.5625 and onShape hears true; at 1920×1080 it is
  // about 1.78 and false. A square counts as not upright.
  const heedShape = ({ videoWidth, videoHeight }: HTMLVideoElement) => {
    // Without a picture both sizes are 0, and dividing them would put NaN into the style. The last
    // good shape stays instead.
    if (videoWidth === 0 || videoHeight === 0) return;
    setShape(videoWidth / videoHeight);
    onShape(videoHeight > videoWidth);
  };
  return (
    <div className="share-viewer">
      <figure ref={figure} style={{ "--shape": shape } as CSSProperties}>
        <figcaption>
          <span className="tag live">{text("live_sharing_short")}</span>
          <strong>
            <bdi>{share.name}</bdi> is sharing their screen
          </strong>
          <small dir="ltr">{stats && `${stats.width}×${stats.height} · ${stats.fps} fps`}</small>
          <button
            type="button"
            className="icon-button"
            aria-label="Stop watching and show the people"
            onClick={() => watchShare(engine, null)}
          >
            <LayoutGrid size={18} aria-hidden />
          </button>
          {document.fullscreenEnabled && <FullScreenButton of={figure} />}
        </figcaption>
        {share.ready ? (
          <SharedScreen key={mediaEpoch} shareKey={share.key} onShape={heedShape} />
        ) : (
          <p className="share-viewer-waiting">Waiting for {share.name}'s screen…</p>
        )}
      </figure>
    </div>
  );
}

/**
 * Here onShape hands over the video element itself; the viewer above turns it into a ratio and a
 * yes or no for its own caller.
 */
interface SharedScreenProps {
  shareKey: string;
  onShape: (video: HTMLVideoElement) => void;
}

/**
 * Ties one video element to one share for as long as it is mounted. If the browser refuses to play
 * it unasked, a button lets the user start it by hand.
 */
function SharedScreen({ shareKey, onShape }: SharedScreenProps) {
  const engine = useEngine();
  const video = useRef<HTMLVideoElement>(null);
  const [isRefused, setRefused] = useState(false);
  // The empty dependency list keeps this function the same between renders. The effect below
  // depends on it, so a new one each time would detach and attach the share on every render.
  const play = useCallback(async () => {
    try {
      await video.current?.play();
      // Reached once playback has begun, so the button goes away after a successful press.
      setRefused(false);
    } catch (error) {
      // Anything else only says that the picture has changed meanwhile.
      if (error instanceof DOMException && error.name === "NotAllowedError") setRefused(true);
    }
  }, []);
  // Attaching comes before playing, because play() needs the element to have its source. The
  // returned detach runs on unmount and before the effect repeats for another engine or share key.
  useEffect(() => {
    if (!video.current) return;
    const detach = attachShare(engine, shareKey, video.current);
    void play();
    return detach;
  }, [engine, shareKey, play]);
  return (
    <div className="share-viewer-screen">
      <video
        ref={video}
        autoPlay
        playsInline
        muted
        onLoadedMetadata={({ currentTarget }) => onShape(currentTarget)}
        onResize={({ currentTarget }) => onShape(currentTarget)}
      />
      {isRefused && (
        <button type="button" className="button" onClick={() => void play()}>
          <Play size={16} aria-hidden />
          Play shared screen
        </button>
      )}
    </div>
  );
}
