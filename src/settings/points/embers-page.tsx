/** What somebody has earned by taking part, how they can earn more, and what it is good for. */
import { ArrowUp, Award, Flame, History, Target } from "lucide-react";
import { useState } from "react";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner, InfoBanner } from "../../application/ui/forms/forms";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Tabs } from "../../application/ui/tabs";
import { formatCount } from "../../i18n/numbers";
import { LevelRing } from "../../people/look/level-ring";
import { AchievementsGrid, countEarned } from "./achievements-grid";
import { EmberIcon } from "./ember-icon";
import { PointHistory } from "./point-history";
import { levelProgress, levelUpErrorText } from "./point-texts";
import { fetchPoints, levelUpAccount, type PointsRecord } from "./points-api";
import { QuestLists } from "./quest-lists";
import { WaysToEarn } from "./ways-to-earn";
import "./embers-page.css";

/**
 * Embers is mounted only where the server offers points, so other servers are never asked for them
 * and a plain sentence stands in its place.
 */
export default function EmbersPage({ title }: { title: string }) {
  const isOffered = useServerFeature("points");
  return (
    <PageFrame
      picture={<EmberIcon size={42} />}
      eyebrow="YOUR VANTRO JOURNEY"
      title={title}
      lead="Show up. Find your people. Keep the glow going."
    >
      {isOffered ? <Embers /> : <p className="faint">Embers aren't available on this server yet.</p>}
    </PageFrame>
  );
}

/**
 * Loads the points record and passes its reload down as onChanged, so a level-up further below
 * refreshes the wallet, the level and the sections together. The banner needs both data and an
 * error: after a failed refresh the older figures stay in view with a way to try again, while a
 * failure without any data is left to Loaded.
 */
function Embers() {
  const engine = useEngine();
  // The service says so when something was earned, also by another device.
  const revision = useAppState((state) => state.accountRev);
  // The request doesn't use the revision. It is listed only so that a new one triggers another
  // fetch.
  const points = useOnlineData(() => fetchPoints(engine), [engine, revision]);
  return (
    <>
      <ErrorBanner text={points.data && points.error}>
        <button type="button" className="button secondary small" onClick={points.reload}>
          Try again
        </button>
      </ErrorBanner>
      <Loaded from={points}>{(known) => <Journey points={known} onChanged={points.reload} />}</Loaded>
      <p className="faint embers-page-note">
        Embers are earned through participation. They can’t be bought, sold, or transferred. Badges celebrate
        real milestones.
      </p>
    </>
  );
}

/**
 * An account that can't earn yet gets a notice on top, but the rest of the page stays the same.
 * Only Level receives onChanged, because it is the only part here that spends anything.
 */
function Journey({ points, onChanged }: { points: PointsRecord; onChanged: () => void }) {
  return (
    <>
      {!points.earning && (
        <InfoBanner text="Your campfire is just getting started. Earning opens after your account's first day." />
      )}
      <Wallet {...points} />
      <Level points={points} onChanged={onChanged} />
      <Sections points={points} />
    </>
  );
}

/**
 * The balance is what can be spent, and Level measures it against the cost of the next level. The
 * lifetime figure is a separate number from the service and isn't worked out from the balance.
 */
function Wallet({ balance, earnedToday, earnedTotal, streak }: PointsRecord) {
  return (
    <section className="settings-card titled embers-page-wallet" aria-label="Embers balance">
      <div>
        <small>YOUR EMBERS</small>
        <strong>{formatCount(balance)}</strong>
        <p className="faint">A little warmth, earned together.</p>
      </div>
      <EmberIcon size={82} />
      <ul>
        <li>+{formatCount(earnedToday)} today</li>
        <li>{formatCount(earnedTotal)} lifetime</li>
        <li>
          <Flame size={14} aria-hidden /> {streak} day streak
        </li>
      </ul>
    </section>
  );
}

/**
 * Shows how far the balance reaches towards the next level and lets the user pay for it. The level
 * on display comes from the points record, while the confirmation uses the number that
 * levelUpAccount returned, so the two can differ until the reload has arrived.
 */
function Level({ points, onChanged }: { points: PointsRecord; onChanged: () => void }) {
  const engine = useEngine();
  // Failures of the action become readable through levelUpErrorText, which can name the cost and
  // the balance if the service sent them.
  const action = useAction(levelUpErrorText);
  // Null until a level-up succeeds here. It isn't cleared after the reload, so the confirmation
  // stays, though an error of a later attempt hides it.
  const [reached, setReached] = useState<number | null>(null);
  const { level, balance, nextLevelCost } = points;
  // With a cost of 150 and a balance of 120 this is 30, and the button is disabled. With a balance
  // of 200 it is 0 and not -50, so the text never shows a negative number.
  const missing = Math.max(0, nextLevelCost - balance);
  /** What is left after the last level isn't known yet: the next press would pay for another one. */
  const isBehind = reached !== null && reached > level;
  // The level is set only once the service has answered, so a refusal leaves it alone. Suppose
  // level 4 was shown and 5 comes back: 5 > 4 keeps the button disabled until the reload brings
  // level 5, and then 5 > 5 is false and the balance decides again.
  const levelUp = () =>
    void action
      .run(async () => setReached(await levelUpAccount(engine)))
      // Also after a failure: another device may have spent them.
      .finally(onChanged);
  return (
    <>
      <section className="settings-card titled embers-page-level" aria-label="Account level">
        <LevelRing level={level} size={68} progress={levelProgress(balance, nextLevelCost)} />
        <div>
          <small>YOUR NEXT CHAPTER</small>
          <h2>Level {level}</h2>
          <p className="faint">
            {formatCount(missing)} Embers to level {level + 1}
          </p>
        </div>
        <button
          type="button"
          className={missing > 0 ? "button secondary" : "button"}
          disabled={action.busy || isBehind || missing > 0}
          onClick={levelUp}
        >
          <ArrowUp size={16} aria-hidden />
          {action.busy ? "Levelling up…" : "Level up"}
        </button>
      </section>
      <ErrorBanner text={action.error} />
      {reached !== null && !action.error && (
        <InfoBanner text={`A brighter chapter. You're level ${reached} now.`} />
      )}
    </>
  );
}

/**
 * The labels serve both the tabs and the name of the panel, and the keys make up the Section type.
 * A further section also needs its own entry in the tabs and its own branch in the panel.
 */
const SECTIONS = { quests: "Quests", achievements: "Achievements", activity: "Activity" };
type Section = keyof typeof SECTIONS;

/**
 * Tabs gets this as panelId and the panel carries it as its id. The two must match, or the tabs
 * refer to an element that doesn't exist.
 */
const PANEL = "ember-panel";

/**
 * Only the chosen section is mounted. Whatever a section keeps for itself, such as the chosen
 * badge in the collection, is gone after a change of tab.
 */
function Sections({ points }: { points: PointsRecord }) {
  const [section, setSection] = useState<Section>("quests");
  const { achievements, history } = points;
  // Uses the same count as the heading of the collection, so the tab and the grid can't disagree.
  const earned = <span className="faint">{countEarned(achievements)}</span>;
  return (
    <>
      <Tabs<Section>
        label="Embers sections"
        tabs={[
          { id: "quests", label: SECTIONS.quests, icon: <Target size={16} aria-hidden /> },
          {
            id: "achievements",
            label: SECTIONS.achievements,
            icon: <Award size={16} aria-hidden />,
            mark: earned,
          },
          { id: "activity", label: SECTIONS.activity, icon: <History size={16} aria-hidden /> },
        ]}
        chosen={section}
        onChoose={setSection}
        panelId={PANEL}
      />
      <div id={PANEL} className="page-frame-column" role="tabpanel" aria-label={SECTIONS[section]}>
        {section === "quests" && (
          <>
            <QuestLists {...points} />
            <WaysToEarn points={points} />
          </>
        )}
        {section === "achievements" && <AchievementsGrid achievements={achievements} />}
        {section === "activity" && <PointHistory history={history} />}
      </div>
    </>
  );
}
