/** How much room is left in a text that may only be so long. It keeps quiet until that matters. */
import { letters } from "../../../contract/text/cutting";
import { formatCount } from "../../i18n/numbers";
import "./character-meter.css";

/** From this share of the limit on. */
const SHOWN_FROM = 0.9;

interface CharacterMeterProps {
  text: string;
  /** In characters as people count them. */
  limit?: number;
}

export function CharacterMeter({ text, limit }: CharacterMeterProps) {
  // Counting costs more than comparing lengths, and a text never has more characters than code units.
  if (!limit || text.length < SHOWN_FROM * limit) return null;
  const count = graphemeCount(text);
  if (count < SHOWN_FROM * limit) return null;
  const over = count - limit;
  return (
    <span
      className={over > 0 ? "character-meter over" : "character-meter"}
      role={over > 0 ? "alert" : "status"}
    >
      {formatCount(count)} / {formatCount(limit)}
      {over > 0 && ` · ${formatCount(over)} ${over === 1 ? "character" : "characters"} too long`}
    </span>
  );
}

/** A flag or a family is one character. */
function graphemeCount(text: string): number {
  let count = 0;
  // A list of them would take three times as long.
  for (const _ of letters.segment(text)) count += 1;
  return count;
}
