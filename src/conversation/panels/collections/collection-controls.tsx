/** Leads through the pages of a collection of messages. */
import { ChevronLeft, ChevronRight, LoaderCircle, RotateCw } from "lucide-react";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { SearchField } from "../../../application/ui/forms/search-field";
import { useText } from "../../../i18n/text";
import type { MessageCollectionView } from "./use-message-collection";
import "./collection-controls.css";

export function CollectionControls({ collection }: { collection: MessageCollectionView }) {
  const text = useText();
  const { error, loading, supported, pageNumber, previous, next } = collection;
  const hasPages = supported && (previous || next);
  if (!error && !hasPages && supported) return null;
  return (
    <section className="collection-controls" aria-label={text("collection_pages")} aria-busy={loading}>
      <ErrorBanner text={error} />
      {hasPages && (
        <div>
          <PageButton label={text("collection_previous")} disabled={loading} onClick={previous}>
            <ChevronLeft className="turns" size={16} aria-hidden />
          </PageButton>
          <span role="status">{text("collection_page", { page: pageNumber })}</span>
          <PageButton label={text("collection_next")} disabled={loading} onClick={next}>
            <ChevronRight className="turns" size={16} aria-hidden />
          </PageButton>
        </div>
      )}
      {!supported && <p>{text("collection_cached")}</p>}
    </section>
  );
}

/** Stands in a row with something else: alone it would take a line from what the panel shows. */
export function RefreshButton({ collection }: { collection: MessageCollectionView }) {
  const text = useText();
  const { loading, refresh } = collection;
  return (
    <button
      type="button"
      className="icon-button"
      aria-label={text(loading ? "collection_loading" : "collection_refresh")}
      title={text("collection_refresh")}
      disabled={loading}
      onClick={refresh}
    >
      {loading ? (
        <LoaderCircle className="forms-spinner" size={16} aria-hidden />
      ) : (
        <RotateCw size={16} aria-hidden />
      )}
    </button>
  );
}

interface CollectionFilterProps {
  collection: MessageCollectionView;
  label: string;
  value: string;
  onValue: (value: string) => void;
}

/** Finds within the page that is shown. */
export function CollectionFilter({ collection, label, value, onValue }: CollectionFilterProps) {
  return (
    <div className="collection-tools">
      <SearchField label={label} placeholder="Filter this page" small value={value} onValue={onValue} />
      <RefreshButton collection={collection} />
    </div>
  );
}

interface PageButtonProps {
  label: string;
  disabled: boolean;
  /** Null where there is no such page. */
  onClick: (() => void) | null;
  children: React.ReactNode;
}

function PageButton({ label, disabled, onClick, children }: PageButtonProps) {
  return (
    <button
      type="button"
      className="icon-button"
      aria-label={label}
      title={label}
      disabled={disabled || onClick === null}
      onClick={onClick ?? undefined}
    >
      {children}
    </button>
  );
}
