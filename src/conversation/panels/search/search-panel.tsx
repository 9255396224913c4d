/** Finds what was said in one conversation. */
import { useId, useState } from "react";
import { parseSearchQuery, type SearchQuery, searchMessages } from "../../../application/message-search";
import type { LocalMessage } from "../../../application/messages/local-message";
import { useEngine } from "../../../application/state/engine-context";
import { useAsyncData } from "../../../application/ui/async-data";
import { Loaded } from "../../../application/ui/loaded";
import { SearchField } from "../../../application/ui/search-field";
import { SkeletonRows } from "../../../application/ui/skeleton";
import { useSettled } from "../../../community/use-settled";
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
  const { warning, show } = useShowMessage(conversation.id);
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
        {warning && (
          <p className="panel-note" role="status">
            {warning}
          </p>
        )}
        <Found conversationId={conversation.id} typed={typed.trim()} onOpen={(id) => void show(id)} />
      </PanelBody>
    </Panel>
  );
}

function isSearchable({ text, from, has, before, after }: SearchQuery): boolean {
  const hasFilter = from !== null || has.length > 0 || before !== null || after !== null;
  return hasFilter || text.length >= SHORTEST_WORDS;
}

interface FoundProps {
  conversationId: string;
  typed: string;
  onOpen: (messageId: string) => void;
}

function Found({ typed, ...results }: FoundProps) {
  const settled = useSettled(typed, PAUSE_MS);
  if (!isSearchable(parseSearchQuery(typed))) return <p className="panel-note">{HINT}</p>;
  if (!isSearchable(parseSearchQuery(settled))) return <SkeletonRows of="people" />;
  return <Results {...results} typed={settled} />;
}

function Results({ conversationId, typed, onOpen }: FoundProps) {
  const engine = useEngine();
  const search = useAsyncData(async () => {
    const messages = await searchMessages(engine, typed, conversationId);
    return { typed, words: parseSearchQuery(typed).text, messages };
  }, [engine, conversationId, typed]);
  return (
    <Loaded from={search} shape={<SkeletonRows of="people" />}>
      {({ typed: asked, words, messages }) =>
        messages.length === 0 ? (
          <p className="panel-note" role="status">
            {words ? `No messages here match “${asked}”.` : "No messages here match these filters."}
          </p>
        ) : (
          <ul aria-label={`${messages.length} results`}>
            {messages.map((message) => (
              <MessageLink key={message.id} message={message} onOpen={() => onOpen(message.id)}>
                <Words message={message} words={words} />
              </MessageLink>
            ))}
          </ul>
        )
      }
    </Loaded>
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
