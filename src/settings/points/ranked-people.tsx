/** The people of a leaderboard: the first three on their steps, the others in a list. Each opens their profile. */
import type { MouseEvent } from "react";
import { openProfile } from "../../application/navigation/shell-dialogs";
import { useAppState } from "../../application/state/engine-context";
import { StyledAvatar } from "../../people/look/user-avatar";
import { formatMetricValue, LEADERBOARD_TEXTS } from "./leaderboard-texts";
import type { LeaderboardEntry, LeaderboardMetric } from "./leaderboards-api";
import { MetricIcon } from "./metric-icon";
import { RankMedal } from "./rank-medal";
import "./ranked-people.css";

interface RankedProps {
  metric: LeaderboardMetric;
  entries: readonly LeaderboardEntry[];
}

/**
 * Undefined while the state has no own account; then no entry matches and nobody is marked as
 * "You".
 */
function useOwnId(): string | undefined {
  return useAppState(({ me }) => me?.userId);
}

/**
 * Hands on where the click was, so the profile can open near it. Both the podium and the list go
 * through here.
 */
function openEntry({ user }: LeaderboardEntry, { clientX: x, clientY: y }: MouseEvent): void {
  openProfile({ userId: user.id, name: user.displayName, near: { x, y } });
}

/**
 * Turns an entry's user into the avatar's props in one place, so the podium at 80 and the list at
 * 38 differ in nothing but size.
 */
function LeaderboardAvatar({ entry: { user }, size }: { entry: LeaderboardEntry; size: number }) {
  return (
    <StyledAvatar
      userId={user.id}
      name={user.displayName}
      colorIndex={user.avatarColor}
      photoRev={user.photoRev}
      media={user.avatarMedia}
      decoration={user.decoration}
      size={size}
    />
  );
}

/**
 * Draws the entries it is given in their order, without sorting them or stopping at three;
 * choosing who stands here is the caller's part.
 */
export function Podium({ metric, entries }: RankedProps) {
  const ownId = useOwnId();
  return (
    <section className="podium" aria-label="Top three people">
      {entries.map((entry) => {
        // The rank comes from the entry and not from its position, because ties repeat it: three
        // people can be 1, 1 and 3.
        const { rank, user, value } = entry;
        const score = formatMetricValue(metric, value);
        // The label replaces the button's contents for screen readers, so rank, name and score are
        // said once and in order, as in "Rank 1, Ada, Level 9". A detail that is added inside must
        // go into the label too if it is to be heard.
        return (
          <button
            key={user.id}
            type="button"
            className={user.id === ownId ? "own" : undefined}
            aria-label={`Rank ${rank}, ${user.displayName}, ${score}`}
            onClick={(event) => openEntry(entry, event)}
          >
            <RankMedal rank={rank} />
            <LeaderboardAvatar entry={entry} size={80} />
            <strong dir="auto">{user.displayName}</strong>
            <small>
              <bdi>@{user.username}</bdi>
              {user.id === ownId && " · You"}
            </small>
            <span>{score}</span>
            <span className="podium-step">
              <MetricIcon metric={metric} size={18} />
              {rank}
            </span>
          </button>
        );
      })}
    </section>
  );
}

/**
 * Takes the same props as the podium, but its buttons have no label of their own: their contents
 * are what is read out. The heading row is hidden from screen readers, being only column titles
 * for the eye.
 */
export function RankedPeople({ metric, entries }: RankedProps) {
  const ownId = useOwnId();
  return (
    <div className="settings-card ranked-people">
      <div className="ranked-people-head" aria-hidden>
        <span>RANK / PERSON</span>
        <span>{LEADERBOARD_TEXTS[metric].label.toUpperCase()}</span>
      </div>
      <ol aria-label="Ranked people">
        {entries.map((entry) => {
          const { rank, user, value } = entry;
          // The item's value gives the ordered list its real number. Left to count by itself, it
          // would start at 1 and tell two people who share rank 4 apart. The key is the user's id
          // for the same reason, as a rank can occur twice.
          return (
            <li key={user.id} value={rank}>
              <button
                type="button"
                className={user.id === ownId ? "own" : undefined}
                onClick={(event) => openEntry(entry, event)}
              >
                <span className="ranked-people-rank">{rank}</span>
                <LeaderboardAvatar entry={entry} size={38} />
                <span className="two-lines">
                  <strong dir="auto">{user.displayName}</strong>
                  <small>
                    <bdi>@{user.username}</bdi>
                  </small>
                </span>
                {user.id === ownId && <span className="tag">You</span>}
                <span className="ranked-people-value">{formatMetricValue(metric, value)}</span>
              </button>
            </li>
          );
        })}
      </ol>
    </div>
  );
}
