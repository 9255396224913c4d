/** The shape of a conversation whose messages are on their way. */
import { useText } from "../i18n/text";
import "./messages-skeleton.css";

const LENGTHS = [40, 55, 70];

export function MessagesSkeleton() {
  const text = useText();
  return (
    <div className="messages-skeleton" role="status" aria-busy aria-label={text("collection_loading")}>
      {LENGTHS.map((length) => (
        <div key={length} className="messages-skeleton-row">
          <span className="skeleton messages-skeleton-picture" />
          <span className="messages-skeleton-lines">
            <span className="skeleton" style={{ width: 140 }} />
            <span className="skeleton" style={{ width: `${length}%` }} />
          </span>
        </div>
      ))}
    </div>
  );
}
