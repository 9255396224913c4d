/** A GIF that somebody has sent. It comes through the service, so that its provider never learns who looks at it. */
import type { RichGif } from "../../../contract/messages/message-payload";
import { useEngine } from "../../application/state/engine-context";
import { useAsyncData } from "../../application/ui/data/async-data";
import { loadGifMedia } from "../../expressions/gifs/gifs";
import { MotionAwareImage } from "../../expressions/motion-aware-image";
import "./message-gif.css";

const LARGEST_WIDTH = 320;

export function MessageGif({ gif: { url, title, width, height } }: { gif: RichGif }) {
  const engine = useEngine();
  const { data: source, loading } = useAsyncData(() => loadGifMedia(engine, url), [engine, url]);
  const name = title || "GIF";
  if (!source && !loading) {
    return (
      <a href={url} target="_blank" rel="noopener noreferrer">
        {name}
      </a>
    );
  }
  const shownWidth = Math.min(LARGEST_WIDTH, width);
  const maxHeight = Math.max(1, Math.round((shownWidth * height) / width));
  return (
    <div
      className="message-gif"
      style={{ width: shownWidth, maxHeight, aspectRatio: `${width} / ${height}` }}
    >
      {source ? <MotionAwareImage src={source} alt={name} /> : <span className="skeleton" />}
      <span className="message-gif-badge" aria-hidden>
        GIF
      </span>
    </div>
  );
}
