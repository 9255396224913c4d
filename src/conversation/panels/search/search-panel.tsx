/** Finds what was said in one conversation. */
import { useEffect, useId, useState } from "react";
import {
  type FoundMessages,
  parseSearchQuery,
  type SearchQuery,
  searchMessages,
} from "../../../application/lists/message-search";
import type { LocalMessage } from "../../../application/messages/local-message";
import { errorMessageOr } from "../../../application/readable-error";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { SearchField } from "../../../application/ui/forms/search-field";
import { SkeletonRows } from "../../../application/ui/skeleton";
import { useText } from "../../../i18n/text";
import { MessageLink } from "../message-link";
import { Panel, PanelBody } from "../panel";
import type { PanelProps } from "../panel-place";
import { useShowMessage } from "../use-show-message";
import { excerptAround } from "./excerpt";
import "./search-panel.css";

const SHORTEST_WORDS = 2;
const PAUSE_MS = 200;

/** What a chip adds; the user types the rest. */
const FILTERS: readonly { label: string; token: string }[] = [
  { label: "From", token: "from:" },
  { label: "Photos", token: "has:image " },
  { label: "Videos", token: "has:video " },
  { label: "Files", token: "has:file " },
  { label: "Links", token: "has:link " },
  { label: "Before", token: "before:" },
  { label: "After", token: "after:" },
];

const HINT =
  "Searches every message in your conversations. Narrow it with from:name, has:image, has:video, has:file, has:link, before:2026-10-01 or after:2026-10-01.";

export function SearchPanel({ conversation, onClose }: PanelProps) {
  const text = useText();
  const fieldId = useId();
  const [typed, setTyped] = useState("");
  const revision = useAppState(({ messagesRev }) => messagesRev);
  const addFilter = (token: string) => {
    const before = typed.trim();
    setTyped(before ? `${before} ${token}` : token);
    document.getElementById(fieldId)?.focus();
  };
  return (
    <Panel
      title={text("conv_search")}
      head={
        <SearchField
          id={fieldId}
          label={text("conv_search")}
          placeholder="Search, or from: has: before: after:"
          small
          value={typed}
          onValue={setTyped}
          autoFocus
        />
      }
      onClose={onClose}
      closeLabel={text("conv_close_search")}
    >
      <fieldset className="search-panel-filters" aria-label="Filters">
        {FILTERS.map(({ label, token }) => (
          <button key={label} type="button" className="chip" onClick={() => addFilter(token)}>
            {label}
          </button>
        ))}
      </fieldset>
      <PanelBody>
        <Results key={revision} conversationId={conversation.id} typed={typed.trim()} />
      </PanelBody>
    </Panel>
  );
}

function isSearchable({ text, from, has, before, after }: SearchQuery): boolean {
  const hasFilter = from !== null || has.length > 0 || before !== null || after !== null;
  return hasFilter || text.length >= SHORTEST_WORDS;
}

interface Found extends FoundMessages {
  /** What was asked. */
  typed: string;
  words: string;
}

/** Null until there is an answer; what is overtaken by more typing is dropped, and mostly never asked. */
function useSearch(conversationId: string, typed: string) {
  const engine = useEngine();
  const [found, setFound] = useState<Found | null>(null);
  const [error, setError] = useState<string | null>(null);
  useEffect(() => {
    const query = parseSearchQuery(typed);
    setError(null);
    if (!isSearchable(query)) {
      setFound(null);
      return;
    }
    let isCurrent = true;
    const search = async () => {
      try {
        const answer = await searchMessages(engine, typed, conversationId);
        if (isCurrent) setFound({ ...answer, typed, words: query.text });
      } catch (failure) {
        if (isCurrent) setError(errorMessageOr(failure, "Couldn't search. Try again."));
      }
    };
    const timer = setTimeout(() => void search(), PAUSE_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [engine, conversationId, typed]);
  return { found, error };
}

interface ResultsProps {
  conversationId: string;
  typed: string;
}

function Results({ conversationId, typed }: ResultsProps) {
  const { found, error } = useSearch(conversationId, typed);
  if (!isSearchable(parseSearchQuery(typed))) return <p className="panel-note">{HINT}</p>;
  if (error) return <ErrorBanner text={error} />;
  if (!found) return <SkeletonRows of="people" />;
  const { words, messages, limits } = found;
  if (messages.length === 0) {
    return (
      <div role="status">
        <p className="panel-note">
          {words ? `No messages here match “${found.typed}”.` : "No messages here match these filters."}
        </p>
        {limits && <p className="panel-note">{limits}</p>}
      </div>
    );
  }
  return (
    <>
      <MessageLinks key={found.typed} conversationId={conversationId} words={words} messages={messages} />
      {limits && <p className="panel-note">{limits}</p>}
    </>
  );
}

interface MessageLinksProps extends Pick<Found, "words" | "messages"> {
  conversationId: string;
}

function MessageLinks({ conversationId, words, messages }: MessageLinksProps) {
  const { warning, show } = useShowMessage(conversationId);
  return (
    <>
      {warning && (
        <p className="panel-note" role="status">
          {warning}
        </p>
      )}
      <ul aria-label={`${messages.length} results`}>
        {messages.map((message) => (
          <MessageLink key={message.id} message={message} onOpen={() => void show(message.id)}>
            <Words message={message} words={words} />
          </MessageLink>
        ))}
      </ul>
    </>
  );
}

function Words({ message, words }: { message: LocalMessage; words: string }) {
  const { lead, match, rest } = excerptAround(message.text || "Attachment", words);
  return (
    <>
      {lead}
      {match && <mark>{match}</mark>}
      {rest}
    </>
  );
}
