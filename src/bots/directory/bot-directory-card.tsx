/** The bots whose makers want them to be found. */
import { useId, useState } from "react";
import {
  BOT_CATEGORIES,
  BOT_CATEGORY_LABELS,
  BOT_DIRECTORY_SORTS,
  type BotCategory,
  type BotDirectorySort,
  LONGEST_BOT_SEARCH,
} from "../../../contract/bots/bot-categories";
import { useEngine } from "../../application/state/engine-context";
import { type Action, useAction } from "../../application/ui/data/action";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { SearchField } from "../../application/ui/forms/search-field";
import { onceEach, type PagedData, usePagedData } from "../../application/ui/lists/list-data";
import { Card } from "../../application/ui/settings/settings-card";
import { SkeletonRows } from "../../application/ui/skeleton";
import { useSettled } from "../../application/ui/use-settled";
import { pluralize } from "../../i18n/pluralize";
import { BotRow } from "../bot-row";
import { type BotDirectoryEntry, fetchBotDirectory, installBot } from "./bots-api";
import "./bot-directory-card.css";

/**
 * How long the search text has to rest, so that a request isn't made for every key pressed.
 */
const SEARCH_PAUSE_MS = 300;
/**
 * Bounds the commands named in a row; the count beside them still covers the whole list.
 */
const MOST_NAMED = 4;

/**
 * One row of chips mixes two kinds: "most_used" and "all" set no category, the rest are categories
 * themselves.
 */
type Chip = "most_used" | "all" | BotCategory;
const CHIPS: readonly { key: Chip; label: string }[] = [
  { key: "most_used", label: "Most used" },
  { key: "all", label: "All" },
  ...BOT_CATEGORIES.map((key) => ({ key, label: BOT_CATEGORY_LABELS[key] })),
];
/**
 * Object.entries gives its keys back as plain strings, so the cast restores their type.
 */
const SORTS = Object.entries(BOT_DIRECTORY_SORTS) as [BotDirectorySort, string][];

/**
 * "most_used" and "all" both become null, which asks for bots of every category; they differ only
 * in what chooseChip does to the sort.
 */
function botCategoryForChip(chip: Chip): BotCategory | null {
  return chip === "most_used" || chip === "all" ? null : chip;
}

interface BotDirectoryCardProps {
  orgId: string;
  /** The ids of those that are in the community. */
  installed: ReadonlySet<string>;
  /**
   * Has to bring about a new installed set, as this card keeps no record of its own of what was
   * added.
   */
  onAdded: () => void;
}

/**
 * Holds the search text, the chip and the sort, and turns them into one paged list. What is typed
 * goes through useSettled before it reaches the query, while a chip or a sort takes effect at
 * once.
 */
export function BotDirectoryCard({ orgId, installed, onAdded }: BotDirectoryCardProps) {
  const engine = useEngine();
  const adding = useAction();
  const [typed, setTyped] = useState("");
  const [chip, setChip] = useState<Chip>("most_used");
  const [sort, setSort] = useState<BotDirectorySort>("most_used");
  // Trimmed first, so a space typed at the end leaves the words, and with them the list,
  // unchanged.
  const words = useSettled(typed.trim(), SEARCH_PAUSE_MS);
  const category = botCategoryForChip(chip);
  // The first page is asked for with a null cursor, and a null next means there is no more.
  // Whatever the request is built from must also stand in the array below, or a change to it would
  // leave the old list in place.
  const list = usePagedData(
    async (cursor: number | null) => {
      const { bots, nextCursor } = await fetchBotDirectory(engine, { words, category, sort, cursor });
      return { items: bots, next: nextCursor };
    },
    [engine, words, category, sort],
  );
  // "Most used" also sets the sort back, while the other chips leave the chosen sort alone. Going
  // from "Most used" to "All" therefore changes no request unless the sort is changed too.
  const chooseChip = (chosen: Chip) => {
    setChip(chosen);
    if (chosen === "most_used") setSort("most_used");
  };
  // The install has to be through before the parent is told and the list read again, so that both
  // see the bot in place. Whether it was there already makes no difference here.
  const add = (botId: string) =>
    void adding.run(async () => {
      await installBot(engine, orgId, botId);
      onAdded();
      list.reload();
    });
  return (
    <Card
      title="Community bots"
      sub="Bots made by people on Vantro. Browse what's listed, or add one by its ID above."
    >
      <div className="bot-directory-card-tools">
        <SearchField
          label="Search bots"
          maxLength={LONGEST_BOT_SEARCH}
          dir="auto"
          value={typed}
          onValue={setTyped}
        />
        <select
          className="select"
          aria-label="Sort bots"
          value={sort}
          onChange={(event) => {
            // Looking the value up among the known sorts gives it its type without a cast, and a
            // value that isn't one of them changes nothing.
            const chosen = SORTS.find(([key]) => key === event.target.value);
            if (chosen) setSort(chosen[0]);
          }}
        >
          {SORTS.map(([key, label]) => (
            <option key={key} value={key}>
              {label}
            </option>
          ))}
        </select>
      </div>
      <CategoryChips chosen={chip} onChoose={chooseChip} />
      <ErrorBanner text={list.error ?? adding.error ?? list.more?.error} />
      <Found list={list} isFiltered={words !== "" || category !== null} {...{ installed, adding, add }} />
    </Card>
  );
}

/**
 * Radio buttons drawn as chips, so one is chosen at a time and the arrow keys move between them.
 * The name from useId keeps this group apart from any other on the page.
 */
function CategoryChips({ chosen, onChoose }: { chosen: Chip; onChoose: (chip: Chip) => void }) {
  const name = useId();
  return (
    <div className="bot-directory-card-chips" role="radiogroup" aria-label="Category">
      {CHIPS.map(({ key, label }) => (
        <label key={key} className="chip">
          <input
            type="radio"
            className="visually-hidden"
            name={name}
            checked={key === chosen}
            onChange={() => onChoose(key)}
          />
          {label}
        </label>
      ))}
    </div>
  );
}

interface FoundProps {
  list: PagedData<BotDirectoryEntry>;
  /**
   * Picks the words for an empty list: nothing matches, or nothing is listed at all. The sort
   * doesn't count, as it hides no bots.
   */
  isFiltered: boolean;
  installed: ReadonlySet<string>;
  /**
   * The one action shared by all rows, so while a bot is being added every Add button is off.
   */
  adding: Action;
  add: (botId: string) => void;
}

/**
 * Goes through the states in order: no data yet, an empty list, then rows with a button for more.
 */
function Found({ list, isFiltered, installed, adding, add }: FoundProps) {
  const { data, more } = list;
  // Without data and no longer loading, this draws nothing and leaves the error to the banner
  // above. Data that is there stays in view, whether or not the list is loading.
  if (!data) return list.loading && <SkeletonRows of="people" />;
  if (data.length === 0) {
    return <p className="faint">{isFiltered ? "No listed bot matches." : "No bots are listed yet."}</p>;
  }
  return (
    <>
      <ul className="bot-row-list">
        {onceEach(data).map((bot) => {
          // Decided by the community's own set of ids, as a directory entry doesn't say where the
          // bot is installed.
          const isHere = installed.has(bot.id);
          return (
            <li key={bot.id}>
              <BotRow
                name={bot.displayName}
                mark={bot.category === "unknown" ? undefined : BOT_CATEGORY_LABELS[bot.category]}
                words={bot.description}
                facts={factsOf(bot)}
              >
                <button
                  type="button"
                  className="button secondary small"
                  aria-label={isHere ? `${bot.displayName} is added` : `Add ${bot.displayName}`}
                  disabled={isHere || adding.busy}
                  onClick={() => add(bot.id)}
                >
                  {isHere ? "Added" : "Add"}
                </button>
              </BotRow>
            </li>
          );
        })}
      </ul>
      {more && (
        <button type="button" className="button secondary" disabled={more.loading} onClick={more.load}>
          {more.loading ? "Loading…" : "Show more"}
        </button>
      )}
    </>
  );
}

function factsOf({ username, owner, installCount, commands }: BotDirectoryEntry): string {
  const named = commands.slice(0, MOST_NAMED).map(({ name }) => `/${name}`);
  return [
    `@${username}`,
    owner && `by @${owner.username}`,
    `in ${pluralize(installCount, "community", "communities")}`,
    commands.length > 0 && `${pluralize(commands.length, "command")}: ${named.join(" ")}`,
  ]
    .filter(Boolean)
    .join(" · ");
}
