import { Fragment, type ReactNode } from "react";
import { isRightToLeft } from "./viewport";

interface FactsProps {
  /** What is missing is left out. */
  of: readonly ReactNode[];
  between?: string;
}

/**
 * A line such as "Ada · #general · 9:40". Each keeps its own direction, so that a name doesn't turn their order round, and
 * together they run as the page does.
 */
export function Facts({ of, between = " · " }: FactsProps) {
  return (
    <bdi dir={isRightToLeft() ? "rtl" : "ltr"}>
      {of.filter(Boolean).map((fact, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a fact is only its place in the line
        <Fragment key={place}>
          {place > 0 && between}
          <bdi>{fact}</bdi>
        </Fragment>
      ))}
    </bdi>
  );
}
