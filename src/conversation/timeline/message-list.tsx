/** The loaded messages of a conversation, or of one thread, as a log that keeps the reader's place. */
import { ArrowDown } from "lucide-react";
import {
  type MouseEvent,
  memo,
  type ReactNode,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { refreshThreadCounts } from "../../application/engine/messages/history";
import type { LocalMessage } from "../../application/messages/local-message";
import { onJumpToMessage } from "../../application/navigation/jump-to-message";
import { usePreferences } from "../../application/preferences/prefs";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { formatterLocale } from "../../i18n/dates";
import { pluralize } from "../../i18n/pluralize";
import { useText } from "../../i18n/text";
import { MessageActions } from "../message/message-actions";
import { MessageRow, messageElementId } from "../message/message-row";
import { DayLine, UnreadLine } from "./lines";
import { createBlockPlan } from "./message-blocks";
import { createNews } from "./news";
import { useSpeakers } from "./speakers";
import { useTabWay } from "./tab-way";
import { createRowPlan, NO_MARKS, type RowMarks, type TimelineRow } from "./timeline-rows";
import { ConversationTyping } from "./typing-line";
import { useOlderPages } from "./use-older-pages";
import { useOwnMessages } from "./use-own-messages";
import { useScrollAnchor } from "./use-scroll-anchor";
import { type SetMarks, type TimelinePlaceProps, useTimelinePlace } from "./use-timeline-place";
import "./message-list.css";

const LOAD_OLDER_PX = 200;
const HIGHLIGHT_MS = 1700;
/** Screen readers look a little later at what has changed. */
const TELLING_MS = 1000;
const NO_COUNTS: ReadonlyMap<string, number> = new Map();

interface MessageListProps extends TimelinePlaceProps {
  /** Oldest first. */
  items: readonly LocalMessage[];
  /** An older page can still be loaded. */
  hasMore: boolean;
  onLoadOlder: () => Promise<unknown>;
  /** Up to when the user had read; null when nothing was unread. */
  unreadAfter?: number | null;
  /** The service's first page is in. */
  historyReady?: boolean;
  /** The items are an older stretch. */
  detached?: boolean;
  onReading?: (isAtLatest: boolean) => void;
  onLoadLatest?: () => Promise<unknown>;
  /** Stands above the first message that there ever was. */
  start?: ReactNode;
}

export function MessageList(props: MessageListProps) {
  const { conversationId, items, hasMore, historyReady = true, detached = false } = props;
  const [marks, setMarks] = useState(NO_MARKS);
  const rows = useRows(props, marks);
  const { scroller, onScroll, away, unseen, latest, jumpTo } = useScrollAnchor({
    entries: rows,
    detached,
    onReading: props.onReading,
  });
  const { isLoading, loadOlder } = useOlderPages({
    log: scroller,
    hasMore,
    oldest: items[0]?.id,
    onLoadOlder: props.onLoadOlder,
  });
  useTellingNews(scroller, rows, historyReady && !detached);
  const jump = useJump(scroller, jumpTo, setMarks);
  const place = useTimelinePlace(props, jump, setMarks);
  const blocks = useBlocks(rows);
  const tabWay = useTabWay(scroller);
  const find = (id: string) => items.find((message) => message.id === id);

  return (
    <div className="message-list">
      <div
        ref={scroller}
        className="message-list-log"
        role="log"
        aria-label="Messages"
        // What was said long ago is no news.
        aria-busy={!historyReady || isLoading}
        aria-relevant="additions"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys scroll it, and lead to its messages
        tabIndex={0}
        onScroll={({ currentTarget }) => {
          if (onScroll() && currentTarget.scrollTop < LOAD_OLDER_PX) loadOlder();
        }}
        onKeyDown={(event) => {
          const { key, target, currentTarget } = event;
          tabWay.pressKey(event);
          if (target !== currentTarget || key !== "ArrowUp") return;
          // Scrolling as well, the browser would push the message out of sight.
          event.preventDefault();
          focusLastVisible(currentTarget);
        }}
      >
        <MessageActions place={place} find={find} editing={marks.editing}>
          <header aria-live="off">
            {hasMore && (
              <button
                type="button"
                className="button secondary small message-list-earlier"
                // Not "disabled": the keyboard would lose its place.
                aria-disabled={isLoading}
                onClick={loadOlder}
              >
                {isLoading ? "Loading earlier messages…" : "Load earlier messages"}
              </button>
            )}
            {!hasMore && historyReady && props.start}
          </header>
          {blocks.map(({ name, rows: blockRows }) => (
            <Block key={name} rows={blockRows} />
          ))}
        </MessageActions>
      </div>
      {tabWay.end}
      <div className="message-list-foot">
        <ConversationTyping conversationId={conversationId} />
        {(away || unseen > 0 || detached) && (
          <LatestButton
            conversationId={conversationId}
            unseen={unseen}
            onLoad={detached ? props.onLoadLatest : undefined}
            onLatest={latest}
            // The button goes when the end is reached, and the keys' place with it.
            onPressed={() => scroller.current?.focus({ preventScroll: true })}
          />
        )}
      </div>
    </div>
  );
}

function useRows(props: MessageListProps, marks: RowMarks): readonly TimelineRow[] {
  const { conversationId, items, threadRoot = null, unreadAfter = null } = props;
  const engine = useEngine();
  const speakers = useSpeakers(conversationId, items);
  const serverThreadCounts = useAppState((state) => state.serverThreadCounts[conversationId]) ?? NO_COUNTS;
  const waiting = useAppState((state) => state.waiting);
  const threadRev = useAppState((state) => state.threadRevs.get(conversationId));
  const timeFormat = useTimeFormat();
  // biome-ignore lint/correctness/useExhaustiveDependencies: threads may have changed with the number
  useEffect(() => void refreshThreadCounts(engine, conversationId), [engine, conversationId, threadRev]);
  const [plan] = useState(createRowPlan);
  return useMemo(
    () =>
      plan({
        messages: items,
        threadRoot,
        speakers,
        unreadAfter,
        serverThreadCounts,
        marks,
        waiting,
        timeFormat,
      }),
    [plan, items, threadRoot, speakers, unreadAfter, serverThreadCounts, marks, waiting, timeFormat],
  );
}

/** The rows don't follow the language and the clock style themselves. */
function useTimeFormat(): string {
  useText();
  const { timeFormat } = usePreferences();
  return `${timeFormat} ${formatterLocale()}`;
}

function useBlocks(rows: readonly TimelineRow[]) {
  const [divide] = useState(() => createBlockPlan<TimelineRow>(({ message }) => message.id));
  return useMemo(() => divide(rows), [divide, rows]);
}

type Scroller = ReturnType<typeof useScrollAnchor>["scroller"];

function rowIn(scroller: Scroller, messageId: string): HTMLElement | null {
  // An open thread shows some messages a second time, under the same id.
  return scroller.current?.querySelector<HTMLElement>(`#${CSS.escape(messageElementId(messageId))}`) ?? null;
}

/** Each row is silent, whatever comes and goes in it, but for the moment in which it has news. */
function useTellingNews(scroller: Scroller, rows: readonly TimelineRow[], current: boolean): void {
  const [newsIn] = useState(createNews);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  useLayoutEffect(() => {
    const news = newsIn(rows, current);
    if (news.length === 0) return;
    for (const { id } of news) rowIn(scroller, id)?.removeAttribute("aria-live");
    clearTimeout(timer.current);
    timer.current = setTimeout(() => {
      const told = scroller.current?.querySelectorAll(".message-row:not([aria-live])") ?? [];
      for (const row of told) row.setAttribute("aria-live", "off");
    }, TELLING_MS);
  }, [scroller, rows, current, newsIn]);
}

/** Answers the function that brings a message into sight. Only a timeline that shows the message does anything. */
function useJump(scroller: Scroller, jumpTo: (row: HTMLElement) => void, setMarks: SetMarks) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const jump = (messageId: string) => {
    // The message may be on its way onto the page.
    requestAnimationFrame(() => {
      const row = rowIn(scroller, messageId);
      if (!row) return;
      jumpTo(row);
      setMarks((marks) => ({ ...marks, highlighted: messageId }));
      clearTimeout(timer.current);
      timer.current = setTimeout(() => setMarks((marks) => ({ ...marks, highlighted: null })), HIGHLIGHT_MS);
    });
  };
  const onJump = useEffectEvent((messageId: string): boolean => {
    jump(messageId);
    return rowIn(scroller, messageId) !== null;
  });
  useEffect(() => onJumpToMessage((messageId) => onJump(messageId)), []);
  return jump;
}

function focusLastVisible(log: HTMLElement): void {
  const { bottom } = log.getBoundingClientRect();
  const rows = [...log.querySelectorAll<HTMLElement>(".message-row")];
  rows.findLast((row) => row.getBoundingClientRect().top < bottom)?.focus({ preventScroll: true });
}

interface BlockProps {
  rows: readonly TimelineRow[];
}

const Block = memo(
  function Block({ rows }: BlockProps) {
    const [isMeasured, setMeasured] = useState(false);
    // Laid out in full once, so that the browser knows the block's height before it may skip it.
    const measure = useCallback((element: HTMLDivElement) => {
      const observer = new ResizeObserver(() => setMeasured(true));
      observer.observe(element);
      return () => observer.disconnect();
    }, []);
    return (
      <div
        ref={isMeasured ? undefined : measure}
        className={isMeasured ? "message-list-block measured" : "message-list-block"}
      >
        {rows.map((row) => (
          <Row key={row.message.id} row={row} />
        ))}
      </div>
    );
  },
  ({ rows: one }, { rows: other }) =>
    one === other || (one.length === other.length && one.every((row, at) => row === other[at])),
);

/** Draws again only for another row record. */
const Row = memo(function Row({ row }: { row: TimelineRow }) {
  return (
    <>
      {row.startsDay && <DayLine time={row.message.sortTs} />}
      {row.startsUnread && <UnreadLine />}
      <MessageRow row={row} />
    </>
  );
});

interface LatestButtonProps {
  conversationId: string;
  unseen: number;
  /** Brings the newest messages back first. */
  onLoad?: () => Promise<unknown>;
  onLatest: () => void;
  onPressed: () => void;
}

function LatestButton({ conversationId, unseen, onLoad, onLatest, onPressed }: LatestButtonProps) {
  const { busy, error, run } = useAction(failedToLoad);
  const go = async () => {
    await onLoad?.();
    onLatest();
  };
  const press = ({ currentTarget }: MouseEvent) => {
    const isByKeys = currentTarget.matches(":focus-visible");
    void run(() => go().then(() => isByKeys && onPressed()));
  };
  useOwnMessages({ conversationId, threadRoot: null }, onLoad !== undefined, () => void run(go));
  const arrived = pluralize(unseen, "new message");
  const label = unseen > 0 ? arrived : "Jump to latest";
  return (
    <>
      <button type="button" className="button secondary small message-list-latest" onClick={press}>
        <ArrowDown size={14} aria-hidden />
        {busy ? "Loading latest…" : label}
      </button>
      {error && (
        <p className="banner error" role="alert">
          {error}
        </p>
      )}
    </>
  );
}

const failedToLoad = () => "Couldn't load the latest messages. Try again.";
