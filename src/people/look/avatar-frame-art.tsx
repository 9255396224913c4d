/** The frames that the app draws itself around an avatar. */
import { type ReactNode, useId } from "react";
import type { AvatarFrame } from "../../../contract/people/collectible-records";
import { BUILT_IN_FRAMES } from "./look-tables";

/**
 * The middle of the 120 by 120 viewBox on both axes.
 */
const CENTRE = 60;
/**
 * Radius of the main ring, on which the ornaments sit too. With half of its 2.5 stroke it reaches
 * 52.25, within the 60 that the viewBox leaves.
 */
const RIM = 51;

/** Puts an ornament on the rim, at an angle clockwise from the top. */
function onRim(angle: number): string {
  // SVG applies these from right to left: the ornament's origin moves to the top of the ring, (60,
  // 9), and then turns about the centre. At 90 it lands on (111, 60) with its upper side pointing
  // outward.
  return `rotate(${angle} ${CENTRE} ${CENTRE}) translate(${CENTRE} ${CENTRE - RIM})`;
}

/**
 * Five steps of 72 degrees close the circle, as six of 60 do for the arms.
 */
const PETALS = [0, 72, 144, 216, 288];
const ARMS = [0, 60, 120, 180, 240, 300];

/**
 * Built once, when the module loads. The petals name no fill and so take the gradient from the
 * group around them in AvatarFrameArt.
 */
const blossoms = [25, 150, 225].map((angle) => (
  <g key={angle} transform={onRim(angle)}>
    {PETALS.map((turn) => (
      <ellipse key={turn} cy={-5} rx={3.5} ry={5.5} transform={`rotate(${turn})`} />
    ))}
    <circle r={2} fill="#fff7ed" />
  </g>
));

/**
 * Drawn as strokes, which the group's gradient fill doesn't colour, so they name a colour
 * themselves.
 */
const snowflakes = [40, 175, 280].map((angle) => (
  <g key={angle} transform={onRim(angle)} stroke={BUILT_IN_FRAMES.frost.colors[0]} strokeWidth={1.3}>
    {ARMS.map((turn) => (
      <path key={turn} d="M0 0v-7M0-4.6l-2-1.8M0-4.6l2-1.8" fill="none" transform={`rotate(${turn})`} />
    ))}
  </g>
));

/**
 * Two flames face each other across the ring, and a spark follows each one 26 degrees further on.
 */
const flames = (
  <>
    {[40, 220].map((angle) => (
      <path key={angle} transform={onRim(angle)} d="M0-9C5-4 6 0 4 4 2 7-3 7-5 4-7 0-3-1-3-5-1-4 0-6 0-9Z" />
    ))}
    {[66, 246].map((angle) => (
      <circle key={angle} transform={onRim(angle)} cy={-2} r={1.6} />
    ))}
  </>
);

/**
 * The steps sit on the diagonals and the squares on the quarters, except at the bottom: 180 is
 * left out.
 */
const pixels = (
  <>
    {[45, 135, 225, 315].map((angle) => (
      <path key={angle} transform={onRim(angle)} d="M-8 0V-4H-4V-8H4V-4H8V0H4V-4H-4V0Z" />
    ))}
    {[0, 90, 270].map((angle) => (
      <rect key={angle} transform={onRim(angle)} x={-2.5} y={-2.5} width={5} height={5} />
    ))}
  </>
);

const sparkles = (
  <>
    {[38, 160, 285].map((angle) => (
      <path key={angle} transform={onRim(angle)} d="M0-8C1-2 2-1 8 0 2 1 1 2 0 8-1 2-2 1-8 0-2-1-1-2 0-8Z" />
    ))}
    {[62, 262].map((angle) => (
      <circle key={angle} transform={onRim(angle)} r={1.8} />
    ))}
  </>
);

/**
 * A full Record, so a new AvatarFrame doesn't compile until it has an ornament.
 */
const ORNAMENTS: Readonly<Record<AvatarFrame, ReactNode>> = {
  aurora: sparkles,
  ember: flames,
  frost: snowflakes,
  neon: sparkles,
  sakura: blossoms,
  pixel: pixels,
};

export function AvatarFrameArt({ kind }: { kind: AvatarFrame }) {
  // Ids count for the whole document, and a page can show the same frame on many avatars, so each
  // drawing needs a gradient id of its own.
  const gradient = useId();
  const paint = `url(#${gradient})`;
  const [start, middle, end] = BUILT_IN_FRAMES[kind].colors;
  return (
    <svg viewBox="0 0 120 120" width="100%" height="100%" fill="none" aria-hidden>
      <linearGradient id={gradient} gradientUnits="userSpaceOnUse" x1="12" y1="12" x2="108" y2="108">
        <stop offset="0" stopColor={start} />
        <stop offset="0.5" stopColor={middle} />
        <stop offset="1" stopColor={end} />
      </linearGradient>
      {/* An ornament has its own place, which the ring's gradient wouldn't follow. */}
      <linearGradient
        id={`${gradient}-whole`}
        href={`#${gradient}`}
        gradientUnits="objectBoundingBox"
        x1="0"
        y1="0"
        x2="1"
        y2="1"
      />
      <circle cx={CENTRE} cy={CENTRE} r={RIM} stroke={paint} strokeWidth={2.5} />
      <circle
        cx={CENTRE}
        cy={CENTRE}
        r={55}
        stroke={paint}
        strokeWidth={0.75}
        strokeDasharray={kind === "pixel" ? "5 4" : "22 8 2 8"}
        opacity={0.5}
      />
      <g fill={`url(#${gradient}-whole)`}>{ORNAMENTS[kind]}</g>
    </svg>
  );
}
