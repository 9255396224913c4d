/** Runs a search as its words are typed: by name with the service, and through the messages. */
import { useEffect, useState } from "react";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { textFinder } from "../../../contract/text/searching";
import { searchUsers } from "../../application/api/people-api";
import type { Engine } from "../../application/engine/engine";
import { findMessages } from "../../application/history/backup-copies";
import { NOTHING_FOUND, parseSearchQuery, searchMessages } from "../../application/lists/message-search";
import type { LocalMessage } from "../../application/messages/local-message";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { type DirectoryResults, type DirectoryType, searchDirectory } from "./directory-search";

export type SearchTab = "all" | "messages" | "files" | "pinned" | "people" | "channels" | "workspaces";

const SEARCH_DELAY_MS = 250;
const FIRST_RESULTS = 5;
export const PAGE_SIZE = 20;
const MOST_LOCAL = 100;

export interface Found {
  directory: DirectoryResults;
  messages: readonly LocalMessage[];
  /** Where the messages were searched, if not everywhere. */
  limits: string | null;
  files: readonly LocalMessage[];
  pinned: readonly LocalMessage[];
}

const NOTHING: Found = { ...NOTHING_FOUND, directory: {}, files: [], pinned: [] };

interface Search {
  /** For these words: never what was found for earlier ones. */
  found: Found;
  isSearching: boolean;
  /** Gets the next page of the tab's kind, if the service has one. */
  loadMore: () => Promise<void>;
}

export function useSearch(query: string, tab: SearchTab, withDirectory: boolean): Search {
  const engine = useEngine();
  const [state, setState] = useState<{ found: Found; of: string }>({ found: NOTHING, of: "" });
  const revision = useAppState(({ messagesRev }) => messagesRev);
  const of = `${revision} ${tab} ${query}`;

  useEffect(() => {
    let isCurrent = true;
    const search = async () => {
      const found = await runSearch(engine, query, tab, withDirectory);
      if (isCurrent) setState({ found, of });
    };
    const timer = setTimeout(() => void search(), SEARCH_DELAY_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [engine, query, tab, withDirectory, of]);

  const loadMore = async () => {
    const type = directoryTypes(tab)[0];
    const cursor = type && state.found.directory[type]?.next;
    if (tab === "all" || !type || !cursor) return;
    const { text } = parseSearchQuery(query);
    const more = await searchDirectory(engine, text, { types: [type], limit: PAGE_SIZE, cursor });
    setState((current) =>
      current.of === of
        ? { of, found: { ...current.found, directory: join(current.found, type, more) } }
        : current,
    );
  };
  const isSearching = state.of !== of;
  return { found: isSearching ? NOTHING : state.found, isSearching, loadMore };
}

function join({ directory }: Found, type: DirectoryType, more: DirectoryResults): DirectoryResults {
  const items = [...(directory[type]?.items ?? []), ...(more[type]?.items ?? [])];
  return { ...directory, [type]: { items, next: more[type]?.next ?? null } };
}

function directoryTypes(tab: SearchTab): DirectoryType[] {
  if (tab === "all") return ["people", "channels", "workspaces", "groups"];
  return tab === "people" || tab === "channels" || tab === "workspaces" ? [tab] : [];
}

/** Voice messages have no names that anybody would know. */
export function fileFinder(query: string): (file: AttachmentRef) => boolean {
  const isFound = textFinder(parseSearchQuery(query).text);
  return ({ voice, name }) => !voice && isFound(name);
}

async function runSearch(
  engine: Engine,
  query: string,
  tab: SearchTab,
  withDirectory: boolean,
): Promise<Found> {
  const { text } = parseSearchQuery(query);
  const isAll = tab === "all";
  const among = (matches: (message: LocalMessage) => boolean) =>
    findMessages(engine, (message) => !message.deleted && matches(message), MOST_LOCAL);
  const isFound = textFinder(text);
  const isFileFound = fileFinder(query);
  const [directory, said, files, pinned] = await Promise.all([
    text ? findByName(engine, text, tab, withDirectory) : {},
    query && (isAll || tab === "messages") ? searchMessages(engine, query) : NOTHING_FOUND,
    tab === "files" || (isAll && text) ? among(({ attachments }) => attachments.some(isFileFound)) : [],
    tab === "pinned" || (isAll && text) ? among((message) => message.pinned && isFound(message.text)) : [],
  ]);
  return { ...said, directory, files, pinned };
}

/** What can't be asked for is left out; the rest is still worth showing. */
async function findByName(
  engine: Engine,
  text: string,
  tab: SearchTab,
  withDirectory: boolean,
): Promise<DirectoryResults> {
  const types = directoryTypes(tab);
  if (types.length === 0) return {};
  try {
    if (withDirectory) {
      return await searchDirectory(engine, text, { types, limit: tab === "all" ? FIRST_RESULTS : PAGE_SIZE });
    }
    const known = types.includes("people") ? await searchUsers(engine, text) : [];
    const people = known.map((person) => ({ ...person, nickname: null }));
    const isFound = textFinder(text);
    const workspaces = engine.state.get().orgs.filter(({ name }) => isFound(name));
    return { people: { items: people, next: null }, workspaces: { items: workspaces, next: null } };
  } catch {
    return {};
  }
}
