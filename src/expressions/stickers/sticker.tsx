/** The stickers that come with the app, drawn from their emoji, caption, tone and motion. */
import { useState } from "react";
import type { StickerRef } from "../../../contract/messages/message-payload";
import { usePreferences } from "../../application/preferences/prefs";
import { findSticker, type Sticker } from "../../media/sticker-catalogue";
import "./sticker.css";

const USUAL_SIZE = 132;
/** Below it there is no room for the caption. */
const COMPACT_BELOW = 110;

interface BuiltInStickerProps {
  spec: Sticker;
  /** In pixels. */
  size?: number;
  still?: boolean;
}

export function BuiltInSticker({ spec, size = USUAL_SIZE, still = false }: BuiltInStickerProps) {
  const { animatedEmoji } = usePreferences();
  const [plays, setPlays] = useState(0);
  const { emoji, caption, tone, motion } = spec;
  const isMoving = animatedEmoji && !still;
  const classes = ["sticker", `tone-${tone}`];
  if (isMoving) classes.push(`motion-${motion}`);
  if (size < COMPACT_BELOW) classes.push("compact");
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: moving once more is nothing that anybody needs
    <span
      // A new element plays its motion from the beginning.
      key={plays}
      className={classes.join(" ")}
      style={{ width: size, height: size, fontSize: size }}
      role="img"
      aria-label={`Sticker: ${caption}`}
      onClick={isMoving ? () => setPlays(plays + 1) : undefined}
    >
      <svg viewBox="0 0 100 100" aria-hidden>
        {isMoving && motion === "confetti" && <Confetti />}
        {isMoving && motion === "burst" && <path className="sticker-burst" d={RAYS} />}
        <path className="sticker-edge" d={SEAL} />
        <path className="sticker-ground" d={SEAL} />
      </svg>
      <span className="sticker-emoji">{emoji}</span>
      <span className="sticker-caption">{caption}</span>
    </span>
  );
}

interface BuiltInStickerViewProps {
  sticker: StickerRef;
  /** Stands in for a sticker that only a newer version of the app has. */
  fallback: string;
  size?: number;
  still?: boolean;
}

export function BuiltInStickerView({ sticker, fallback, size, still }: BuiltInStickerViewProps) {
  const spec = findSticker(sticker);
  if (!spec) return <div className="message-text">{fallback}</div>;
  return <BuiltInSticker spec={spec} size={size} still={still} />;
}

const LOBES = 12;

/** A point of a circle around the middle. */
function at(radius: number, turn: number): string {
  const angle = 2 * Math.PI * turn;
  return `${(50 + radius * Math.sin(angle)).toFixed(2)} ${(50 - radius * Math.cos(angle)).toFixed(2)}`;
}

/** A seal's scalloped edge. */
const SEAL = `M${at(42, 0)}${Array.from({ length: LOBES }, (_, lobe) => {
  return `Q${at(49, (lobe + 0.5) / LOBES)} ${at(42, (lobe + 1) / LOBES)}`;
}).join("")}Z`;

const RAYS = Array.from({ length: LOBES }, (_, ray) => {
  return `M${at(40, ray / LOBES)}L${at(50, ray / LOBES)}`;
}).join("");

const CONFETTI_COLOURS = ["#f0607a", "#ffd166", "#5bb8e8", "#8b7cf6"];

function Confetti() {
  return (
    <g className="sticker-confetti">
      {Array.from({ length: LOBES }, (_, piece) => {
        const [x, y] = at(piece % 2 === 0 ? 49 : 44, (piece + 0.4) / LOBES).split(" ");
        const colour = CONFETTI_COLOURS[piece % CONFETTI_COLOURS.length];
        return <circle key={`${x} ${y}`} cx={x} cy={y} r={2} fill={colour} />;
      })}
    </g>
  );
}
