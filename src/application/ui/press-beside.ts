import type { MouseEvent } from "react";

/** A press beside a window closes it. The second one of a double click is still meant for what was there before. */
export function isPressBeside({ target, currentTarget, detail }: MouseEvent): boolean {
  return target === currentTarget && detail < 2;
}
