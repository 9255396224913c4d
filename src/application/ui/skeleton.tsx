/** The shape of rows that are on their way, in the places where they will stand. */
import { useSharedText } from "../../i18n/one-language";
import "./skeleton.css";

/** The lengths of the lines, in percent, over and over. */
const LENGTHS = [50, 87, 84, 81, 78, 62, 71];

interface SkeletonRowsProps {
  count?: number;
  /** What stands at the beginning of each row: an icon, or a person with a second line under the name. */
  of?: "names" | "people";
}

export function SkeletonRows({ count = 5, of = "names" }: SkeletonRowsProps) {
  const text = useSharedText();
  return (
    <div role="status" aria-busy aria-label={text("collection_loading")}>
      {Array.from({ length: count }, (_, row) => {
        const length = LENGTHS[row % LENGTHS.length] ?? 0;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: shapes without any content of their own
          <div key={row} className={`skeleton-row ${of}`}>
            <span className="skeleton skeleton-picture" />
            <span className="skeleton-lines">
              <span className="skeleton skeleton-line" style={{ width: `${length}%` }} />
              {of === "people" && (
                <span className="skeleton skeleton-line" style={{ width: `${length / 2}%` }} />
              )}
            </span>
          </div>
        );
      })}
    </div>
  );
}
