import { X } from "lucide-react";
import type { KeyboardEvent } from "react";
import { SearchField } from "../../application/ui/forms/search-field";
import "./settings-search-field.css";

interface SettingsSearchFieldProps {
  query: string;
  onQuery: (query: string) => void;
  /** Enter asks for the first page that was found. */
  onEnter: () => void;
}

export function SettingsSearchField({ query, onQuery, onEnter }: SettingsSearchFieldProps) {
  const pressKey = (event: KeyboardEvent) => {
    if (query === "") return;
    if (event.key === "Enter") onEnter();
    if (event.key !== "Escape") return;
    // The next one closes the settings.
    event.preventDefault();
    event.stopPropagation();
    onQuery("");
  };
  return (
    <div className="settings-search-field">
      <SearchField
        small
        label="Search settings"
        autoComplete="off"
        value={query}
        onValue={onQuery}
        onKeyDown={pressKey}
      />
      {query !== "" && (
        <button
          type="button"
          className="icon-button"
          aria-label="Clear settings search"
          onClick={() => onQuery("")}
        >
          <X size={14} aria-hidden />
        </button>
      )}
    </div>
  );
}
