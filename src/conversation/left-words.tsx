/** What somebody was writing beside the message box when its place went away, for them to copy. */
import { UnsentWords } from "./composer/closed-composer";

export function LeftWords({ words }: { words: readonly string[] }) {
  if (words.length === 0) return null;
  return (
    <div className="composer">
      {[...new Set(words)].map((text) => (
        <UnsentWords key={text} text={text} />
      ))}
    </div>
  );
}
