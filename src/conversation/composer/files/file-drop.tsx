/** Files that are dragged over a screen, and dropped there to be sent. */
import { type DragEvent, useRef, useState } from "react";
import "./file-drop.css";

interface DragHandlers {
  onDragEnter: (event: DragEvent) => void;
  onDragOver: (event: DragEvent) => void;
  onDragLeave: (event: DragEvent) => void;
  onDrop: (event: DragEvent) => void;
}

export interface FileDrop {
  /** Files are being dragged over the screen. */
  over: boolean;
  /** Those of the last drop, until they are taken. */
  dropped: readonly File[];
  take: () => void;
  /** For the element that they may be dropped on; none where they may not. */
  handlers: DragHandlers | undefined;
}

const NOTHING: readonly File[] = [];

export function useFileDrop(enabled: boolean): FileDrop {
  const [over, setOver] = useState(false);
  const [dropped, setDropped] = useState(NOTHING);
  /** Every element on the way tells that it is entered before the last one tells that it is left. */
  const entered = useRef(0);
  const count = (change: number) => {
    entered.current = Math.max(0, entered.current + change);
    setOver(entered.current > 0);
  };
  const forFiles = (handle: (event: DragEvent) => void) => (event: DragEvent) => {
    if (event.dataTransfer.types.includes("Files")) handle(event);
  };
  const handlers: DragHandlers = {
    onDragEnter: forFiles(() => count(1)),
    onDragLeave: forFiles(() => count(-1)),
    // Otherwise the browser would open the file in place of the app.
    onDragOver: forFiles((event) => event.preventDefault()),
    onDrop: forFiles((event) => {
      event.preventDefault();
      count(-entered.current);
      setDropped([...event.dataTransfer.files]);
    }),
  };
  return { over, dropped, take: () => setDropped(NOTHING), handlers: enabled ? handlers : undefined };
}

export function DropHint({ title }: { title: string }) {
  return (
    <div className="file-drop-hint" aria-hidden>
      <p dir="auto">Drop files to send them to {title}</p>
    </div>
  );
}
