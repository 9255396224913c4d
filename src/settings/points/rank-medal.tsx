/*
 * Draws a medal with somebody's rank on it.
 */
import "./rank-medal.css";

/** Gold, silver, and one for all the others. */
export function RankMedal({ rank }: { rank: number }) {
  // Only the class is capped: rank 7 looks like rank 3, while the number and the label still say
  // 7.
  return (
    <span className={`rank-medal rank-${Math.min(rank, 3)}`} role="img" aria-label={`Rank ${rank}`}>
      <svg width={34} height={42} viewBox="0 0 34 42" fill="currentColor" aria-hidden>
        <path d="M8 0h7l4 14h-7ZM26 0h-7l-4 14h7Z" opacity="0.55" />
        <path d="m17 10 13 7.5v15L17 40 4 32.5v-15Z" />
        <path d="m17 14 9.5 5.5v11L17 36l-9.5-5.5v-11Z" fill="none" stroke="var(--ground)" opacity="0.5" />
      </svg>
      <span>{rank}</span>
    </span>
  );
}
