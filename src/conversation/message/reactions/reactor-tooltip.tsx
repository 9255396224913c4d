/** Names the people behind a reaction, beside it. */
import { useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { ReactionEmoji } from "../../../expressions/emoji/reaction-emoji";
import { useText } from "../../../i18n/text";
import { useMessagePlace } from "../message-place";
import { splitReactors, useReactors } from "./reactors";
import "./reactor-tooltip.css";

const EDGE = 8;

interface ReactorTooltipProps {
  id: string;
  anchor: HTMLElement;
  emoji: string;
  userIds: readonly string[];
}

export function ReactorTooltip({ id, anchor, emoji, userIds }: ReactorTooltipProps) {
  const text = useText();
  const { orgId } = useMessagePlace();
  const reactors = useReactors(userIds);
  const tooltip = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<{ left: number; top: number }>();
  const count = reactors.length;
  // biome-ignore lint/correctness/useExhaustiveDependencies: more names need more room
  useLayoutEffect(() => {
    const placeAgain = () => {
      if (tooltip.current) setPlace(placeTooltip(anchor.getBoundingClientRect(), tooltip.current));
    };
    placeAgain();
    // The next message moves the chip, and with the keyboard's focus on it the names stay.
    document.addEventListener("scroll", placeAgain, true);
    return () => document.removeEventListener("scroll", placeAgain, true);
  }, [anchor, count]);
  const [named, others] = splitReactors(reactors);
  const names = named.map(({ name }) => name).join(", ");
  return createPortal(
    <div
      ref={tooltip}
      id={id}
      className="reactor-tooltip"
      role="tooltip"
      style={place ?? { visibility: "hidden" }}
    >
      <span className="reactor-tooltip-emoji">
        <ReactionEmoji emoji={emoji} orgId={orgId} />
      </span>
      <span dir="auto">
        {text("react_by", { names })}
        {others > 0 && ` ${text("react_and_more", { n: others })}`}
      </span>
    </div>,
    document.body,
  );
}

type Box = Pick<DOMRect, "left" | "top" | "bottom" | "width">;

/** Above the middle of the chip, or below it where there is no room; never past the window's sides. */
function placeTooltip(
  chip: Box,
  { offsetWidth: width, offsetHeight: height }: Pick<HTMLElement, "offsetWidth" | "offsetHeight">,
): { left: number; top: number } {
  const centred = chip.left + chip.width / 2 - width / 2;
  const above = chip.top - EDGE - height;
  return {
    left: Math.max(EDGE, Math.min(centred, window.innerWidth - width - EDGE)),
    top: above < EDGE ? chip.bottom + EDGE : above,
  };
}
