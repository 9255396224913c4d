import type { SettingsPage } from "../../application/navigation/routes";
import { SETTINGS_SEARCH_INDEX } from "./settings-index";
import "./settings-scope.css";

/** Their own heads say it to the eye. */
const SAID_BY_PAGE: readonly SettingsPage[] = ["profile", "leaderboards", "points"];

/** Whom a change on the page concerns, and what it is about. */
export function SettingsScope({ page }: { page: SettingsPage }) {
  const entry = SETTINGS_SEARCH_INDEX[page];
  if (!entry) return null;
  return (
    <p className={SAID_BY_PAGE.includes(page) ? "visually-hidden" : "settings-scope"}>
      <strong>{entry.scope}</strong>
      <br />
      {entry.description}
    </p>
  );
}
