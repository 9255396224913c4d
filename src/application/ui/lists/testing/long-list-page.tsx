/** A long list between other things, in which a real browser shows what is drawn and where the reader stands. */
import { useState } from "react";
import { createRoot } from "react-dom/client";
import "../../../../styles/main.css";
import { LongList } from "../long-list";

interface Entry {
  id: number;
  lines: number;
}

const asked = new URLSearchParams(location.search);
/** Every third row is higher than the others, where that is asked for. */
const lines = (id: number) => (asked.has("uneven") && id % 3 === 0 ? 3 : 1);
const entries = (from: number, count: number): Entry[] =>
  Array.from({ length: count }, (_, at) => ({ id: from + at, lines: lines(from + at) }));
const idOf = ({ id }: Entry) => String(id);
const nameOf = ({ id }: Entry) => `Row ${id}`;

function LongListPage() {
  const [items, setItems] = useState<readonly Entry[]>([]);
  const first = items[0]?.id ?? 0;
  return (
    <main>
      <button type="button" onClick={() => setItems(entries(0, Number(asked.get("n"))))}>
        Open
      </button>
      <button type="button" onClick={() => setItems([...entries(first - 50, 50), ...items])}>
        Add above
      </button>
      <div className="scroller" style={{ height: 600, overflowY: "auto" }}>
        <h1 style={{ height: 120 }}>A page with a list</h1>
        {items.length > 0 && (
          <LongList
            label="Rows"
            items={items}
            keyOf={idOf}
            nameOf={nameOf}
            row={(entry) => (
              <div className="person-row" style={{ height: 24 + 24 * entry.lines }}>
                <button type="button">{nameOf(entry)}</button>
                <button type="button" onClick={() => setItems(items.filter((other) => other !== entry))}>
                  Remove
                </button>
              </div>
            )}
          />
        )}
        <p style={{ height: 80 }}>The end</p>
      </div>
      <button type="button">After the list</button>
    </main>
  );
}

const container = document.createElement("div");
document.body.append(container);
createRoot(container).render(<LongListPage />);
