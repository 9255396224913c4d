/** What a search has found, as the list that its field leads through. */
import { findWords } from "../../../contract/text/searching";
import type { SearchRow, SearchSection } from "./search-rows";
import "./search-results.css";

export const RESULTS = "search-results";
export const resultId = (key: string) => `search-result-${key}`;

interface SearchResultsProps {
  sections: readonly SearchSection[];
  query: string;
  activeKey?: string;
  onOpen: (row: SearchRow) => void;
}

export function SearchResults({ sections, query, activeKey, onOpen }: SearchResultsProps) {
  return (
    <div
      id={RESULTS}
      className="search-results"
      role="listbox"
      aria-label="Results"
      hidden={sections.length === 0}
    >
      {sections.map(({ id, title, rows }) => (
        // biome-ignore lint/a11y/useSemanticElements: a group of options has no element of its own
        <div key={id} role="group" aria-label={title}>
          <div className="group-heading" aria-hidden>
            {title}
          </div>
          {rows.map((row) => (
            <ResultRow
              key={row.key}
              row={row}
              query={query}
              isActive={row.key === activeKey}
              onOpen={() => onOpen(row)}
            />
          ))}
        </div>
      ))}
    </div>
  );
}

interface ResultRowProps {
  row: SearchRow;
  query: string;
  isActive: boolean;
  onOpen: () => void;
}

function ResultRow({ row, query, isActive, onOpen }: ResultRowProps) {
  return (
    <button
      type="button"
      id={resultId(row.key)}
      role="option"
      aria-selected={isActive}
      tabIndex={-1}
      className="person-row"
      onClick={onOpen}
    >
      <span className="search-results-icon">{row.icon}</span>
      <span className="two-lines">
        <strong dir="auto">
          <Highlighted text={row.title} words={query} />
        </strong>
        <small>{row.subtitle}</small>
      </span>
    </button>
  );
}

/** Shows why a row was found. */
function Highlighted({ text, words }: { text: string; words: string }) {
  const found = findWords(text, words);
  if (!found) return text;
  const { start, end } = found;
  return (
    <>
      {text.slice(0, start)}
      <mark>{text.slice(start, end)}</mark>
      {text.slice(end)}
    </>
  );
}
