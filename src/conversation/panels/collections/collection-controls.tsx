/** Leads through the pages of a collection of messages. */
import { ChevronLeft, ChevronRight, LoaderCircle, RotateCw } from "lucide-react";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { useText } from "../../../i18n/text";
import type { MessageCollectionView } from "./use-message-collection";
import "./collection-controls.css";

export function CollectionControls({ collection }: { collection: MessageCollectionView }) {
  const text = useText();
  const { error, loading, supported, pageNumber, previous, next, refresh } = collection;
  return (
    <section className="collection-controls" aria-label={text("collection_pages")} aria-busy={loading}>
      <ErrorBanner text={error} />
      <div>
        {supported && (previous || next) && (
          <>
            <PageButton label={text("collection_previous")} disabled={loading} onClick={previous}>
              <ChevronLeft className="turns" size={16} aria-hidden />
            </PageButton>
            <span role="status">{text("collection_page", { page: pageNumber })}</span>
            <PageButton label={text("collection_next")} disabled={loading} onClick={next}>
              <ChevronRight className="turns" size={16} aria-hidden />
            </PageButton>
          </>
        )}
        {!supported && <p>{text("collection_cached")}</p>}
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
      </div>
    </section>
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
