/** Who has come the furthest in something, and how far the user has. */
import { RefreshCw, Trophy } from "lucide-react";
import { useState } from "react";
import { navigateTo } from "../../application/navigation/routes";
import { useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { EmptyState } from "../../application/ui/empty-state";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { SkeletonRows } from "../../application/ui/skeleton";
import { Tabs } from "../../application/ui/tabs";
import { formatClockTime } from "../../i18n/dates";
import { formatCount } from "../../i18n/numbers";
import { formatMetricValue, LEADERBOARD_TEXTS } from "./leaderboard-texts";
import {
  fetchLeaderboard,
  LEADERBOARD_METRICS,
  type Leaderboard,
  type LeaderboardMetric,
} from "./leaderboards-api";
import { MetricIcon } from "./metric-icon";
import { Podium, RankedPeople } from "./ranked-people";
import "./leaderboards-page.css";

/**
 * Links the tabs to the panel: Tabs gets it as panelId and Ranking sets it as the id of its
 * element, so both have to use the same value.
 */
const PANEL = "ranking-panel";
/**
 * Built once when the module loads, since neither the labels nor the icons change. The tabs follow
 * the order of LEADERBOARD_METRICS.
 */
const TABS = LEADERBOARD_METRICS.map((id) => {
  return { id, label: LEADERBOARD_TEXTS[id].label, icon: <MetricIcon metric={id} size={16} /> };
});

/**
 * Holds the chosen metric and leaves the loading to Ranking. The metric is also the key of
 * Ranking, so another tab mounts a new one: the entries of the level board can't linger under the
 * heading for voice while the new board loads.
 */
export default function LeaderboardsPage({ title }: { title: string }) {
  const [metric, setMetric] = useState<LeaderboardMetric>("level");
  return (
    <PageFrame
      picture={<Trophy size={34} aria-hidden />}
      eyebrow="THE VANTRO COMMUNITY"
      title={title}
      lead="Every connection leaves a little glow."
    >
      <Tabs label="Leaderboard categories" tabs={TABS} chosen={metric} onChoose={setMetric} panelId={PANEL} />
      <Ranking key={metric} metric={metric} />
    </PageFrame>
  );
}

/**
 * Loads one board and frames it with its texts. The description and the period are there from the
 * start, and the skeleton stands in for the board alone. An error shows in the banner only if an
 * earlier board is still there to look at; without one, Loaded deals with it.
 */
function Ranking({ metric }: { metric: LeaderboardMetric }) {
  const engine = useEngine();
  // The loading flag of this result also disables the refresh button, so a second press can't
  // start another request while one is under way.
  const loaded = useOnlineData(() => fetchLeaderboard(engine, metric), [engine, metric]);
  const { label, description, period } = LEADERBOARD_TEXTS[metric];
  return (
    <div
      id={PANEL}
      className="page-frame-column"
      role="tabpanel"
      aria-label={label}
      aria-busy={loaded.loading}
    >
      <div className="leaderboards-page-about">
        <p>
          {description} <small>{period}</small>
        </p>
        <button
          type="button"
          className="icon-button"
          aria-label="Refresh rankings"
          disabled={loaded.loading}
          onClick={loaded.reload}
        >
          <RefreshCw className={loaded.loading ? "forms-spinner" : undefined} size={16} aria-hidden />
        </button>
      </div>
      <ErrorBanner text={loaded.data && loaded.error}>
        <button type="button" className="button secondary small" onClick={loaded.reload}>
          Try again
        </button>
      </ErrorBanner>
      <Loaded
        from={loaded}
        shape={
          <>
            <p className="faint" role="status">
              Gathering the glow…
            </p>
            <SkeletonRows of="people" />
          </>
        }
      >
        {(board) => <Board {...board} />}
      </Loaded>
    </div>
  );
}

/**
 * Splits the entries by position: the first three go to the podium and the others to the list.
 * With three entries there is no list, and with four it has one row. Ranks play no part in the
 * cut, so with ranks 1, 2, 3 and 3 the last person stands in the list although the rank is shared
 * with somebody on the podium.
 */
function Board(board: Leaderboard) {
  // The metric is the one named in the answer, and generatedAt is the time the answer gives for
  // the board, not the time at which the page received it.
  const { metric, entries, generatedAt } = board;
  return (
    <>
      <OwnPlace {...board} />
      {entries.length === 0 ? (
        <NobodyYet metric={metric} />
      ) : (
        <>
          <Podium metric={metric} entries={entries.slice(0, 3)} />
          {entries.length > 3 && <RankedPeople metric={metric} entries={entries.slice(3)} />}
        </>
      )}
      <p className="faint leaderboards-page-note">
        {LEADERBOARD_TEXTS[metric].footnote}
        <br />
        Top 100 · Equal scores share a rank · Updated <bdi>{formatClockTime(generatedAt)}</bdi>
      </p>
    </>
  );
}

/**
 * Stands above the board even if nobody is ranked. The user's place comes as its own field and
 * isn't searched for in the entries, so somebody ranked 250 of 1,200 sees it although the list
 * ends long before. A null place means unranked, and then the total isn't mentioned.
 */
function OwnPlace({ metric, me, total }: Leaderboard) {
  return (
    <section className="settings-card leaderboards-page-own" aria-label="Your ranking">
      <MetricIcon metric={metric} size={24} />
      <div>
        <small>Your place</small>
        <strong>
          {me
            ? `#${formatCount(me.rank)} of ${formatCount(total)} ranked people`
            : "Your next milestone is ahead"}
        </strong>
      </div>
      <span>{me ? formatMetricValue(metric, me.value) : "Unranked"}</span>
    </section>
  );
}

/**
 * Only the boards for levels and Embers offer the button, because their texts ask the user to earn
 * or spend Embers and the points page is where that happens. The other boards show their text
 * alone.
 */
function NobodyYet({ metric }: { metric: LeaderboardMetric }) {
  return (
    <EmptyState
      picture={<MetricIcon metric={metric} size={48} />}
      title="Be part of the first glow"
      text={LEADERBOARD_TEXTS[metric].empty}
    >
      {(metric === "level" || metric === "embers") && (
        <button
          type="button"
          className="button secondary"
          onClick={() => navigateTo({ section: "settings", settingsPage: "points" })}
        >
          Explore Embers
        </button>
      )}
    </EmptyState>
  );
}
