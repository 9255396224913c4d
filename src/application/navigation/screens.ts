/** The sections that have a screen of their own, so that no button leads nowhere. The shell draws them. */
import type { Org } from "../../../contract/communities/community-records";
import type { Route, RouteSection } from "./routes";

const SCREEN_SECTIONS = [
  "activity",
  "discover",
  "friends",
  "later",
  "lobby",
  "settings",
  "workspace",
] as const satisfies readonly RouteSection[];
export type ScreenSection = (typeof SCREEN_SECTIONS)[number];

export interface ScreenProps {
  route: Route;
  /** The selected one. */
  community: Org | null;
}

export function hasScreen(section: RouteSection): section is ScreenSection {
  return (SCREEN_SECTIONS as readonly RouteSection[]).includes(section);
}
