/** The signed-in app in miniature: shapes in place of words and people. */
import { Hash, Plus, Volume2 } from "lucide-react";

/**
 * The first entry is drawn as the open channel, and the pane's heading repeats "welcome" as a
 * literal, so the two have to change together. The names serve as React keys too and must differ
 * from each other.
 */
const CHANNELS = ["welcome", "general", "clips"];
/** Widths of the name and the text of each message, in percent of the pane. */
const MESSAGES = [
  [16, 62],
  [22, 44],
  [14, 71],
  [19, 36],
  [24, 55],
] as const;

/**
 * The whole picture is `aria-hidden`, so nothing in it may take focus or carry meaning. For a
 * message such as [16, 62] the name bar is 16% wide and the text bar 62%. The second number is
 * also the row's React key, so no two messages may share it, and the row's position picks its
 * class, from tone-0 to tone-4.
 */
export function LandingPreview() {
  return (
    <div className="preview" aria-hidden>
      <div className="preview-rail">
        <img src="/pipkin-96.webp" width={34} height={34} alt="" />
        <i className="preview-line" />
        <i className="preview-circle" />
        <i className="preview-circle" />
        <i className="preview-circle" />
        <span className="preview-circle">
          <Plus size={14} />
        </span>
      </div>
      <div className="preview-channels">
        <i className="preview-title" />
        <small>Text channels</small>
        {CHANNELS.map((channel, index) => (
          <span key={channel} className={index === 0 ? "open" : undefined}>
            <Hash size={14} />
            {channel}
          </span>
        ))}
        <small>Voice</small>
        <span>
          <Volume2 size={14} />
          Lounge
        </span>
      </div>
      <div className="preview-pane">
        <strong>
          <Hash size={14} />
          welcome
        </strong>
        {MESSAGES.map(([name, length], index) => (
          <div key={length} className="preview-message">
            <i className={`preview-dot tone-${index}`} />
            <i className="preview-name" style={{ width: `${name}%` }} />
            <i className="preview-text" style={{ width: `${length}%` }} />
          </div>
        ))}
        <i className="preview-composer" />
      </div>
    </div>
  );
}
