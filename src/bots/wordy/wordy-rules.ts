/** What holds in the game with one word a day. */
import { bareEmoji } from "../../../contract/text/emoji";

export const WORDY_WORD_LENGTH = 5;

export const WORDY_KEY_ROWS = ["qwertyuiop", "asdfghjkl", "zxcvbnm"] as const;

/** From the least to the most that a guess can tell of a letter. */
const MARKS = ["absent", "close", "right"] as const;
export type WordyMark = (typeof MARKS)[number];

export const WORDY_MARK_LABELS: Readonly<Record<WordyMark, string>> = {
  right: "right place",
  close: "in the word, elsewhere",
  absent: "not in the word",
};

const SQUARES: Readonly<Record<string, WordyMark>> = { "🟩": "right", "🟨": "close" };

export function parseWordyMarks(marks: string): WordyMark[] {
  return Array.from(bareEmoji(marks), (square) => SQUARES[square] ?? "absent");
}

interface WordyRow {
  guess: string;
  marks: string;
}

/** What is known of each letter so far. */
export function bestLetterMarks(rows: readonly WordyRow[]): ReadonlyMap<string, WordyMark> {
  const best = new Map<string, WordyMark>();
  for (const { guess, marks } of rows) {
    const read = parseWordyMarks(marks);
    for (const [at, letter] of [...guess.toLowerCase()].entries()) {
      const mark = read[at] ?? "absent";
      const known = best.get(letter);
      if (!known || MARKS.indexOf(mark) > MARKS.indexOf(known)) best.set(letter, mark);
    }
  }
  return best;
}

export function validateWordyGuess(text: string): string | null {
  return /^[a-z]{5}$/i.test(text.trim()) ? null : "A guess is a five-letter word.";
}

/** The guess in lower case, empty for the command alone; null for any other text. */
export function parseWordyCommand(text: string): string | null {
  const [command, guess = ""] = /^\/wordy(?:\s+(\S+))?$/i.exec(text.trim()) ?? [];
  return command === undefined ? null : guess.toLowerCase();
}
