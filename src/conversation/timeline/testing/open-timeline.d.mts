import type { Page } from "playwright-core";
import type { TimelinePage } from "./timeline-page";

declare global {
  interface Window {
    timeline: TimelinePage;
  }
}

export interface TimelineBrowser {
  /** The query says how many messages there are, "n=5000", and "still" asks for less motion. */
  open(query: string): Promise<Page>;
  close(): Promise<void>;
}

export function openTimelineBrowser(): Promise<TimelineBrowser>;
