/** What one can do for Embers. */
import { Check } from "lucide-react";
import { Card } from "../../application/ui/settings/settings-card";
import { formatTimeUntil } from "../../i18n/dates";
import { questTaskText } from "./point-texts";
import type { PointsQuest, PointsRecord } from "./points-api";
import "./quest-lists.css";

/**
 * Splits the quests by kind into two cards. A quest of another kind, such as one read as unknown,
 * appears in neither and isn't counted in the note.
 */
export function QuestLists({ quests, resetsAt }: Pick<PointsRecord, "quests" | "resetsAt">) {
  const daily = quests.filter(({ kind }) => kind === "daily");
  const once = quests.filter(({ kind }) => kind === "once");
  // Also those whose reward is still to come, as on an account's first day.
  const done = once.filter(({ state, progress, goal }) => state === "claimed" || progress >= goal).length;
  return (
    <>
      <QuestCard title="Daily quests" note={`New ones ${formatTimeUntil(resetsAt)}`} quests={daily} />
      <QuestCard title="One-time quests" note={`${done} of ${once.length} done`} quests={once} />
    </>
  );
}

interface QuestCardProps {
  title: string;
  note: string;
  quests: readonly PointsQuest[];
}

function QuestCard({ title, note, quests }: QuestCardProps) {
  // Without quests there is no card at all, so a note like "0 of 0 done" never shows.
  if (quests.length === 0) return null;
  return (
    <Card title={title} actions={<span className="faint">{note}</span>}>
      <ul className="quest-list">
        {quests.map((quest) => (
          <QuestRow key={quest.id} {...quest} />
        ))}
      </ul>
    </Card>
  );
}

function QuestRow({ id, reward, progress, goal, state }: PointsQuest) {
  // Progress can run past the goal: 5 of 3 is shown as "3 of 3", and the bar gets the same capped
  // number.
  const shown = Math.min(progress, goal);
  // Stricter than the count in the card's note: a quest at 1 of 1 that is still open counts there,
  // but its row says "1 of 1" until the reward is claimed.
  const isDone = state === "claimed";
  return (
    <li className={isDone ? "done" : undefined}>
      <span className="quest-list-reward" role="img" aria-label={`${reward} Embers`}>
        +{reward}
      </span>
      <div>
        <span>{questTaskText({ id, goal })}</span>
        <progress className="progress" value={shown} max={goal} aria-hidden />
      </div>
      <span className="quest-list-state">
        {isDone ? (
          <>
            <Check size={14} aria-hidden /> Done
          </>
        ) : (
          `${shown} of ${goal}`
        )}
      </span>
    </li>
  );
}
