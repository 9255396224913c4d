/** The badges that one has and those that are still to come; a chosen one tells its story. */
import { Check, Lock } from "lucide-react";
import { useState } from "react";
import { ServicePicture } from "../../application/ui/pictures/service-picture";
import { formatDate } from "../../i18n/dates";
import { formatCount } from "../../i18n/numbers";
import { buildPinImageUrl } from "../../people/profile/profile-pins";
import type { Achievement } from "./points-api";
import "./achievements-grid.css";

/**
 * Shows the medals with the story of the chosen one below. Pressing a medal chooses it and
 * pressing the same one again clears the choice, so at most one is pressed at a time.
 */
export function AchievementsGrid({ achievements }: { achievements: readonly Achievement[] }) {
  // Holds the id and not the achievement itself, so the story shows the new progress when a fresh
  // list arrives.
  const [selectedId, setSelectedId] = useState<string | null>(null);
  // Undefined when nothing is chosen, and also when the chosen id is no longer in the list; the
  // prompt takes the place of the story in both cases.
  const selected = achievements.find(({ id }) => id === selectedId);
  return (
    <section className="settings-card titled" aria-label="Achievement collection">
      <header className="described">
        <div>
          <h3>Your badge collection</h3>
          <p className="faint">Little symbols. Real milestones. Earned badges appear on your profile.</p>
        </div>
        <span className="faint">
          {countEarned(achievements)} / {achievements.length} unlocked
        </span>
      </header>
      {achievements.length === 0 && (
        <p className="faint">Your achievement collection will appear when the server finishes syncing.</p>
      )}
      <div className="achievements-grid">
        {achievements.map((achievement) => (
          <Medal
            key={achievement.id}
            {...achievement}
            isSelected={achievement.id === selectedId}
            onSelect={() => setSelectedId(achievement.id === selectedId ? null : achievement.id)}
          />
        ))}
      </div>
      <div className="achievements-grid-story" role="status">
        {selected ? <Story {...selected} /> : "Hover or select a badge to discover its story."}
      </div>
    </section>
  );
}

export function countEarned(achievements: readonly Achievement[]): number {
  // Only earnedAt decides, not the progress: an achievement at 10 of 10 whose earnedAt is still
  // null counts as locked. Medal and Story go by the same test, and the tab on the Embers page
  // uses this function, so the numbers agree.
  return achievements.filter(({ earnedAt }) => earnedAt !== null).length;
}

/**
 * The medal keeps no state of its own: the grid tells it whether it is chosen and decides what a
 * press does.
 */
interface MedalProps extends Achievement {
  isSelected: boolean;
  onSelect: () => void;
}

/**
 * The aria-label speaks for the whole button, for example "Storyteller, 3 of 10" or "Storyteller,
 * unlocked". That is why the picture has an empty alt and the mark and the progress bar are hidden
 * from screen readers.
 */
function Medal({ id, name, description, goal, progress, earnedAt, isSelected, onSelect }: MedalProps) {
  const isEarned = earnedAt !== null;
  // The capital letter matters: JSX would take a lowercase name for an HTML element and not for
  // the chosen component.
  const Mark = isEarned ? Check : Lock;
  return (
    <button
      type="button"
      className={isEarned ? "earned" : undefined}
      title={`${name} · ${description}`}
      aria-label={`${name}, ${isEarned ? "unlocked" : `${progress} of ${goal}`}`}
      aria-pressed={isSelected}
      onClick={onSelect}
    >
      <ServicePicture src={buildPinImageUrl(id)} width={64} height={64} alt="" loading="lazy" />
      <Mark size={14} aria-hidden />
      <progress className="progress" value={progress} max={goal} aria-hidden />
    </button>
  );
}

/**
 * Stands inside the grid's status region, so choosing another medal is announced to screen
 * readers. A null earnedAt gives the progress so far, anything else the date of unlocking.
 */
function Story({ id, name, description, tier, goal, progress, earnedAt }: Achievement) {
  return (
    <>
      <ServicePicture src={buildPinImageUrl(id)} width={56} height={56} alt="" />
      <div>
        <small>{tier} achievement</small>
        <strong>{name}</strong>
        <p>{description}</p>
        <p className="faint">
          {earnedAt === null
            ? `${formatCount(progress)} / ${formatCount(goal)} · Progress counts automatically.`
            : `Unlocked ${formatDate(earnedAt)}. Displayed on your profile.`}
        </p>
      </div>
    </>
  );
}
