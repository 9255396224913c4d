/** Finds in people's plain words what is more than words: addresses, and the members who are named. */
import { MENTION_PATTERN, mentionedName } from "../../application/messages/mentions";

export interface TextPiece {
  kind: "words" | "address" | "mention";
  /** Where it begins. */
  at: number;
  text: string;
}

/**
 * Ends before the punctuation of the sentence around it, and before a letter that turns the others round and would let
 * the address read as another one.
 */
const ADDRESS_PATTERN =
  /https?:\/\/[^\s<>"'\u202A-\u202E\u2066-\u2069]+[^\s<>"'\u202A-\u202E\u2066-\u2069.,;:!?)\]]/g;

/** `mentionNames` are in lower case; "@everyone" always counts. */
export function textPieces(text: string, mentionNames: ReadonlySet<string>): TextPiece[] {
  const pieces: TextPiece[] = [];
  let end = 0;
  for (const { 0: address, index: at } of text.matchAll(ADDRESS_PATTERN)) {
    addWords(pieces, text.slice(end, at), end, mentionNames);
    pieces.push({ kind: "address", at, text: address });
    end = at + address.length;
  }
  addWords(pieces, text.slice(end), end, mentionNames);
  return pieces;
}

/** `start` is where the words begin in the text. */
function addWords(
  pieces: TextPiece[],
  words: string,
  start: number,
  mentionNames: ReadonlySet<string>,
): void {
  const isNamed = (name: string) => name === "everyone" || mentionNames.has(name);
  let end = 0;
  const add = (kind: TextPiece["kind"], to: number) => {
    if (to > end) pieces.push({ kind, at: start + end, text: words.slice(end, to) });
    end = to;
  };
  for (const { 1: written = "", index: at } of words.matchAll(MENTION_PATTERN)) {
    const name = mentionedName(written, isNamed);
    if (!isNamed(name)) continue;
    add("words", at);
    add("mention", at + 1 + name.length);
  }
  add("words", words.length);
}
