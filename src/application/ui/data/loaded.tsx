/** A part of a screen with what it loads: the shape of it at first, a failure with a way out, then the content. */
import type { ReactNode } from "react";
import { FailedState } from "../empty-state";
import { SkeletonRows } from "../skeleton";
import type { AsyncData } from "./async-data";

interface LoadedProps<T> {
  from: AsyncData<T>;
  /** The shape of what comes; rows without it. */
  shape?: ReactNode;
  children: (data: T) => ReactNode;
}

/** What was loaded before stays while a newer answer is on its way, and when it fails. */
export function Loaded<T>({ from, shape = <SkeletonRows />, children }: LoadedProps<T>) {
  if (from.data !== null) return children(from.data);
  if (from.loading) return shape;
  return <FailedState title={from.error ?? undefined} onRetry={from.reload} />;
}
