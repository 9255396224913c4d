import type { WordyGame } from "./wordy-api";
import "./wordy-stats.css";

/** A bar without wins can still be seen. */
const SHORTEST = 8;

interface WordyStatsProps {
  stats: WordyGame["stats"];
  /** Shows how many tries the wins took. */
  bars: boolean;
}

export function WordyStats({ stats, bars }: WordyStatsProps) {
  const { played, won, streak, bestStreak, distribution } = stats;
  const share = played > 0 ? Math.round((won / played) * 100) : 0;
  const numbers = [
    [played, "played"],
    [`${share}%`, "won"],
    [streak, "streak"],
    [bestStreak, "best"],
  ] as const;
  const most = Math.max(1, ...distribution);
  return (
    <section className="wordy-stats" aria-label="Your stats">
      <ul>
        {numbers.map(([value, name]) => (
          <li key={name}>
            <strong>{value}</strong> {name}
          </li>
        ))}
      </ul>
      {bars && (
        <ol aria-label="Wins by tries">
          {distribution.map((wins, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its number of tries
            <li key={index}>
              {index + 1}
              <span style={{ width: `${Math.max(SHORTEST, (wins / most) * 100)}%` }}>{wins}</span>
            </li>
          ))}
        </ol>
      )}
    </section>
  );
}
