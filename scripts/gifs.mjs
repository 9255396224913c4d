// @ts-check
/**
 * Draws the GIFs that the service offers, Pipkin in small scenes, into `service/expressions/gifs`. They are kept in the
 * project, so this runs only when somebody changes a scene; it needs the font Noto Sans.
 */
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import sharp from "sharp";
import { exportArtwork } from "./artwork.mjs";
import { ROOT } from "./setup.mjs";

/**
 * The scenes' own units, which the viewBox in `frame` shrinks by 0.8 to 256 by 192. Both sizes are
 * 4:3; another ratio on one side would leave margins. Coordinates such as the rays' centre, 160
 * and 120, are written out and don't follow these two.
 */
const WIDTH = 320;
const HEIGHT = 240;
/** Of the pictures that come out; the scenes are drawn larger. */
const SIZE = { width: 256, height: 192 };
/**
 * Twelve frames of 90 ms make a loop of 1.08 s. They also limit how fast a scene can move: `swing`
 * with 6 times would be sampled only where it is zero, and so would `hop` with 12.
 */
const FRAMES = 12;
const FRAME_MS = 90;

/**
 * A moment of a scene goes from 0 to 1 and begins again.
 *
 * @typedef {{ x?: number; y?: number; turn?: number; scaleX?: number; scaleY?: number }} Posture
 * @typedef {{
 *   pose: string;
 *   ground: readonly [top: string, bottom: string];
 *   words?: string;
 *   move: (moment: number) => Posture;
 *   behind?: (moment: number) => string;
 *   before?: (moment: number) => string;
 * }} Scene
 */

/** @param {number} moment */
const swing = (moment, times = 1) => Math.sin(moment * times * 2 * Math.PI);
/** @param {number} moment */
const hop = (moment, times = 1) => Math.abs(Math.sin(moment * times * Math.PI));
/** @param {number} count */
const each = (count) => Array.from({ length: count }, (_, index) => index);
/** The same for each drawing, so that nothing changes that nobody has changed. @param {number} seed */
const chance = (seed) => Math.abs((Math.sin(seed * 127.1) * 43_758.5453) % 1);

const INK = "#17240f";
/**
 * Drawn round 0, 0, because `rising` scales a shape from that point before moving it into place.
 */
const HEART = "M0 8C-14-2-12-12-6-12-2-12 0-9 0-7 0-9 2-12 6-12 12-12 14-2 0 8Z";
const NOTE = "M-5 10a5 4 0 1 0 5-5V-12l11 4v5L2-6V6";

/** @param {number} moment */
const confetti = (moment) =>
  each(26)
    .map((index) => {
      const x = chance(index + 1) * WIDTH;
      // Falls from -10 to 250, so a piece returns to the top outside the picture. In one loop it
      // covers the whole way once, from a start of its own, and so the last frame leads into the
      // first.
      const y = ((chance(index + 40) + moment) % 1) * (HEIGHT + 20) - 10;
      const colour = ["#f0607a", "#8b7cf6", "#ffd166", "#5bb8e8"][index % 4];
      return `<rect x="${x}" y="${y}" width="9" height="5" rx="1.5" fill="${colour}" transform="rotate(${360 * ((chance(index) + moment) % 1)} ${x} ${y})"/>`;
    })
    .join("");

/** Shapes that rise and fade. @param {string} shape @param {string} colour */
const rising = (shape, colour) => (/** @type {number} */ moment) =>
  each(7)
    .map((index) => {
      // The seven shapes follow one path, each a seventh further on: at moment 0.75 the one with
      // index 3 is at about 0.18, having just begun again.
      const way = (moment + index / 7) % 1;
      // Steps of 97 within 240 scatter the columns: 40, 137, 234, 91, 188, 45, 142.
      const x = 40 + ((index * 97) % 240) + 8 * swing(way);
      // Opaque until 0.6 of the way, half faded at 0.8 and gone at the top, so the shape has
      // vanished before it starts again at the bottom.
      return `<path d="${shape}" fill="${colour}" opacity="${Math.min(1, 2.5 * (1 - way))}" transform="translate(${x} ${215 - way * 200}) scale(${0.9 + chance(index) * 0.7})"/>`;
    })
    .join("");

/** @param {number} moment */
const rays = (moment) =>
  each(12)
    .map(
      (index) =>
        `<path d="M160 120L${160 + 300 * Math.cos(((index + moment) * Math.PI) / 6)} ${120 + 300 * Math.sin(((index + moment) * Math.PI) / 6)} ${160 + 300 * Math.cos(((index + moment + 0.5) * Math.PI) / 6)} ${120 + 300 * Math.sin(((index + moment + 0.5) * Math.PI) / 6)}Z" fill="#fff" opacity=".28"/>`,
    )
    .join("");

/** @param {number} speed */
const stars = (speed) => (/** @type {number} */ moment) =>
  each(22)
    .map((index) => {
      // `speed` counts whole heights per loop; a fraction would make the stars jump between the
      // last frame and the first. At 2 they fall 40 units a frame.
      const y = ((chance(index + 9) + moment * speed) % 1) * HEIGHT;
      const twinkle = speed === 0 ? 0.5 + 0.5 * swing(moment + chance(index)) : 1;
      // Faster stars become streaks: 3 units high at rest, 15 at speed 1, 27 at speed 2.
      return `<rect x="${chance(index + 3) * WIDTH}" y="${y}" width="3" height="${3 + speed * 12}" rx="1.5" fill="#fff8d6" opacity="${twinkle}"/>`;
    })
    .join("");

/** @param {number} moment */
const rain = (moment) => {
  const drops = each(18).map((index) => {
    // Two falls in a loop, from 46 to 236. They start above the cloud's lower edge at 56, and the
    // cloud is painted after the drops, so it covers the start of those beneath it.
    const y = 46 + ((chance(index) + moment * 2) % 1) * 190;
    return `<path d="M${84 + index * 9} ${y}l-4 13" stroke="#5bb8e8" stroke-width="4" stroke-linecap="round"/>`;
  });
  const cloud = `<path d="M92 52a20 20 0 0 1 6-39 30 30 0 0 1 56-3 26 26 0 0 1 46 8 18 18 0 0 1 18 34Z" fill="#8b97a8" stroke="${INK}" stroke-width="5"/>`;
  return `${drops.join("")}<g transform="translate(${4 * swing(moment)} 4)">${cloud}</g>`;
};

/** @param {number} moment */
const letters = (moment) =>
  each(3)
    .map((index) => {
      const way = (moment + index / 3) % 1;
      // Drifting up to the right, a letter grows from 18 to 42. It is opaque for two thirds of the
      // way and then fades out before it begins again small.
      return `<text x="${236 + way * 44 + 5 * swing(way)}" y="${110 - way * 76}" font-size="${18 + way * 24}" fill="#fff8d6" opacity="${Math.min(1, 3 * (1 - way))}">Z</text>`;
    })
    .join("");

/** @param {number} moment */
const flame = (moment) =>
  `<path d="M134 206q26 ${70 + 26 * swing(moment, 4)} 52 0Z" fill="#ff8a3d"/><path d="M146 206q14 ${42 + 18 * swing(moment, 4)} 28 0Z" fill="#ffd166"/>`;

/** @param {number} moment */
const mug = (moment) => `<g stroke="${INK}" stroke-width="5" stroke-linejoin="round">
  <path d="M238 150c18-3 20 26 0 26" fill="none"/><path d="M196 142h44v32c0 14-44 14-44 0Z" fill="#fff"/></g>
  ${each(3)
    .map((index) => {
      const lift = (moment + index / 3) % 1;
      return `<path d="M${206 + index * 12} ${134 - lift * 22}q6-7 0-14" stroke="#fff" stroke-width="4" fill="none" stroke-linecap="round" opacity="${1 - lift}"/>`;
    })
    .join("")}`;

/** @type {Readonly<Record<string, Scene>>} */
const SCENES = {
  hello: {
    pose: "hello",
    ground: ["#dff3c0", "#b7e08a"],
    words: "HELLO!",
    move: (moment) => ({ turn: 7 * swing(moment, 2), y: -3 * hop(moment, 4) }),
  },
  yay: {
    pose: "all-set",
    ground: ["#ffe3ec", "#ffc2d4"],
    words: "YAY!",
    move: (moment) => {
      const height = hop(moment, 2);
      // On the ground Pipkin is squashed to 1.07 by 0.9; at the top, 42 units up, it is stretched
      // to 0.97 by 1.04. A negative `y` is up.
      return { y: -42 * height, scaleY: 0.9 + 0.14 * height, scaleX: 1.07 - 0.1 * height };
    },
    behind: confetti,
  },
  love: {
    pose: "love",
    ground: ["#ffd9e2", "#ffb3c4"],
    move: (moment) => ({ scaleX: 1 + 0.05 * swing(moment, 2), scaleY: 1 + 0.05 * swing(moment, 2) }),
    behind: rising(HEART, "#f0607a"),
  },
  hmm: {
    pose: "confused",
    ground: ["#e6e1ff", "#c9c0fb"],
    words: "HMM…",
    move: (moment) => ({ turn: 9 * swing(moment), x: 5 * swing(moment) }),
  },
  "good-night": {
    pose: "loading",
    ground: ["#1f2550", "#3d3a78"],
    words: "GOOD NIGHT",
    move: (moment) => ({ scaleY: 1 + 0.035 * swing(moment), scaleX: 1 - 0.02 * swing(moment) }),
    behind: stars(0),
    before: letters,
  },
  "one-more-round": {
    pose: "gaming",
    ground: ["#3a2f6b", "#6a54c9"],
    words: "ONE MORE ROUND",
    // Sampled at twelve frames, the six hops are 0 and 1 by turns and the three swings go 0, 1, 0,
    // -1: a jitter, not a smooth motion.
    move: (moment) => ({ x: 4 * swing(moment, 3), turn: 5 * swing(moment, 1), y: -3 * hop(moment, 6) }),
    behind: stars(1),
  },
  yes: {
    pose: "hello",
    ground: ["#d3f5e0", "#9de3ba"],
    words: "YES!",
    move: (moment) => ({ y: 12 * hop(moment, 3), scaleY: 1 - 0.08 * hop(moment, 3) }),
    behind: rays,
  },
  nope: {
    pose: "confused",
    ground: ["#ffe2d1", "#ffbf9b"],
    words: "NOPE",
    move: (moment) => ({ x: 20 * swing(moment, 2), turn: 6 * swing(moment, 2) }),
  },
  dance: {
    pose: "all-set",
    ground: ["#ffe9a8", "#ffc95c"],
    move: (moment) => ({ x: 34 * swing(moment), turn: 16 * swing(moment, 2), y: -14 * hop(moment, 4) }),
    behind: rising(NOTE, INK),
  },
  bye: {
    pose: "hello",
    ground: ["#d6eefb", "#a6d8f5"],
    words: "BYE!",
    // Only turns until moment 0.44, then leaves ever faster to the left. The last frame has it at
    // about -238, nearly out of the picture, and the loop starts again in the middle.
    move: (moment) => ({ x: -330 * Math.max(0, moment * 1.8 - 0.8) ** 2, turn: 6 * swing(moment, 3) }),
  },
  shipped: {
    pose: "all-set",
    ground: ["#141a3c", "#33418a"],
    words: "SHIPPED!",
    move: (moment) => ({ y: -18 + 6 * swing(moment, 2), x: 2 * swing(moment, 4) }),
    behind: (moment) => stars(2)(moment) + flame(moment),
  },
  "any-news": {
    pose: "hello",
    ground: ["#e9f6d2", "#c3e59a"],
    words: "ANY NEWS?",
    // Comes up from 150 units below. The factor 1.6, cut off at 1, keeps it fully up in frames 3
    // to 9, while frame 2 is still 30 too low.
    move: (moment) => ({ y: 150 - 150 * Math.min(1, 1.6 * hop(moment)), turn: 4 * swing(moment) }),
  },
  "oh-no": {
    pose: "confused",
    ground: ["#c5d0dd", "#93a5b9"],
    words: "OH NO",
    move: (moment) => ({ y: 8, x: 3 * swing(moment, 4), scaleY: 0.94 }),
    before: rain,
  },
  "coffee-first": {
    pose: "loading",
    ground: ["#f1ddc8", "#d9b38e"],
    words: "COFFEE FIRST",
    move: (moment) => ({ x: -26, turn: 3 * swing(moment), scaleY: 1 + 0.02 * swing(moment, 2) }),
    before: mug,
  },
  wheee: {
    pose: "all-set",
    ground: ["#d9f7f4", "#9be5dd"],
    words: "WHEEE!",
    move: (moment) => ({ turn: 360 * moment, y: -12 }),
  },
  growing: {
    pose: "hello",
    ground: ["#d8f0ff", "#bfe6b0"],
    words: "GROWING!",
    move: (moment) => {
      // Full size is reached at about moment 0.7, so frames 9 to 11 show it grown before the loop
      // starts again at 0.12.
      const size = Math.min(1, 0.12 + 1.25 * moment);
      return { scaleX: size, scaleY: size * (1 + 0.06 * swing(moment, 4)) };
    },
  },
  "we-did-it": {
    pose: "banner",
    ground: ["#ece4ff", "#cdbdfb"],
    words: "WE DID IT!",
    move: (moment) => ({ turn: 8 * swing(moment, 2), y: -16 * hop(moment, 2) }),
    behind: confetti,
  },
};

/** Pipkin stands on the ground, which is also the point that postures keep. */
const FEET = { x: 160, y: 194, size: 184 };

/**
 * @param {Scene} scene
 * @param {string} pipkin
 * @param {number} moment
 */
function frame({ ground, words = "", move, behind, before }, pipkin, moment) {
  const { x = 0, y = 0, turn = 0, scaleX = 1, scaleY = 1 } = move(moment);
  const { size } = FEET;
  // SVG applies these from right to left: first the turn about a point 92 above the feet, then the
  // scaling from the feet, then the move to the ground. Scaling before the move keeps the feet at
  // 194 when Pipkin is squashed or grows; after it, the position would be scaled, too.
  const place = `translate(${FEET.x + x} ${FEET.y + y}) scale(${scaleX} ${scaleY}) rotate(${turn} 0 ${-size / 2})`;
  // What comes later is painted over what came before: ground, `behind`, Pipkin, `before`, words.
  // `paint-order` puts the thick outline under the white letters, which it would otherwise eat
  // into. The words enter the markup as they are, so a "&" or "<" in them has to be written as an
  // entity.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE.width}" height="${SIZE.height}" viewBox="0 0 ${WIDTH} ${HEIGHT}" font-family="Noto Sans" font-weight="800">
    <defs><linearGradient id="ground" x1="0" y1="0" x2="0" y2="1">
      <stop offset="0" stop-color="${ground[0]}"/><stop offset="1" stop-color="${ground[1]}"/></linearGradient></defs>
    <rect width="${WIDTH}" height="${HEIGHT}" fill="url(#ground)"/>
    ${behind?.(moment) ?? ""}
    <g transform="${place}"><image href="${pipkin}" x="${-size / 2}" y="${-size * 0.92}" width="${size}" height="${size}"/></g>
    ${before?.(moment) ?? ""}
    <text x="${WIDTH / 2}" y="226" text-anchor="middle" font-size="32" fill="#fff" stroke="${INK}" stroke-width="8" stroke-linejoin="round" paint-order="stroke">${words}</text>
  </svg>`;
}

/**
 * @param {string} name
 * @param {Scene} scene
 * @param {string} poses
 * @param {string} target
 */
async function draw(name, scene, poses, target) {
  const picture = await sharp(join(poses, "pipkin", `${scene.pose}.webp`))
    .png()
    .toBuffer();
  // Carried inside the SVG, so that drawing a frame needs no other file. The twelve frames share
  // this one string.
  const pipkin = `data:image/png;base64,${picture.toString("base64")}`;
  // The moments are 0, 1/12 and so on up to 11/12. Moment 1 is left out, for it would mostly
  // repeat the first frame. The frames are drawn at the same time, but `Promise.all` keeps their
  // order.
  const frames = await Promise.all(
    each(FRAMES).map((index) =>
      sharp(Buffer.from(frame(scene, pipkin, index / FRAMES)))
        .png()
        .toBuffer(),
    ),
  );
  // `join` makes each picture a frame of one animation, `delay` needs an entry for each of them,
  // and `loop: 0` repeats without end. The result is an animated WebP.
  const { size } = await sharp(frames, { join: { animated: true } })
    .webp({ quality: 50, effort: 4, loop: 0, delay: each(FRAMES).map(() => FRAME_MS) })
    .toFile(join(target, `${name}.webp`));
  console.log(`${name}: ${(size / 1000).toFixed(0)} kB`);
}

const poses = mkdtempSync(join(tmpdir(), "vantro-poses-"));
const target = join(ROOT, "service/expressions/gifs");
mkdirSync(target, { recursive: true });
// Has to be finished before the first `draw`, which reads its pose from this folder. The icons go
// there as well, only to be removed with it.
await exportArtwork(poses, join(poses, "icons"));
for (const [name, scene] of Object.entries(SCENES)) await draw(name, scene, poses, target);
rmSync(poses, { recursive: true });
