import { useId } from "react";

/** A flame with a spark at its heart. */
export function EmberIcon({ size = 24, className }: { size?: number; className?: string }) {
  // Several stand on one screen, and each paints with its own colours.
  const paint = useId();
  return (
    <svg className={className} width={size} height={size} viewBox="0 0 32 36" fill="none" aria-hidden>
      <linearGradient id={paint} x1="0" y1="1" x2="0" y2="0">
        <stop stopColor="#ff703b" />
        <stop offset="1" stopColor="#ffd178" />
      </linearGradient>
      <path
        fill={`url(#${paint})`}
        d="M17 2c1 7 11 11 11 21a12 12 0 0 1-24 0c0-5 3-8 5-11 1 3 2 5 4 6 3-5 4-10 4-16Z"
      />
      <path fill="#fff0b8" d="m16 19 5 6.5-5 6.5-5-6.5Z" />
      <path stroke="#ffbb64" strokeWidth="2" strokeLinecap="round" d="m5 5 1.5 2.5M27 7l-1.5 2" />
    </svg>
  );
}
