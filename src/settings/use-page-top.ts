import { type RefObject, useLayoutEffect } from "react";

/** Each page begins at its top, however far the one before it was scrolled. */
export function usePageTop(column: RefObject<HTMLElement | null>, page: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page has come
  useLayoutEffect(() => {
    if (column.current) column.current.scrollTop = 0;
  }, [column, page]);
}
