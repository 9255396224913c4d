/** The stretch of a long text around the words that were searched. */
import { cutText } from "../../../../contract/text/cutting";
import { findWords } from "../../../../contract/text/searching";
import { firstWords } from "../../../application/messages/message-preview";

const LEAD = 32;
const LONGEST_REST = 160;

export interface Excerpt {
  lead: string;
  match: string;
  rest: string;
}

/** Without the words in it, the text's beginning is the lead. */
export function excerptAround(text: string, words: string): Excerpt {
  const found = findWords(text, words);
  if (!found) return { lead: firstWords(text), match: "", rest: "" };
  const { start: at, end } = found;
  const start = leadStart(text, at);
  return {
    lead: (start > 0 ? "…" : "") + text.slice(start, at),
    match: text.slice(at, end),
    rest: cutText(text.slice(end), LONGEST_REST),
  };
}

/** Where a word begins, not too far before the match. */
function leadStart(text: string, at: number): number {
  const earliest = Math.max(0, at - LEAD);
  if (earliest === 0) return 0;
  const blank = text.indexOf(" ", earliest);
  return blank >= 0 && blank < at ? blank + 1 : at;
}
