/** What somebody was writing in a dialog or in a message's place when that went away, for them to copy. */
import { useEngine } from "../application/state/engine-context";
import { UnsentWords } from "./composer/closed-composer";
import { otherWordsIn } from "./message/unfinished-edits";

export function LeftWords({ conversationId }: { conversationId: string }) {
  const others = otherWordsIn(useEngine(), conversationId);
  if (others.length === 0) return null;
  return (
    <div className="composer">
      {others.map((text) => (
        <UnsentWords key={text} text={text} />
      ))}
    </div>
  );
}
