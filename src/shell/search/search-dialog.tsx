/** Finds everything that the user may see, from one field. */
import { Clock, Search } from "lucide-react";
import { type KeyboardEvent, useMemo, useState } from "react";
import { cutText } from "../../../contract/text/cutting";
import { recentSearches, rememberSearch } from "../../application/lists/recent-searches";
import { errorMessageOr } from "../../application/readable-error";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { CloseButton } from "../../application/ui/dialogs/leaving-dialogs";
import { LONGEST_SEARCH } from "../../application/ui/forms/search-field";
import { goThere } from "../../application/ui/keys/message-boxes";
import { Tabs } from "../../application/ui/tabs";
import { RESULTS, resultId, SearchResults } from "./search-results";
import { type SearchRow, type SearchSection, searchSections } from "./search-rows";
import { useActiveRow } from "./use-active-row";
import { PAGE_SIZE, type SearchTab, useSearch } from "./use-search";
import "./search-dialog.css";

const LONGEST_QUERY = 60;
const SHOWN_IN_ALL = 5;
const SHOWN_RECENT = 6;

const TABS: readonly { id: SearchTab; label: string }[] = [
  { id: "all", label: "All" },
  { id: "messages", label: "Messages" },
  { id: "files", label: "Files" },
  { id: "pinned", label: "Pinned" },
  { id: "people", label: "People" },
];
const DIRECTORY_TABS: typeof TABS = [
  { id: "channels", label: "Channels" },
  { id: "workspaces", label: "Communities" },
];

export default function SearchDialog({ onClose }: { onClose: () => void }) {
  const engine = useEngine();
  const withDirectory = useServerFeature("search");
  const [typed, setTyped] = useState("");
  const [tab, setTab] = useState<SearchTab>("all");
  const [shown, setShown] = useState(PAGE_SIZE);
  const query = cutText(typed.trim(), LONGEST_QUERY);
  const { found, isSearching, loadMore } = useSearch(query, tab, withDirectory);
  const more = useAction();

  // It looks through all conversations, and the arrow keys find nothing new.
  const all = useMemo(
    () => searchSections(engine, engine.state.get(), query, found, tab),
    [engine, query, found, tab],
  );
  const sections = shownSections(all, tab, query, shown);
  const rows = sections.flatMap((section) => section.rows);
  const held = all.find(({ id }) => id === tab)?.rows.length ?? 0;
  const hasNext = tab !== "all" && Boolean(nextOf(found, tab));

  const search = (text: string, next: SearchTab = tab) => {
    setTyped(text);
    setTab(next);
    setShown(PAGE_SIZE);
    toFirst();
  };
  const open = (row: SearchRow) => {
    if (query) rememberSearch(engine, query);
    goThere(async (goTo) => row.open(goTo)).catch((error) =>
      engine.notice("error", errorMessageOr(error, "Couldn't open that.")),
    );
    onClose();
  };
  const { activeKey, list, move, toFirst } = useActiveRow(rows, isSearching, open);
  const showMore = async () => {
    if (held <= shown) await loadMore().catch(() => engine.notice("error", "Couldn't load more."));
    setShown(shown + PAGE_SIZE);
  };
  return (
    <ModalDialog
      title="Search"
      className="search-dialog"
      onClose={onClose}
      header={
        <SearchField
          typed={typed}
          placeholder={
            withDirectory
              ? "Search people, channels and messages"
              : "Search conversations, people and messages"
          }
          hasResults={rows.length > 0}
          activeKey={activeKey}
          onType={search}
          onKeyDown={move}
        />
      }
    >
      <Tabs
        label="Show"
        tabs={withDirectory ? [...TABS, ...DIRECTORY_TABS] : TABS}
        chosen={tab}
        onChoose={(next) => search(typed, next)}
        panelId={PANEL}
        keepsFocus
      />
      <div ref={list} id={PANEL} className="search-dialog-results">
        {!query && <RecentSearches onChoose={search} />}
        <SearchResults sections={sections} query={query} activeKey={activeKey} onOpen={open} />
        {(held > shown || hasNext) && (
          <button
            type="button"
            className="button secondary small"
            disabled={more.busy}
            onClick={() => void more.run(showMore, "looksUp")}
          >
            Show more
          </button>
        )}
        {query && rows.length === 0 && (
          <p className="muted" role="status">
            {isSearching ? "Searching…" : ["Nothing found.", found.limits].filter(Boolean).join(" ")}
          </p>
        )}
      </div>
      {withDirectory && tab === "all" && (
        <p className="search-dialog-note">
          Everything comes from the server, which only shows what you may see.
        </p>
      )}
    </ModalDialog>
  );
}

function nextOf({ directory }: ReturnType<typeof useSearch>["found"], tab: SearchTab): string | null {
  if (tab !== "people" && tab !== "channels" && tab !== "workspaces") return null;
  return directory[tab]?.next ?? null;
}

function shownSections(
  sections: readonly SearchSection[],
  tab: SearchTab,
  query: string,
  shown: number,
): SearchSection[] {
  const chosen = sections.filter(({ id }) => {
    if (tab !== "all") return id === tab;
    return query !== "" || id === "conversations";
  });
  const most = tab === "all" ? (query ? SHOWN_IN_ALL : SHOWN_RECENT) : shown;
  return chosen
    .map((section) => ({ ...section, rows: section.rows.slice(0, most) }))
    .filter(({ rows }) => rows.length > 0);
}

function RecentSearches({ onChoose }: { onChoose: (search: string) => void }) {
  const engine = useEngine();
  const [recent] = useState(() => recentSearches(engine));
  if (recent.length === 0) return null;
  return (
    <div className="search-dialog-recent">
      <h3 className="group-heading">Recent searches</h3>
      {recent.map((search) => (
        <button key={search} type="button" className="chip" onClick={() => onChoose(search)}>
          <Clock size={14} aria-hidden />
          <span dir="auto">{search}</span>
        </button>
      ))}
    </div>
  );
}

const PANEL = "search-panel";

interface SearchFieldProps {
  typed: string;
  placeholder: string;
  hasResults: boolean;
  /** The result that Enter opens. */
  activeKey?: string;
  onType: (text: string) => void;
  onKeyDown: (event: KeyboardEvent) => void;
}

function SearchField({ typed, placeholder, hasResults, activeKey, ...props }: SearchFieldProps) {
  const { onType, onKeyDown } = props;
  return (
    <div className="search-dialog-input">
      <label>
        <Search size={20} aria-hidden />
        <input
          type="text"
          role="combobox"
          aria-expanded={hasResults}
          aria-controls={RESULTS}
          aria-activedescendant={activeKey && resultId(activeKey)}
          aria-label="Search"
          placeholder={placeholder}
          dir="auto"
          maxLength={LONGEST_SEARCH}
          value={typed}
          data-autofocus
          onChange={({ target }) => onType(target.value)}
          onKeyDown={onKeyDown}
        />
      </label>
      <CloseButton label="Close search" />
    </div>
  );
}
