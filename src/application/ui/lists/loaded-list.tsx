/** A long list with what it loads: the shape of its rows, a failure with a way out, nothing, or the rows and more of them. */
import { type ReactNode, useEffect, useEffectEvent, useRef } from "react";
import { useSharedText } from "../../../i18n/one-language";
import type { AsyncData } from "../data/async-data";
import { Loaded } from "../data/loaded";
import { ErrorBanner } from "../forms/forms";
import { SkeletonRows } from "../skeleton";
import type { MoreRows, PagedData } from "./list-data";
import { LongList, type LongListProps } from "./long-list";
import "./loaded-list.css";

const NEAR = "800px";

interface LoadedListProps<Item> extends Omit<LongListProps<Item>, "items" | "isPart"> {
  from: AsyncData<readonly Item[]> & Partial<Pick<PagedData<Item>, "more">>;
  /** Stands there when there is nothing, or nothing was found. */
  empty: ReactNode;
  /** What the button says that brings the next page, for whoever is there before it. */
  moreLabel?: string;
}

export function LoadedList<Item>({ from, empty, moreLabel = "Show more", ...list }: LoadedListProps<Item>) {
  const { more = null } = from;
  return (
    <Loaded from={from} shape={<SkeletonRows of="people" count={8} />}>
      {(items) => {
        if (items.length === 0 && !more) return empty;
        return (
          <>
            <LongList {...list} items={items} isPart={more !== null} />
            {more && <NextPage key={items.length} more={more} label={moreLabel} />}
          </>
        );
      }}
    </Loaded>
  );
}

/** Loads as soon as it comes near the part in sight. After a failure it waits to be asked. */
function NextPage({ more, label }: { more: MoreRows; label: string }) {
  const text = useSharedText();
  const { loading, error, load } = more;
  const place = useRef<HTMLDivElement>(null);
  const loadWhenNear = useEffectEvent(() => {
    if (!loading && error === null) load();
  });
  useEffect(() => {
    if (!place.current) return;
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && loadWhenNear(), {
      scrollMargin: NEAR,
    });
    observer.observe(place.current);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={place} className="loaded-list-next">
      <ErrorBanner text={error}>
        <button type="button" className="button secondary small" onClick={load}>
          {text("desktop_try_again")}
        </button>
      </ErrorBanner>
      {loading && <SkeletonRows of="people" count={2} />}
      {!loading && error === null && (
        <button type="button" className="button secondary small" onClick={load}>
          {label}
        </button>
      )}
    </div>
  );
}
