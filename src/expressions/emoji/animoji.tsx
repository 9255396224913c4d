/** An emoji sent on its own, large and moving. */
import { bareEmoji } from "../../../contract/text/emoji";
import { usePreferences } from "../../application/preferences/prefs";
import "./animoji.css";

/** The motion of each that has one, in the order in which they are offered. */
export const ANIMOJI_MOTIONS = {
  "❤️": "beat",
  "😂": "wobble",
  "👍": "bounce",
  "🎉": "wobble",
  "🔥": "beat",
  "👋": "wave",
  "😮": "bounce",
  "😢": "wobble",
  "🙏": "beat",
  "🥳": "bounce",
  "😍": "beat",
  "🤣": "wobble",
  "👏": "wave",
  "🚀": "bounce",
  "⭐": "spin",
  "🌸": "spin",
  "☕": "wobble",
  "🎂": "bounce",
  "💯": "beat",
  "😎": "bounce",
} as const;

const USUAL_SIZE = 96;
/** The square leaves room for the motion. */
const FILLED = 0.62;

function animojiMotionFor(emoji: string): string | null {
  const known = Object.entries(ANIMOJI_MOTIONS).find(([other]) => bareEmoji(other) === bareEmoji(emoji));
  return known?.[1] ?? null;
}

export function AnimojiView({ emoji, size = USUAL_SIZE }: { emoji: string; size?: number }) {
  const { animatedEmoji } = usePreferences();
  const motion = animatedEmoji ? animojiMotionFor(emoji) : null;
  return (
    <span
      className="animoji"
      style={{ width: size, height: size, fontSize: Math.round(FILLED * size) }}
      role="img"
      aria-label={`Animated emoji ${emoji}`}
    >
      <span className={motion ? `animoji-${motion}` : undefined}>{emoji}</span>
    </span>
  );
}
