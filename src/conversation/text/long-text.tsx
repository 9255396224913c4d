/** Long texts of others end early in the place where they are drawn, and are read whole in a dialog. */
import type { ReactNode } from "react";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { type ElementFinder, portionEnd } from "./text-portions";

const LongTextDialog = lazyDialog(() => import("./long-text-dialog"));

export interface LongTextProps {
  text: string;
  /** Draws a part of it. */
  draw: (part: string) => ReactNode;
  /** For a text that is more than words. */
  elementsIn?: ElementFinder;
}

export function LongText(props: LongTextProps) {
  const { text, draw, elementsIn } = props;
  const end = portionEnd(text, 0, elementsIn);
  return end === text.length ? draw(text) : <Beginning {...props} end={end} />;
}

function Beginning({ end, ...long }: LongTextProps & { end: number }) {
  const { text, draw } = long;
  const { show, ui } = useOwnDialog();
  const open = () => show((onClose) => <LongTextDialog {...long} onClose={onClose} />);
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
