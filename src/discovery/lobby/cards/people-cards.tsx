/** The people whom the front page names. Each name leads to the person's card. */
import { Crown, Gavel, type LucideIcon, Shield } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import { levelFromXp } from "../../../../contract/bots/official/levels";
import {
  LOBBY_LEADERBOARDS,
  type LobbyLeaderboard,
  type LobbyPerson,
  type LobbyView,
} from "../../../../contract/communities/lobby-records";
import { useAppState } from "../../../application/state/engine-context";
import { Tabs } from "../../../application/ui/tabs";
import { formatCount } from "../../../i18n/numbers";
import { PersonSummary } from "../../../people/person-summary";
import { openProfileCard } from "../../../people/profile/open-profile";
import { useLobby } from "../lobby-context";
import "./people-cards.css";

/**
 * What comes in `before` stands ahead of the person and `children` behind: Leaderboard puts the
 * rank in front and the count in `line`, while Leaders puts the badge behind.
 */
interface PersonButtonProps {
  user: LobbyPerson;
  size: number;
  before?: ReactNode;
  line?: string;
  children?: ReactNode;
}

function PersonButton({ user, size, before, line, children }: PersonButtonProps) {
  const { orgId } = useLobby();
  // Whether somebody is online comes from the app's state, not from the lobby's record, so it
  // changes while the page stays open. A person whom that state doesn't hold would make the
  // destructuring throw without the empty object; with it both values are undefined.
  const { online, presence } = useAppState(({ users }) => users[user.id]) ?? {};
  return (
    <button
      type="button"
      className="person-row"
      onClick={({ currentTarget: anchor }) => openProfileCard(user.id, user.displayName, { orgId, anchor })}
    >
      {before}
      <PersonSummary person={{ ...user, online, presence }} size={size} line={line} withPresence />
      {children}
    </button>
  );
}

/**
 * The keys are taken from the view's own type, so a badge added there fails the type check until
 * it has a label and an icon here.
 */
const BADGES: Readonly<Record<LobbyView["whoRunsIt"][number]["badge"], { label: string; Icon: LucideIcon }>> =
  {
    owner: { label: "Owner", Icon: Crown },
    admin: { label: "Admin", Icon: Shield },
    mod: { label: "Moderator", Icon: Gavel },
  };

export function Leaders() {
  const { whoRunsIt } = useLobby().view;
  return (
    <ul className="people-cards-list">
      {whoRunsIt.map(({ user, badge }) => {
        const { label, Icon } = BADGES[badge];
        return (
          <li key={user.id}>
            <PersonButton user={user} size={32}>
              <span className="tag people-cards-badge">
                <Icon size={12} aria-hidden />
                <span>{label}</span>
              </span>
            </PersonButton>
          </li>
        );
      })}
    </ul>
  );
}

/**
 * The card editor names its checkboxes by these labels too, so a change here shows in both places.
 */
export const LOBBY_BOARD_LABELS: Readonly<Record<LobbyLeaderboard, string>> = {
  levels: "Levels",
  messages_week: "Messages this week",
  invites: "Invites",
};

const UNITS: Readonly<Record<LobbyLeaderboard, readonly [one: string, many: string]>> = {
  levels: ["XP", "XP"],
  messages_week: ["message", "messages"],
  invites: ["invite", "invites"],
};

/**
 * For "levels" the count is XP, and the level is worked out from it and put in front. For the
 * other boards only a count of exactly 1 takes the singular: 1 gives "1 message", 0 gives "0
 * messages".
 */
function formatBoardCount(board: LobbyLeaderboard, count: number): string {
  const [one, many] = UNITS[board];
  const text = `${formatCount(count)} ${count === 1 ? one : many}`;
  return board === "levels" ? `Level ${levelFromXp(count)} · ${text}` : text;
}

/** Opens on the first board that has somebody on it. */
export function Leaderboard() {
  const { leaderboards } = useLobby().view;
  const panel = useId();
  // Null until somebody picks a tab. The board to open on is worked out anew in each render, so it
  // follows the data until then.
  const [chosen, choose] = useState<LobbyLeaderboard | null>(null);
  // A board whose name isn't in LOBBY_LEADERBOARDS is dropped, since it would have neither a label
  // nor a unit. The lookup also narrows the name's type for the two tables above.
  const boards = leaderboards.flatMap(({ board, entries }) => {
    const id = LOBBY_LEADERBOARDS.find((name) => name === board);
    return id ? { id, entries } : [];
  });
  // A picked board wins even when it's empty, and then says that nobody is on it. With nothing
  // picked, an empty "levels" followed by "invites" with three people opens on "invites"; if all
  // are empty, the first one opens.
  const shown =
    boards.find(({ id }) => id === chosen) ?? boards.find(({ entries }) => entries.length > 0) ?? boards[0];
  // This happens only when no known board is left at all.
  if (!shown) return null;
  return (
    <>
      {boards.length > 1 && (
        <Tabs
          label="Leaderboards"
          tabs={boards.map(({ id }) => ({ id, label: LOBBY_BOARD_LABELS[id] }))}
          chosen={shown.id}
          onChoose={choose}
          panelId={panel}
        />
      )}
      <div id={panel} role={boards.length > 1 ? "tabpanel" : undefined}>
        {shown.entries.length === 0 ? (
          <p>Nobody on this board yet.</p>
        ) : (
          <ol className="people-cards-list">
            {shown.entries.map(({ rank, user, count }) => (
              <li key={user.id}>
                <PersonButton
                  user={user}
                  size={26}
                  before={
                    <span className="people-cards-rank" data-rank={rank}>
                      {rank}
                    </span>
                  }
                  line={formatBoardCount(shown.id, count)}
                />
              </li>
            ))}
          </ol>
        )}
      </div>
    </>
  );
}
