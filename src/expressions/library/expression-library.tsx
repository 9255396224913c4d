/** The emoji or stickers of all communities that may be used here, with the user's favourites and recent ones. */
import { Clock, Star, Upload } from "lucide-react";
import { type ReactNode, useMemo, useRef, useState } from "react";
import type { Org } from "../../../contract/communities/community-records";
import type { CustomExpression, ExpressionKind } from "../../../contract/communities/expression-records";
import { PERSONAL_WORKSPACE } from "../../../contract/conversations/workspace-prefs";
import { cutText } from "../../../contract/text/cutting";
import type { PrefOp } from "../../application/preferences/workspace-prefs-changes";
import { expressionPreference } from "../../application/preferences/workspace-prefs-sync";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import { SearchField } from "../../application/ui/forms/search-field";
import { holdsPermission, useCommunityAccess } from "../../community/permissions/access";
import { searchExpressions } from "../emoji/emoji-search";
import { stepIntoGrid, useGridKeys } from "../grid-keys";
import { placeBeside } from "../grid-layout";
import { useSearchFocus } from "../use-search-focus";
import { useSeen } from "../use-seen";
import { CustomExpressionImage } from "./expression-image";
import { useAllExpressions } from "./use-all-expressions";
import "./expression-library.css";

/**
 * Used twice on the search field: as its maximum length, and to cut each value before it becomes
 * the query.
 */
const LONGEST_QUERY = 60;
/**
 * How many items are mounted at first, and how many more each press of the button at the end adds.
 */
const PAGE = 60;
const EMOJI_SIZE = 28;

interface ModeEntry {
  /**
   * Also the accessible name and the tooltip of the mode's button, since its face may be a bare
   * icon.
   */
  label: string;
  face: ReactNode;
  /**
   * Shown when the mode leaves nothing to list. For "all" it needs a query as well; without one
   * nothing is said.
   */
  empty: string;
}

/**
 * The order of the keys is the order of the buttons. With satisfies each entry is checked while
 * the keys stay literal, which the Mode type relies on.
 */
const MODES = {
  all: { label: "All", face: "All", empty: "No matching expressions." },
  favorites: {
    label: "Favorites",
    face: <Star size={16} aria-hidden />,
    empty: "Star expressions to keep them here.",
  },
  recent: {
    label: "Recent",
    face: <Clock size={16} aria-hidden />,
    empty: "Expressions you use appear here.",
  },
} satisfies Record<string, ModeEntry>;

type Mode = keyof typeof MODES;

interface ExpressionLibraryProps {
  kind: ExpressionKind;
  /** The community in which the user writes; null outside communities. */
  currentOrgId: string | null;
  /** Whether those of other communities may be used here. */
  externalAllowed: boolean;
  onPick: (expression: CustomExpression) => void;
  /**
   * Gets the community chosen in the select, which may be another than the one the user writes in.
   */
  onUpload: (orgId: string) => void;
}

export function ExpressionLibrary(props: ExpressionLibraryProps) {
  const { kind, currentOrgId, externalAllowed, onPick, onUpload } = props;
  // The filter makes a new array on each run, so shallowEqual is what keeps unrelated state
  // changes from rendering this again. With externalAllowed false one community remains at most,
  // and none where currentOrgId is null.
  const orgs = useAppState(
    (state) => state.orgs.filter(({ id }) => externalAllowed || id === currentOrgId),
    shallowEqual,
  );
  const orgIds = useSameIds(orgs);
  const { expressions, isLoading, hasFailed } = useAllExpressions(orgIds);
  // The current community is merely the starting choice; from then on the select rules it. Null
  // means all communities and is the select's empty value.
  const [chosen, setChosen] = useState(currentOrgId);
  const [mode, setMode] = useState<Mode>("all");
  const [query, setQuery] = useState("");
  const access = useCommunityAccess(chosen);
  // Favourites and recents are read from the personal workspace whatever community is chosen, so
  // one set serves them all. Ids in it may belong to communities that aren't listed here.
  const prefs = useAppState((state) => state.nav[PERSONAL_WORKSPACE]);
  const { expressionFavorites: favorites = [], expressionRecents: recents = [] } = prefs ?? {};
  const { hasUnsynced, sync } = usePreferenceSync();
  // Emoji have a search of their own below.
  const field = useSearchFocus(kind === "sticker");

  // Narrows by kind and community, then by the query, and leaves the last step to inMode. That
  // step sets the final order, so any order the search gives doesn't last: by name for all and
  // favourites, by use for recents.
  const shown = useMemo(() => {
    const ofSource = expressions.filter(
      (expression) => expression.kind === kind && (chosen === null || expression.orgId === chosen),
    );
    return inMode(searchExpressions(ofSource, query), mode, favorites, recents);
  }, [expressions, kind, chosen, query, mode, favorites, recents]);
  // The use is recorded without waiting, so a slow or failed sync doesn't hold up the pick. A
  // failure shows in the note about unsynced changes instead.
  const pick = (expression: CustomExpression) => {
    void sync({ op: "expressionUsed", id: expression.id });
    onPick(expression);
  };
  // Stands below all the hooks, because React needs the same hooks to run on every render, also on
  // those that show nothing.
  if (orgs.length === 0) return null;
  // Before anybody has searched, nothing is missing.
  const emptyText = mode === "all" && query === "" ? null : MODES[mode].empty;
  const uploadLabel = kind === "sticker" ? "Upload a sticker" : "Upload an emoji";
  return (
    <div className="expression-library">
      <div className="expression-library-row">
        <select
          className="select"
          aria-label="Expression community"
          title="Community expressions"
          value={chosen ?? ""}
          onChange={({ target }) => setChosen(target.value || null)}
        >
          <option value="">All communities & standard</option>
          {orgs.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </select>
        <ModeButtons mode={mode} onMode={setMode} />
        {chosen !== null && access && holdsPermission(access, "expressions.manage") && (
          <button
            type="button"
            className="icon-button"
            aria-label={uploadLabel}
            onClick={() => onUpload(chosen)}
          >
            <Upload size={18} aria-hidden />
          </button>
        )}
      </div>
      <div ref={field} className="expression-library-row">
        <SearchField
          small
          label="Search community expressions"
          maxLength={LONGEST_QUERY}
          value={query}
          onValue={(value) => setQuery(cutText(value, LONGEST_QUERY))}
          onKeyDown={stepIntoGrid}
        />
      </div>
      {currentOrgId !== null && !externalAllowed && (
        <p className="expression-library-note">
          Only this community's expressions are allowed in this channel.
        </p>
      )}
      {hasFailed && (
        <p className="expression-library-note">Some communities couldn't load. Reopen the picker to retry.</p>
      )}
      {hasUnsynced && (
        <p className="expression-library-note" role="alert">
          Couldn't sync your expressions. Your change will retry when connected.
        </p>
      )}
      {shown.length > 0 ? (
        <Items
          // A new list begins at its beginning.
          key={`${kind} ${chosen} ${mode} ${query}`}
          expressions={shown}
          orgs={orgs}
          favorites={favorites}
          onPick={pick}
          onFavorite={(id, on) => void sync({ op: "expressionFavorite", id, on })}
        />
      ) : (
        (isLoading || emptyText) && (
          <p className="expression-library-note">{isLoading ? "Loading expressions…" : emptyText}</p>
        )
      )}
    </div>
  );
}

/** The same list for as long as its ids are, though every refresh brings new records of communities. */
function useSameIds(orgs: readonly Org[]): readonly string[] {
  // The joined string is compared by value, so new records with the same ids in the same order
  // keep the memo: "a b" stays "a b". This relies on ids without spaces.
  const ids = orgs.map(({ id }) => id).join(" ");
  // Splitting an empty string gives one empty id rather than none; the filter removes it, so no
  // communities means an empty list.
  return useMemo(() => ids.split(" ").filter(Boolean), [ids]);
}

/**
 * Sends changes to favourites and recents and remembers whether one has failed. Its sync catches
 * the rejection itself, which is why callers can drop the promise.
 */
function usePreferenceSync() {
  const engine = useEngine();
  const [hasUnsynced, setUnsynced] = useState(false);
  const sync = async (op: PrefOp<"expressionFavorite" | "expressionUsed">) => {
    // A new attempt takes the earlier note away before its own outcome is known.
    setUnsynced(false);
    await expressionPreference(engine, op).catch(() => setUnsynced(true));
  };
  return { hasUnsynced, sync };
}

/**
 * Picks and orders what a mode shows from expressions already narrowed by kind, community and
 * query, so a favourite that doesn't match the query stays out.
 */
function inMode(
  expressions: readonly CustomExpression[],
  mode: Mode,
  favorites: readonly string[],
  recents: readonly string[],
): CustomExpression[] {
  if (mode === "recent") {
    // Walks the recents rather than the expressions, to keep their order. An id without a match
    // adds nothing: recents b, x, a with only a and b at hand give b, a.
    return recents.flatMap((id) => expressions.find((expression) => expression.id === id) ?? []);
  }
  const kept = mode === "all" ? expressions : expressions.filter(({ id }) => favorites.includes(id));
  // toSorted copies, so the array passed in keeps its order. Two communities may use the same
  // name; the id then decides, which keeps their order the same from render to render.
  return kept.toSorted((one, other) => one.name.localeCompare(other.name) || one.id.localeCompare(other.id));
}

function ModeButtons({ mode, onMode }: { mode: Mode; onMode: (mode: Mode) => void }) {
  // Object.entries types its keys as plain strings; the cast gives them back as modes for onMode.
  const modes = Object.entries(MODES) as [Mode, ModeEntry][];
  return (
    <fieldset className="tabs" aria-label="Expression library filter">
      {modes.map(([id, { label, face }]) => (
        <button
          key={id}
          type="button"
          aria-label={label}
          title={label}
          aria-pressed={id === mode}
          onClick={() => onMode(id)}
        >
          {face}
        </button>
      ))}
    </fieldset>
  );
}

interface ItemsProps {
  expressions: readonly CustomExpression[];
  orgs: readonly Org[];
  favorites: readonly string[];
  onPick: (expression: CustomExpression) => void;
  onFavorite: (id: string, on: boolean) => void;
}

/**
 * Mounts the list a page at a time and moves the focus through it by keys. The parent gives it a
 * new key when kind, community, mode or query change, and that remount takes it back to the first
 * page.
 */
function Items({ expressions, orgs, favorites, onPick, onFavorite }: ItemsProps) {
  const [most, setMost] = useState(PAGE);
  // Of 130 expressions 60 are shown and 70 left; one press makes it 120 and 10, the next shows all
  // 130 and the button goes.
  const shown = expressions.slice(0, most);
  const count = shown.length;
  const left = expressions.length - count;
  const { onKeyDown, cell } = useGridKeys({
    counts: [count],
    // The stylesheet decides how many columns fit, so they are counted at the time of the step.
    // The computed value lists one width per column: "80px 80px 80px" makes 3, and 8 items then
    // fill 3 rows, the last with 2. The button for more isn't part of the count.
    beside: (from, step, grid) => {
      const columns = getComputedStyle(grid).gridTemplateColumns.split(" ").length;
      return placeBeside([{ columns, rows: Math.ceil(count / columns), count }], from, step);
    },
  });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it
    <div className="expression-library-items" onKeyDown={onKeyDown}>
      {shown.map((expression, index) => (
        <Item
          key={expression.id}
          expression={expression}
          community={orgs.find(({ id }) => id === expression.orgId)?.name ?? "Community"}
          isFavorite={favorites.includes(expression.id)}
          onPick={() => onPick(expression)}
          onFavorite={(on) => onFavorite(expression.id, on)}
          keys={cell(0, index)}
        />
      ))}
      {left > 0 && (
        <button type="button" className="button secondary small" onClick={() => setMost(most + PAGE)}>
          Load more expressions ({left})
        </button>
      )}
    </div>
  );
}

interface ItemProps {
  expression: CustomExpression;
  community: string;
  isFavorite: boolean;
  onPick: () => void;
  onFavorite: (on: boolean) => void;
  /**
   * Taken from the hook's own return type, so the two can't drift apart. Both buttons of an item
   * use it.
   */
  keys: ReturnType<ReturnType<typeof useGridKeys>["cell"]>;
}

function Item({ expression, community, isFavorite, onPick, onFavorite, keys }: ItemProps) {
  const { id, kind, name, sha256 } = expression;
  const cell = useRef<HTMLDivElement>(null);
  // Until the cell has been seen no picture component is mounted in it, so a long page doesn't ask
  // for every image at once. The name and both buttons are there from the start.
  const isSeen = useSeen(cell);
  const isSticker = kind === "sticker";
  return (
    <div ref={cell} className={isSticker ? "expression-library-item large" : "expression-library-item"}>
      <button
        type="button"
        aria-label={isSticker ? `Send sticker :${name}:` : `:${name}:`}
        title={`${name} · ${community}`}
        onClick={onPick}
        {...keys}
      >
        <span className="expression-library-picture">
          {isSeen && (
            <CustomExpressionImage
              id={id}
              name={name}
              sha256={sha256}
              size={EMOJI_SIZE}
              sticker={isSticker}
            />
          )}
        </span>
        <span>{name}</span>
      </button>
      <button
        type="button"
        className="expression-library-star"
        aria-label={isFavorite ? `Unfavorite ${name}` : `Favorite ${name}`}
        aria-pressed={isFavorite}
        // Tab leads to that of the button that has the focus.
        tabIndex={keys.tabIndex}
        onFocus={keys.onFocus}
        onClick={() => onFavorite(!isFavorite)}
      >
        <Star size={12} aria-hidden />
      </button>
    </div>
  );
}
