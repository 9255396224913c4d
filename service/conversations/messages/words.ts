/**
 * Finds messages by the words in them, without looking through the messages. An entry is nothing but its id, which says
 * where, which word and when: in this order the newest message with a word is one step away.
 */
import { digest } from "../../secrets";
import type { Service } from "../../service";
import type { EventRecord } from "../records";
import { wordsOf } from "./text-words";

/** Digits of a time in base 36, enough for the next fifty thousand years. */
const TIME_LENGTH = 10;
const PLACE_LENGTH = 11;

function wordTables({ store }: Service) {
  const words = store.largeTable<{ id: string }>("words");
  return { words, inOrder: words.index("id") };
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

function entriesOf({ place, serverTs }: Spot, text: string): string[] {
  const time = serverTs.toString(36).padStart(TIME_LENGTH, "0");
  return wordsOf(text).map((word) => `${place} ${word} ${time}`);
}

export function addWords(service: Service, spot: Spot, text: string): void {
  const { words } = wordTables(service);
  for (const id of entriesOf(spot, text)) words.put({ id });
}

export function removeWords(service: Service, spot: Spot, text: string): void {
  const { words } = wordTables(service);
  for (const id of entriesOf(spot, text)) words.remove(id);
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
