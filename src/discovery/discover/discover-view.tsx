/** Where people look for a community that shares what they like. */
import { Compass, LogIn, X } from "lucide-react";
import { useState } from "react";
import type { DiscoverCommunity } from "../../../contract/communities/discovery-records";
import { useShellDialogs } from "../../application/navigation/shell-dialogs";
import { failWith } from "../../application/readable-error";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { EmptyState } from "../../application/ui/empty-state";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { SearchField } from "../../application/ui/forms/search-field";
import { onceEach, type PagedData, usePagedData } from "../../application/ui/lists/list-data";
import { useMediaQuery } from "../../application/ui/media-query";
import { MascotArt } from "../../application/ui/pictures/mascot-art";
import { useSettled } from "../../application/ui/use-settled";
import { PHONE_LAYOUT_QUERY } from "../../application/ui/viewport";
import { useText } from "../../i18n/text";
import { DISCOVERY_LIMITS } from "../listing-settings";
import { CommunityCard } from "./community-card";
import { CommunityPreviewDialog } from "./community-preview-dialog";
import { DISCOVER_LISTING_FEATURE, fetchDiscoverPage, recordDiscoverClick } from "./discover-api";
import "./discover-view.css";

/**
 * How long the typed words must rest, in milliseconds, before they count as a search.
 */
const SEARCH_PAUSE_MS = 300;

/**
 * Holds three choices: the typed words, the tag and the community being previewed. The words, once
 * settled, and the tag decide which list is fetched, and Found draws it. A tag pressed on a card
 * comes back through `setTag` and so begins another list. The preview isn't among the things that
 * the list depends on, so opening or closing it fetches nothing.
 */
export default function DiscoverView() {
  const text = useText();
  const engine = useEngine();
  const dialogs = useShellDialogs();
  const isPhone = useMediaQuery(PHONE_LAYOUT_QUERY);
  // Decides three things here: the address and query of the list, the sentence under the heading,
  // and whether looking at a community is recorded.
  const hasTags = useServerFeature(DISCOVER_LISTING_FEATURE);
  const [typed, setTyped] = useState("");
  const [tag, setTag] = useState<string | null>(null);
  // The id of the community whose preview is open, or null while none is.
  const [previewed, setPreviewed] = useState<string | null>(null);
  // Trimmed before it settles, so a space before or after the words is no new search: " bikes "
  // and "bikes" give the same value.
  const words = useSettled(typed.trim(), SEARCH_PAUSE_MS);
  // Pages hang together by their cursor: the first is asked for with null, and an answer with
  // `nextCursor` 24 leads to a request with cursor 24. The array at the end names what makes it
  // another list. Without `words` or `tag` in it, a new search would leave the old communities
  // standing.
  const list = usePagedData(
    async (cursor: number | null) => {
      // Not awaited yet, so that the next line can attach `failWith` first. A failed request then
      // carries this view's own words to the banner in Found.
      const page = fetchDiscoverPage(engine, hasTags, { words, tag, cursor });
      const { communities, nextCursor } = await page.catch(failWith(text("discover_error")));
      return { items: communities, next: nextCursor };
    },
    [engine, hasTags, words, tag],
  );
  // Goes by the settled words rather than by `typed`, so that the heading changes together with
  // the search and not with each key. Spaces alone leave it false.
  const isFiltered = words !== "" || tag !== null;
  // The dialog opens without waiting for the recording, and a failure there is swallowed in
  // `recordDiscoverClick`, so it can't keep anybody from the preview.
  const preview = (id: string) => {
    if (hasTags) recordDiscoverClick(engine, id);
    setPreviewed(id);
  };
  // The heading over the list goes away for an empty result only. While `list.data` is still
  // missing, its length is undefined, which isn't 0, so the heading stays during loading. The chip
  // beside it is there as long as a tag is chosen, and pressing it sets the tag back to null.
  return (
    <main className="discover-view" aria-label={text("discover_title")}>
      <header className="discover-view-head">
        <Compass size={18} aria-hidden />
        <h1>{text("discover_title")}</h1>
        {/* Elsewhere it stands beside this view. */}
        {isPhone && (
          <button
            type="button"
            className="button secondary small"
            onClick={() => dialogs.open({ kind: "joinWorkspace" })}
          >
            <LogIn size={14} aria-hidden />
            Join with a code
          </button>
        )}
      </header>
      <div className="discover-view-body scroll">
        <div className="discover-view-column">
          <div className="discover-view-hero">
            <div>
              <h2>{text("discover_heading")}</h2>
              <p>{text(hasTags ? "discover_sub_tags" : "discover_sub")}</p>
              <SearchField
                label={text("discover_search")}
                maxLength={DISCOVERY_LIMITS.query}
                dir="auto"
                autoFocus
                value={typed}
                onValue={setTyped}
              />
            </div>
            <MascotArt pose="hello" size={120} />
          </div>
          <div className="discover-view-title">
            {list.data?.length !== 0 && <h2>{text(isFiltered ? "discover_results" : "discover_all")}</h2>}
            {tag !== null && (
              <button
                type="button"
                className="chip"
                aria-pressed
                title={text("discover_clear_tag")}
                onClick={() => setTag(null)}
              >
                {text("discover_tagged", { tag })}
                <X size={14} role="img" aria-label={text("discover_clear_tag")} />
              </button>
            )}
          </div>
          <Found list={list} isFiltered={isFiltered} onPreview={preview} onTag={setTag} />
        </div>
      </div>
      {previewed !== null && <CommunityPreviewDialog id={previewed} onClose={() => setPreviewed(null)} />}
    </main>
  );
}

interface FoundProps {
  /**
   * Owned by DiscoverView. Found reads it and calls its `reload` and its `more.load`.
   */
  list: PagedData<DiscoverCommunity>;
  /**
   * Picks between two texts for an empty list: nothing matches, or there is nothing at all.
   */
  isFiltered: boolean;
  onPreview: (id: string) => void;
  onTag: (tag: string) => void;
}

/**
 * Draws the list in whichever state it is. Missing data isn't the same as an empty array: after a
 * failed first request `data?.length` is undefined, so the banner shows without the claim that no
 * community was found. `onceEach` drops a community that a later page brings again, which also
 * keeps the React keys unique.
 */
function Found({ list, isFiltered, onPreview, onTag }: FoundProps) {
  const text = useText();
  // `more` is there only when a further page can be asked for, and it has its own `loading` and
  // `error`, so the cards stay in place while that page comes. The banner shows the list's error
  // before that of the further page, and its button reloads the list in both cases.
  const { data, more } = list;
  if (list.loading) return <CardShapes />;
  return (
    <>
      {data?.length === 0 && (
        <EmptyState
          picture={<MascotArt pose="confused" size={140} />}
          title={text(isFiltered ? "discover_none_match" : "discover_none")}
        />
      )}
      <ul className="discover-view-list">
        {onceEach(data ?? []).map((community) => (
          <CommunityCard
            key={community.id}
            community={community}
            onPreview={() => onPreview(community.id)}
            onTag={onTag}
          />
        ))}
      </ul>
      <ErrorBanner text={list.error ?? more?.error}>
        <button type="button" className="button secondary small" onClick={list.reload}>
          {text("discover_retry")}
        </button>
      </ErrorBanner>
      {more && (
        <button
          type="button"
          className="button secondary discover-view-more"
          disabled={more.loading}
          onClick={more.load}
        >
          {text("discover_more")}
        </button>
      )}
    </>
  );
}

/**
 * Three grey shapes in place of the cards. They hold no text, so the label and the status role are
 * what a screen reader gets.
 */
function CardShapes() {
  const text = useText();
  return (
    <div className="discover-view-list" role="status" aria-busy aria-label={text("collection_loading")}>
      <div className="skeleton discover-view-shape" />
      <div className="skeleton discover-view-shape" />
      <div className="skeleton discover-view-shape" />
    </div>
  );
}
