/** Pages through a collection of messages, and follows every change of what it shows. */
import { useEffect, useState } from "react";
import { type HistoryCursor, messageCollection } from "../../../application/engine/messages/history";
import { findMessages } from "../../../application/history/backup-copies";
import type { LocalMessage } from "../../../application/messages/local-message";
import { failWith } from "../../../application/readable-error";
import { useAppState, useEngine, useServerFeature } from "../../../application/state/engine-context";
import { type AsyncData, useAsyncData } from "../../../application/ui/data/async-data";
import { useOnlineData } from "../../../application/ui/data/online-data";
import { useSettled } from "../../../application/ui/use-settled";
import {
  type CollectionContent,
  type CollectionName,
  readCollection,
  type ServedPage,
} from "./message-collection";

/** In a lively community something changes all the time. */
const RELOAD_PAUSE_MS = 500;

export interface MessageCollectionView {
  /** Null until it is there. */
  page: CollectionContent | null;
  error: string | null;
  /** The user waits for it. */
  loading: boolean;
  /** The service can be asked; otherwise this is what the device has. */
  supported: boolean;
  pageNumber: number;
  /** Towards newer messages; null on the first page. */
  previous: (() => void) | null;
  /** Back to the first page; null there. */
  newest: (() => void) | null;
  next: (() => void) | null;
  refresh: () => void;
}

type Served = { before: HistoryCursor | null; page: ServedPage | null };

/** A component that can change its conversation or thread is keyed by it. */
export function useMessageCollection({
  conversationId,
  kind,
  rootId,
}: CollectionName): MessageCollectionView {
  const engine = useEngine();
  const supported = useServerFeature("message-collections");
  /** Where each page after the first one begins. */
  const [places, setPlaces] = useState<readonly HistoryCursor[]>([]);
  const [isAsked, setAsked] = useState(false);
  const before = places.at(-1) ?? null;
  const changes = useAppState(({ collectionRevs, threadRevs }) => {
    const threadRev = kind === "threads" && threadRevs.get(conversationId);
    return `${collectionRevs.get(conversationId)} ${threadRev}`;
  });
  const settledChanges = useSettled(changes, RELOAD_PAUSE_MS);
  const served = useOnlineData<Served>(async () => {
    if (!supported) return { before, page: null };
    const page = await messageCollection(engine, conversationId, kind, before, rootId).catch(
      failWith("Couldn't load messages. Try again."),
    );
    return { before, page: { ...page, isNewest: before === null } };
  }, [engine, supported, conversationId, kind, rootId, before, settledChanges]);

  // What was loaded for another place is no answer.
  const current = served.data?.before === before ? served.data : null;
  const page = useContent({ conversationId, kind, rootId }, current);
  if (isAsked && !served.loading) setAsked(false);
  const nextPlace = current?.page?.nextCursor;
  const loading = page ? served.loading && isAsked : served.loading || served.error === null;
  return {
    page,
    error: served.error,
    loading,
    supported,
    pageNumber: places.length + 1,
    previous: before && (() => setPlaces(places.slice(0, -1))),
    newest: before && (() => setPlaces([])),
    next: nextPlace ? () => setPlaces([...places, nextPlace]) : null,
    refresh: () => {
      setAsked(true);
      served.reload();
    },
  };
}

/** As the device has it now. */
function useContent({ conversationId, kind, rootId }: CollectionName, served: Served | null) {
  const engine = useEngine();
  const writes = useMessageWrites();
  const { data }: AsyncData<{ served: Served; content: CollectionContent } | null> = useAsyncData(
    async () =>
      served && {
        served,
        content: await readCollection(engine, { conversationId, kind, rootId }, served.page),
      },
    [engine, conversationId, kind, rootId, served, writes],
  );
  return served && data?.served.before === served.before ? data.content : null;
}

/** Counts them. */
function useMessageWrites(): number {
  const { store } = useEngine();
  const [writes, setWrites] = useState(0);
  useEffect(() => store.onMessagesWritten(() => setWrites((count) => count + 1)), [store]);
  return writes;
}

/** What the device knows of, the newest first. */
export function usePinnedMessages(conversationId: string) {
  const engine = useEngine();
  const writes = useMessageWrites();
  const isPinned = ({ pinned, deleted }: LocalMessage) => pinned && !deleted;
  const find = () => findMessages(engine, isPinned, Number.POSITIVE_INFINITY, conversationId);
  return useAsyncData(find, [engine, conversationId, writes]).data ?? [];
}
