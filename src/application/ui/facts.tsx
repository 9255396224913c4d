import { Fragment, type ReactNode } from "react";

interface FactsProps {
  /** What is missing is left out. */
  of: readonly ReactNode[];
}

/** A line such as "Ada · #general · 9:40". Each keeps its own direction, so that a name doesn't turn their order round. */
export function Facts({ of }: FactsProps) {
  return of.filter(Boolean).map((fact, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a fact is only its place in the line
    <Fragment key={place}>
      {place > 0 && " · "}
      <bdi>{fact}</bdi>
    </Fragment>
  ));
}
