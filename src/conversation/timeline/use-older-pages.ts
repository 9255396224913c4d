/**
 * Older messages are loaded page by page, as the reader scrolls up. Replies stand in their threads, so a page may bring few
 * rows, or none, and what doesn't fill the log can't be scrolled to load the next one: it follows by itself. After a page that
 * brought nothing, or couldn't be had, only the next connection asks again.
 */
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from "react";
import { useWhenOnline } from "../../application/ui/data/online-data";

interface OlderPagesOptions {
  log: RefObject<HTMLElement | null>;
  hasMore: boolean;
  /** The first of all loaded messages, whether it has a row or not. */
  oldest: string | undefined;
  onLoadOlder: () => Promise<unknown>;
}

export function useOlderPages({ log, hasMore, oldest, onLoadOlder }: OlderPagesOptions) {
  const [isLoading, setLoading] = useState(false);
  const running = useRef(false);
  const loadOlder = async () => {
    if (running.current || !hasMore) return;
    running.current = true;
    setLoading(true);
    try {
      await onLoadOlder();
    } finally {
      running.current = false;
      setLoading(false);
    }
  };

  const asked = useRef<string>(undefined);
  const fill = useEffectEvent(() => {
    if (!hasMore || isLoading || asked.current === oldest) return;
    // Last, since it may cost a layout.
    const hasRoom = log.current !== null && log.current.scrollHeight <= log.current.clientHeight;
    if (!hasRoom) return;
    asked.current = oldest;
    void loadOlder();
  });
  useWhenOnline(() => {
    asked.current = undefined;
    fill();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each of them there may be room still
  useEffect(() => fill(), [hasMore, isLoading, oldest]);
  return { isLoading, loadOlder: () => void loadOlder() };
}
