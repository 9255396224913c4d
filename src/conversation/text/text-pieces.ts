/** Finds in people's plain words what is more than words: addresses, and the members and roles that are named. */
import { addressesIn } from "../../../contract/text/addresses";
import { MENTION_PATTERN, mentionedName } from "../../application/messages/mentions";

export interface TextPiece {
  kind: "words" | "address" | "mention" | "role";
  /** Where it begins. */
  at: number;
  text: string;
}

/** `mentionNames` are in lower case; "@everyone" always counts. `roleNames` are as they are. */
export function textPieces(
  text: string,
  mentionNames: ReadonlySet<string>,
  roleNames: readonly string[] = [],
): TextPiece[] {
  const pieces: TextPiece[] = [];
  let end = 0;
  const add = (kind: "address" | "role", at: number, piece: string) => {
    addWords(pieces, text.slice(end, at), end, mentionNames);
    pieces.push({ kind, at, text: piece });
    end = at + piece.length;
  };
  for (const { address, at } of addressesIn(text)) {
    for (const role of rolesIn(text.slice(end, at), end, roleNames)) add("role", role.at, role.text);
    add("address", at, address);
  }
  for (const role of rolesIn(text.slice(end), end, roleNames)) add("role", role.at, role.text);
  addWords(pieces, text.slice(end), end, mentionNames);
  return pieces;
}

/** Their names may have several words: of two that begin alike, the longer one is meant. */
function rolesIn(words: string, start: number, roleNames: readonly string[]): { at: number; text: string }[] {
  if (roleNames.length === 0 || !words.includes("@")) return [];
  const byLength = roleNames.toSorted((one, other) => other.length - one.length);
  return Array.from(words.matchAll(/(?<![\p{L}\p{N}_.@])@/gu), ({ index }) => {
    const rest = words.slice(index + 1);
    const isNamed = (name: string) =>
      rest.startsWith(name) && !/^[\p{L}\p{N}_]/u.test(rest.slice(name.length));
    const name = byLength.find(isNamed);
    return name ? [{ at: start + index, text: `@${name}` }] : [];
  }).flat();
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
