/** Finds GIFs to send. */
import { type UIEvent, useEffect, useRef, useState } from "react";
import { cutText } from "../../../contract/text/cutting";
import { ApiError } from "../../application/api/api";
import type { Engine } from "../../application/engine/engine";
import { errorMessageOr } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAsyncData } from "../../application/ui/data/async-data";
import { useOnlineData } from "../../application/ui/data/online-data";
import { SearchField } from "../../application/ui/forms/search-field";
import { useSettled } from "../../application/ui/use-settled";
import { stepIntoGrid, useGridKeys } from "../grid-keys";
import { tileBeside } from "../grid-layout";
import { MotionAwareImage } from "../motion-aware-image";
import { useSearchFocus } from "../use-search-focus";
import { useSeen } from "../use-seen";
import {
  fetchGifStatus,
  fetchGifs,
  type GifPage,
  type GifProvider,
  type GifResult,
  type GifStatus,
  loadGifMedia,
} from "./gifs";
import "./gif-panel.css";

const GIF_SEARCH_DELAY_MS = 350;
const LONGEST_QUERY = 80;
/**
 * Shared by the results and the skeleton, so that the picture keeps its columns when the first
 * page replaces the placeholders.
 */
const COLUMNS = 2;
/** With less than this below the part in sight, more is fetched. */
const NEAR_END = 120;

interface GifPanelProps {
  /**
   * The provider is handed over beside the GIF because a result doesn't say which one it came
   * from.
   */
  onPick: (gif: GifResult, provider: GifProvider) => void;
}

export function GifPanel({ onPick }: GifPanelProps) {
  const engine = useEngine();
  const { data: status, loading, error, reload } = useOnlineData(() => askForStatus(engine), [engine]);
  // This has to come before the check for a provider. A failed request leaves no provider either,
  // and would otherwise be told as GIFs not being set up.
  if (error) return <GifFailure text={error} onRetry={reload} />;
  // Null while the status is loading, when the service knows no GIFs, when nothing is configured,
  // and when the provider itself reads as null. Only `loading` tells the first case from the
  // others.
  const provider = status?.configured ? status.provider : null;
  if (!provider && !loading) {
    return (
      <div className="gif-panel-note">
        <strong>GIFs aren't set up on this server yet.</strong>
        <p>Its administrator can turn them on by adding a GIF provider (Tenor or GIPHY).</p>
      </div>
    );
  }
  // Stands here both while the status loads and after it has come. React therefore keeps the same
  // GifSearch, and the text typed meanwhile survives when `onPick` turns from null into a
  // function.
  return (
    <GifSearch
      attribution={status?.attribution ?? null}
      onPick={provider ? (gif) => onPick(gif, provider) : null}
    />
  );
}

/** Null from a service that knows no GIFs. */
function askForStatus(engine: Engine): Promise<GifStatus | null> {
  return fetchGifStatus(engine).catch((error: unknown) => {
    // Only a transient failure goes on to the panel, where Retry makes sense. Any other becomes
    // null, which the panel shows as GIFs not being set up.
    if (error instanceof ApiError && error.isTransient) throw error;
    return null;
  });
}

interface GifFailureProps {
  text: string;
  onRetry: () => void;
}

function GifFailure({ text, onRetry }: GifFailureProps) {
  return (
    <div className="gif-panel-note" role="alert">
      <p>{text}</p>
      <button type="button" className="button secondary small" onClick={onRetry}>
        Retry
      </button>
    </div>
  );
}

interface GifSearchProps {
  attribution: string | null;
  /** Null while it isn't known yet where they come from. What is sought can be typed by then. */
  onPick: ((gif: GifResult) => void) | null;
}

function GifSearch({ attribution, onPick }: GifSearchProps) {
  const [text, setText] = useState("");
  // Trimmed before it settles, so a space typed after "cat" leaves the query as it was and begins
  // no new search.
  const query = useSettled(text.trim(), GIF_SEARCH_DELAY_MS);
  const field = useSearchFocus();
  // The query is also the key of GifResults. A new query mounts it afresh, which drops the old
  // pages, error and running fetch instead of mixing them with the new ones.
  return (
    <div className="gif-panel">
      <div ref={field} className="gif-panel-head">
        <SearchField
          small
          label="Search GIFs"
          maxLength={LONGEST_QUERY}
          value={text}
          onValue={(value) => setText(cutText(value, LONGEST_QUERY))}
          onKeyDown={stepIntoGrid}
        />
      </div>
      {onPick ? <GifResults key={query} query={query} onPick={onPick} /> : <GifSkeleton />}
      {attribution && <p className="gif-panel-attribution">{attribution}</p>}
    </div>
  );
}

function GifResults({ query, onPick }: { query: string; onPick: (gif: GifResult) => void }) {
  const { results, error, retry, more } = useGifs(query);
  if (error) return <GifFailure text={error} onRetry={retry} />;
  // Undefined until the first page has come. An empty list is a different case: that search is
  // over and found nothing.
  if (!results) return <GifSkeleton />;
  if (results.length === 0) {
    return (
      <p className="gif-panel-note" role="status">
        No GIFs found{query && ` for "${query}"`}.
      </p>
    );
  }
  return <GifGrid results={results} onPick={onPick} onNearEnd={more} />;
}

interface GifGridProps {
  results: readonly GifResult[];
  onPick: (gif: GifResult) => void;
  onNearEnd: () => void;
}

function GifGrid({ results, onPick, onNearEnd }: GifGridProps) {
  const columns = inColumns(results);
  // A section of the grid keys is a column here, and an index is a place within that column,
  // counted from the top. No `show` is given, so the browser scrolls to the button that gets the
  // focus.
  const { onKeyDown, cell } = useGridKeys({
    counts: columns.map(({ length }) => length),
    beside: (from, step) =>
      tileBeside(
        columns.map((column) => column.map(heightOf)),
        from,
        step,
      ),
  });
  const watchEnd = ({ currentTarget }: UIEvent) => {
    const { scrollTop, clientHeight, scrollHeight } = currentTarget;
    // With 1000 of content, 400 in sight and 500 scrolled past, 100 are left, which is below 120,
    // so more is asked for. This repeats with every scroll event near the end; `more` ignores the
    // surplus calls.
    if (scrollHeight - clientHeight - scrollTop < NEAR_END) onNearEnd();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it
    <div className="gif-panel-results" onScroll={watchEnd} onKeyDown={onKeyDown}>
      {columns.map((column, section) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: columns are nothing but their places
        <div key={section}>
          {column.map((gif, index) => (
            <GifTile key={gif.id} gif={gif} onPick={() => onPick(gif)} keys={cell(section, index)} />
          ))}
        </div>
      ))}
    </div>
  );
}

/** In widths of its column. */
const heightOf = ({ preview }: GifResult) => preview.height / Math.max(1, preview.width);

/** Each goes to the column that is the shortest then, so that none changes its place when more come. */
export function inColumns(results: readonly GifResult[]): GifResult[][] {
  const columns = Array.from({ length: COLUMNS }, () => ({ height: 0, gifs: [] as GifResult[] }));
  for (const gif of results) {
    // The comparison is strict, so a tie goes to the column further left. Heights 1, 0.5, 0.5 and
    // 1 go to the first, second, second and, at a tie of 1 to 1, the first column again. The
    // outcome depends only on the GIFs before, so results may be appended but not reordered.
    const shortest = columns.reduce((one, other) => (other.height < one.height ? other : one));
    shortest.height += heightOf(gif);
    shortest.gifs.push(gif);
  }
  return columns.map(({ gifs }) => gifs);
}

/** The results for one query, page by page. */
function useGifs(query: string) {
  const engine = useEngine();
  const [page, setPage] = useState<GifPage | null>(null);
  const [error, setError] = useState<string | null>(null);
  // Its value means nothing by itself. Raising it makes the effect run again for the same query.
  const [attempt, setAttempt] = useState(1);
  // A ref and not state, because several scroll events can arrive before the next render, and each
  // must see at once that a fetch is running.
  const isFetching = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt begins anew
  useEffect(() => {
    // Belongs to one run of the effect. After an unmount or a newer attempt, a late answer finds
    // it false and changes nothing.
    let isWanted = true;
    fetchGifs(engine, query).then(
      (first) => isWanted && setPage(first),
      (failure) => isWanted && setError(errorMessageOr(failure, "Couldn't load GIFs.")),
    );
    return () => {
      isWanted = false;
    };
  }, [engine, query, attempt]);
  const retry = () => {
    // Without this the failure would stay on screen during the new attempt. With it gone and no
    // page there yet, the skeleton shows.
    setError(null);
    setAttempt(attempt + 1);
  };
  const more = async () => {
    // Nothing to do before the first page, after the last one, or while another page is on its
    // way.
    if (!page?.next || isFetching.current) return;
    isFetching.current = true;
    // A page that fails ends the list.
    const next = await fetchGifs(engine, query, page.next).catch(() => ({ results: [], next: null }));
    isFetching.current = false;
    // Pages can overlap, and an id serves as the tile's React key, so what earlier pages already
    // hold is left out. After a and b, a page of b and c adds only c.
    const known = new Set(page.results.map(({ id }) => id));
    const added = next.results.filter(({ id }) => !known.has(id));
    setPage({ results: [...page.results, ...added], next: next.next });
  };
  return { results: page?.results, error, retry, more: () => void more() };
}

interface GifTileProps {
  gif: GifResult;
  onPick: () => void;
  /** What makes it one of the grid's buttons. */
  keys: object;
}

function GifTile({ gif: { title, preview }, onPick, keys }: GifTileProps) {
  const engine = useEngine();
  const tile = useRef<HTMLButtonElement>(null);
  const isSeen = useSeen(tile);
  // Nothing is fetched until the tile has been seen; `isSeen` is among the dependencies, so the
  // load starts when it turns true. A picture that can't be had comes back as null, and the tile
  // keeps its skeleton.
  const { data: source } = useAsyncData(
    async () => (isSeen ? loadGifMedia(engine, preview.url) : null),
    [engine, isSeen, preview.url],
  );
  // The aspect ratio reserves the tile's height before its picture is there. It is the same
  // proportion that `inColumns` and the arrow keys reckon with.
  return (
    <button
      ref={tile}
      type="button"
      aria-label={`Send GIF: ${title || "GIF"}`}
      style={{ aspectRatio: `${preview.width} / ${preview.height}` }}
      onClick={onPick}
      {...keys}
    >
      {source ? <MotionAwareImage src={source} alt="" /> : <span className="skeleton" />}
    </button>
  );
}

function GifSkeleton() {
  return (
    <div className="gif-panel-results" role="status" aria-busy aria-label="Loading GIFs…">
      {Array.from({ length: COLUMNS }, (_, column) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: shapes without any content of their own
        <div key={column}>
          <span className="skeleton" />
          <span className="skeleton" />
          <span className="skeleton" />
        </div>
      ))}
    </div>
  );
}
