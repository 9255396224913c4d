/** How far somebody has come: the number of their level in a ring, which fills on the way to the next one. */
import "./level-ring.css";

const HIGHEST_COLOR = "#eab308";

/** One for each ten levels. */
const LEVEL_COLORS = [
  "#94a3b8",
  "#22c55e",
  "#14b8a6",
  "#0ea5e9",
  "#6366f1",
  "#a855f7",
  "#ec4899",
  "#ef4444",
  "#f97316",
  HIGHEST_COLOR,
] as const;

export function levelColor(level: number): string {
  const step = Math.floor((Math.max(1, level) - 1) / 10);
  return LEVEL_COLORS[step] ?? HIGHEST_COLOR;
}

interface LevelRingProps {
  level: number;
  size: number;
  /** From 0 to 1; a whole ring without it. */
  progress?: number;
  className?: string;
}

export function LevelRing({ level, size, progress = 1, className = "" }: LevelRingProps) {
  const width = Math.max(2, Math.round(size / 10));
  const radius = (size - width) / 2;
  const length = 2 * Math.PI * radius;
  const filled = length * Math.min(1, Math.max(0, progress));
  const circle = { cx: size / 2, cy: size / 2, r: radius, strokeWidth: width, fill: "none" };
  const name = `Level ${level}`;
  return (
    <span
      className={`level-ring ${className}`.trimEnd()}
      style={{ width: size, height: size, color: levelColor(level) }}
      role="img"
      aria-label={name}
      title={name}
    >
      <svg width={size} height={size} aria-hidden>
        <circle {...circle} stroke="var(--border)" />
        <circle
          {...circle}
          stroke="currentColor"
          strokeLinecap="round"
          strokeDasharray={`${filled} ${length}`}
          transform={`rotate(-90 ${size / 2} ${size / 2})`}
        />
      </svg>
      <span style={{ fontSize: Math.max(9, Math.round(size * 0.36)) }}>{level}</span>
    </span>
  );
}
