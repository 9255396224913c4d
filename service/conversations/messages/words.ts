/**
 * Finds messages by the words in them, without looking through the messages. An entry is nothing but its id, which says
 * where, which word and when: in this order the newest message with a word is one step away.
 */
import { inPieces } from "../../in-pieces";
import { digest } from "../../secrets";
import type { Service } from "../../service";
import type { EventRecord } from "../records";
import { foldWord, LONGEST_WORD, wordsOf } from "./text-words";

/** Digits of a time in base 36, enough for the next fifty thousand years. */
const TIME_LENGTH = 10;
const PLACE_LENGTH = 11;

function wordTables({ store }: Service) {
  const words = store.largeTable<{ id: string }>("words");
  return { words, inOrder: words.index("id") };
}

/** So many entries are read at once. */
const PORTION = 500;

interface FormRecord {
  id: string;
  /** The last entry so far; none once all are done. */
  upTo?: string;
}

function formTable({ store }: Service) {
  return store.table<FormRecord>("word_forms");
}

/** Another one for each change to how words are folded. */
const FOLDED = "folded.2";

/** How words may still be kept until all are folded anew. */
const EARLIER_FOLDS = [
  (word: string) => word.toLowerCase(),
  (word: string) =>
    word
      .normalize("NFKD")
      .replace(/[\u0300-\u036F\uFE0F]/g, "")
      .toLowerCase()
      .replaceAll("ς", "σ"),
];

function areFolded(service: Service): boolean {
  const form = formTable(service).get(FOLDED);
  return form !== undefined && form.upTo === undefined;
}

/** Earlier versions folded them in other ways, by which no search finds them any more. */
export async function foldKeptWords(service: Service): Promise<void> {
  if (!areFolded(service)) await inPieces(service, "Folding words", () => foldSomeWords(service));
}

/** Gives whether there are more. */
function foldSomeWords(service: Service): boolean {
  const forms = formTable(service);
  const { words, inOrder } = wordTables(service);
  const upTo = forms.get(FOLDED)?.upTo;
  const portion = inOrder.list({}, { after: upTo === undefined ? undefined : { id: upTo }, limit: PORTION });
  service.store.together(() => {
    for (const { id } of portion) {
      const word = id.slice(PLACE_LENGTH + 1, -TIME_LENGTH - 1);
      const folded = foldWord(word);
      if (folded.length === 1 && folded[0] === word) continue;
      words.remove(id);
      for (const part of folded) {
        words.put({
          id: `${id.slice(0, PLACE_LENGTH)} ${part.slice(0, LONGEST_WORD)} ${id.slice(-TIME_LENGTH)}`,
        });
      }
    }
    forms.put({ id: FOLDED, upTo: portion.at(-1)?.id });
  });
  return portion.length > 0;
}

/** What everybody sees in a conversation, or what one person sees alone. */
export type Lane = Pick<EventRecord, "conversationId" | "onlyFor">;

export function placeOf({ conversationId, onlyFor }: Lane): string {
  return digest(`${conversationId} ${onlyFor ?? ""}`).slice(0, PLACE_LENGTH);
}

/** Where a message stands, and when it was said. */
export interface Spot {
  place: string;
  serverTs: number;
}

function entriesOf({ place, serverTs }: Spot, text: string, fold = foldWord): string[] {
  const time = serverTs.toString(36).padStart(TIME_LENGTH, "0");
  return wordsOf(text, fold).map((word) => `${place} ${word} ${time}`);
}

export function addWords(service: Service, spot: Spot, text: string): void {
  const { words } = wordTables(service);
  for (const id of entriesOf(spot, text)) words.put({ id });
}

export function removeWords(service: Service, spot: Spot, text: string): void {
  const { words } = wordTables(service);
  for (const id of entriesOf(spot, text)) words.remove(id);
  if (areFolded(service)) return;
  for (const fold of EARLIER_FOLDS) {
    for (const id of entriesOf(spot, text, (word) => [fold(word)])) words.remove(id);
  }
}

/** For a conversation that ends. Gives whether there may be more. */
export function removeSomeWordsOf(service: Service, lane: Lane, limit: number): boolean {
  return wordTables(service).inOrder.removeSome({}, limit, rangeOf(`${placeOf(lane)} `)) === limit;
}

function rangeOf(start: string) {
  return { after: { id: start }, before: { id: `${start}\u{10FFFF}` } };
}

/** How far back common words are followed, to find the messages that have all of them. */
const MOST_COMMON = 1000;

type Find = (start: string, limit: number) => number[];

/** Gives the times of messages that have the words of a text, the last of which may still be growing. */
export function wordFinder(service: Service, text: string): (lane: Lane, limit: number) => number[] {
  const words = wordsOf(text);
  const last = words.pop();
  if (last === undefined) return () => [];
  const starts = [last, ...words.map((word) => `${word} `)];
  return (lane, limit) => {
    const find = finderIn(service, lane);
    let rarest = find(last, limit);
    for (const start of starts.slice(1)) {
      if (rarest.length === 0) return [];
      const times = find(start, limit);
      if (times.length < rarest.length) rarest = times;
    }
    if (rarest.length < limit) return [...new Set(rarest)];
    if (words.length > 0) return timesOfAll(find, starts);
    // With too many longer words, those messages count that have exactly this one.
    return [...new Set([...find(`${last} `, limit), ...rarest])];
  };
}

/** Newest first, as far as one word goes. */
function finderIn(service: Service, lane: Lane): Find {
  const { inOrder } = wordTables(service);
  const place = placeOf(lane);
  return (start, limit) =>
    inOrder
      .ids({}, { ...rangeOf(`${place} ${start}`), limit, descending: true })
      .map((id) => Number.parseInt(id.slice(-TIME_LENGTH), 36));
}

function timesOfAll(find: Find, starts: readonly string[]): number[] {
  const [first, ...others] = starts.map((start) => new Set(find(start, MOST_COMMON)));
  return [...(first ?? [])].filter((time) => others.every((times) => times.has(time)));
}
