/** Long texts of others end early in the place where they are drawn, and are read whole in a dialog. */
import type { ReactNode } from "react";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { portionEnd } from "./text-portions";

const LongTextDialog = lazyDialog(() => import("./long-text-dialog"));

export interface LongTextProps {
  text: string;
  /** Draws a part of it. */
  draw: (part: string) => ReactNode;
}

export function LongText({ text, draw }: LongTextProps) {
  const end = portionEnd(text);
  return end === text.length ? draw(text) : <Beginning text={text} end={end} draw={draw} />;
}

function Beginning({ text, end, draw }: LongTextProps & { end: number }) {
  const { show, ui } = useOwnDialog();
  const open = () => show((onClose) => <LongTextDialog text={text} draw={draw} onClose={onClose} />);
  return (
    <>
      {draw(`${text.slice(0, end).trimEnd()}… `)}
      <button type="button" className="link-button" onClick={open}>
        Read the whole text
      </button>
      {ui}
    </>
  );
}
