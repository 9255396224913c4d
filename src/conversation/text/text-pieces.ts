/** Finds in people's plain words what is more than words: addresses, and the members who are named. */
import { mentionedName } from "../../application/messages/mentions";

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
/** What follows the colon is the server of somebody from elsewhere. In one pattern with the other, both take long. */
const MENTION_PATTERN = /(?<![\p{L}\p{N}_.@])@([A-Za-z0-9._]{1,24}(?::[A-Za-z0-9.-]{1,253})?)/gu;

/** `mentionNames` are in lower case; "@everyone" always counts. */
export function textPieces(text: string, mentionNames: ReadonlySet<string>): TextPiece[] {
  const pieces: TextPiece[] = [];
  let end = 0;
  for (const { 0: address, index: at } of text.matchAll(ADDRESS_PATTERN)) {
    pieces.push(...wordPieces(text.slice(end, at), end, mentionNames));
    pieces.push({ kind: "address", at, text: address });
    end = at + address.length;
  }
  pieces.push(...wordPieces(text.slice(end), end, mentionNames));
  return pieces;
}

function wordPieces(words: string, start: number, mentionNames: ReadonlySet<string>): TextPiece[] {
  const isNamed = (name: string) => name === "everyone" || mentionNames.has(name);
  const pieces: TextPiece[] = [];
  let end = 0;
  const addWords = (to: number) => {
    if (to > end) pieces.push({ kind: "words", at: start + end, text: words.slice(end, to) });
  };
  for (const { 1: written = "", index: at } of words.matchAll(MENTION_PATTERN)) {
    const name = mentionedName(written, isNamed);
    if (!isNamed(name)) continue;
    addWords(at);
    end = at + 1 + name.length;
    pieces.push({ kind: "mention", at: start + at, text: words.slice(at, end) });
  }
  addWords(words.length);
  return pieces;
}
