/** The collection of designed pieces for a profile: browse, try on, collect, and wear. */
import { useEffect, useState } from "react";
import {
  COLLECTIBLE_CATEGORIES,
  type CollectibleCategory,
} from "../../../../contract/people/collectible-records";
import { useEngine } from "../../../application/state/engine-context";
import { ModalDialog } from "../../../application/ui/dialogs/dialog";
import { CancelButton } from "../../../application/ui/dialogs/leaving-dialogs";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { SearchField } from "../../../application/ui/forms/search-field";
import { useListData } from "../../../application/ui/lists/list-data";
import { fetchCollectibleCatalog } from "../../../people/look/collectibles-api";
import type { OwnUser } from "../../../people/own-user";
import { LookCard } from "../look/look-card";
import { SegmentedChips } from "../look/look-choices";
import { COLLECTIBLE_CATEGORY_LABELS } from "./category-labels";
import { platformsText, wayToOwn } from "./collectible-terms";
import { CollectibleTile, DefaultTile } from "./collectible-tile";
import { type CollectiblesStudioState, useCollectiblesStudio } from "./use-collectibles-studio";
import "./collectibles-studio.css";

/**
 * Milliseconds the search text must rest before it is used for a query.
 */
const SETTLE_MS = 250;

/**
 * The keys go to the catalog request as they are, and the labels fill the menu in this order. The
 * type of the `filter` state comes from these keys too, so an entry added here must be one the
 * server understands.
 */
const FILTERS = {
  all: "Marketplace",
  owned: "My inventory",
  unowned: "Not collected",
  favorites: "Favorites",
  recent: "Recently acquired",
} as const;

/**
 * Pairs of value and label, such as `avatar-frame` with "Avatar frames". `as const` keeps each
 * pair a tuple instead of a loose array of strings.
 */
const CATEGORIES = COLLECTIBLE_CATEGORIES.map(
  (category) => [category, COLLECTIBLE_CATEGORY_LABELS[category]] as const,
);

interface CollectiblesStudioProps {
  user: OwnUser;
  onClose: () => void;
}

/**
 * Holds the one studio state that the grid, the preview and the detail text share. A tile pressed
 * in `Browser` changes `style`, which `LookCard` draws, and `selected`, which `Detail` describes;
 * only `apply` is there to save the look.
 */
export default function CollectiblesStudio({ user, onClose }: CollectiblesStudioProps) {
  const studio = useCollectiblesStudio();
  const { style, status, busy, error, isLoaded, isDirty, ownsAll } = studio;
  // Applying needs a loaded look, a change to it and ownership of all that is tried on. Reloading
  // needs no change. `reload` and `apply` are passed as handlers directly, so they get the click
  // event as their argument; keep that in mind before giving them parameters.
  const footer = (
    <>
      <CancelButton label="Close" />
      <button type="button" className="button secondary" disabled={busy || !isLoaded} onClick={studio.reload}>
        Reload saved look
      </button>
      <button
        type="button"
        className="button"
        disabled={busy || !isLoaded || !isDirty || !ownsAll}
        onClick={studio.apply}
      >
        {busy ? "Saving…" : "Apply look"}
      </button>
    </>
  );
  // The preview uses `||` for the text about the user, so an empty one gets the sample sentence as
  // well as a missing one.
  return (
    <ModalDialog
      title="Profile collection"
      width="min(1180px, 97%)"
      isWritten={isDirty}
      footer={footer}
      onClose={onClose}
    >
      <div className="studio-hero">
        <small>THE DADEDIZIV COLLECTION</small>
        <h3>A little more you.</h3>
        <p>Find your signature. Collect something unexpected.</p>
        <small>Original Vantro designs · One look, everywhere</small>
      </div>
      <ErrorBanner text={error} />
      <p className="studio-status" role="status">
        {status}
      </p>
      <div className="look-fitting">
        <Browser studio={studio} />
        <section className="look-fitting-preview" aria-label="Live profile preview">
          <small className="faint">LIVE PREVIEW</small>
          <LookCard
            person={user}
            style={style}
            handle={`@${user.username}`}
            aboutMe={user.aboutMe || "Good conversations start with a little personality."}
          />
          <Detail studio={studio} />
          <button
            type="button"
            className="button secondary small"
            disabled={busy || !isLoaded}
            onClick={studio.undress}
          >
            Reset to default
          </button>
        </section>
      </div>
    </ModalDialog>
  );
}

/**
 * Lists one category a page at a time. Category, filter, settled search text and cursor together
 * decide what is fetched, and whatever changes one of the first three must also clear the cursors,
 * since a cursor belongs to the list it came from.
 */
function Browser({ studio }: { studio: CollectiblesStudioState }) {
  const engine = useEngine();
  const [category, setCategory] = useState<CollectibleCategory>("avatar-frame");
  // `search` follows each key press for the field, while `query` follows only once typing rests
  // and is what gets fetched.
  const [search, setSearch] = useState("");
  const [query, setQuery] = useState("");
  const [filter, setFilter] = useState<keyof typeof FILTERS>("all");
  /** The cursors of the pages up to this one; the first page has none. */
  const [cursors, setCursors] = useState<readonly string[]>([]);
  // The last cursor is the current page's. With `["p2", "p3"]` the third page shows; Previous
  // leaves `["p2"]` and so the second, and an empty list gives `null`, the first.
  const cursor = cursors.at(-1) ?? null;

  // Each key press clears the timer before, so typing "moon" quickly leads to one query rather
  // than four. The query and the cursors are set in the same callback, which React batches, so the
  // new text is never fetched with an old cursor.
  useEffect(() => {
    const timer = setTimeout(() => {
      setQuery(search);
      setCursors([]);
    }, SETTLE_MS);
    return () => clearTimeout(timer);
  }, [search]);

  // What is owned changes only the filtered lists.
  const ownedKey = filter === "all" ? "" : JSON.stringify([...studio.owned]);
  // `ownedKey` isn't used by the request but makes it run again. It holds pairs of id and favorite
  // mark, so starring `a` turns `[["a",false]]` into `[["a",true]]` and refreshes a filtered list.
  // As a string it compares by content, so an equal map causes no new load.
  const page = useListData(
    () => fetchCollectibleCatalog(engine, category, query, cursor, filter),
    [engine, category, query, cursor, filter, ownedKey],
  );
  // Null while no page is there and when the page names no successor; both disable the Next
  // button.
  const next = page.data?.next ?? null;
  return (
    <section aria-label="Decoration marketplace">
      <SegmentedChips
        label="Decoration categories"
        options={CATEGORIES}
        value={category}
        onChange={(chosen) => {
          // The search text and filter carry over to the new category, but the place in the list
          // doesn't. The selection is dropped so that `Detail` doesn't go on describing an item
          // from the category just left.
          setCategory(chosen);
          setCursors([]);
          studio.setSelected(null);
        }}
      />
      <div className="studio-search">
        <SearchField
          label="Search decorations"
          placeholder="Find your next favorite…"
          maxLength={80}
          value={search}
          onValue={setSearch}
        />
        <select
          className="select"
          aria-label="Filter decorations"
          value={filter}
          onChange={(event) => {
            // The cast holds because the options are made from the keys of `FILTERS`.
            setFilter(event.target.value as keyof typeof FILTERS);
            setCursors([]);
          }}
        >
          {Object.entries(FILTERS).map(([key, label]) => (
            <option key={key} value={key}>
              {label}
            </option>
          ))}
        </select>
      </div>
      <h3>{COLLECTIBLE_CATEGORY_LABELS[category]}</h3>
      <ErrorBanner text={page.error} />
      {page.loading ? (
        <p role="status">Loading collection…</p>
      ) : (
        <div className="studio-grid">
          <DefaultTile category={category} studio={studio} />
          {page.data?.items.map((item) => (
            <CollectibleTile key={item.id} item={item} studio={studio} />
          ))}
        </div>
      )}
      {!page.loading && page.data?.items.length === 0 && <p>No matching decorations. Try another filter.</p>}
      <div className="studio-pages">
        <button
          type="button"
          className="button secondary small"
          disabled={cursors.length === 0 || page.loading}
          onClick={() => setCursors(cursors.slice(0, -1))}
        >
          Previous
        </button>
        <button
          type="button"
          className="button secondary small"
          disabled={next === null || page.loading}
          onClick={() => next !== null && setCursors([...cursors, next])}
        >
          Next
        </button>
      </div>
    </section>
  );
}

/**
 * Describes the selected item and, if it isn't owned, how to get it. `wayToOwn` gives null for a
 * free item, which brings up the button to collect it; otherwise its detail text stands there. The
 * note on collecting everything explains why "Apply look" is disabled, and depends on all that is
 * tried on, so it can show while the selected item itself is owned.
 */
function Detail({ studio }: { studio: CollectiblesStudioState }) {
  const { selected, owned, busy, ownsAll, isDirty } = studio;
  return (
    <div className="studio-detail" aria-live="polite">
      {selected ? (
        <>
          <small className="faint">
            {selected.rarity.toUpperCase()} · {COLLECTIBLE_CATEGORY_LABELS[selected.category]}
          </small>
          <strong dir="auto">{selected.name}</strong>
          <p>{selected.description}</p>
          <small className="faint">{platformsText(selected.supportedPlatforms)}</small>
          {!owned.has(selected.id) &&
            (wayToOwn(selected) ? (
              <p>{wayToOwn(selected)?.detail}</p>
            ) : (
              <button
                type="button"
                className="button small"
                disabled={busy}
                onClick={() => studio.claim(selected.id)}
              >
                Collect for free
              </button>
            ))}
        </>
      ) : (
        <p>Select a decoration to try it on.</p>
      )}
      {!ownsAll && <p>Collect every selected item before applying.</p>}
      {isDirty && <small className="faint">Unsaved preview</small>}
    </div>
  );
}
