// @ts-check
/**
 * Composes the app's two sounds into `public/sounds`. They are kept in the project, so this runs only when somebody
 * changes a note; it needs the encoder `lame`.
 */
import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { ROOT } from "./setup.mjs";

const RATE = 44_100;

/** @typedef {{ at: number; hertz: number; seconds: number; gain: number }} Note */

/** A soft mallet: a few partials that fade the faster the higher they are. */
const PARTIALS = [
  { ratio: 1, gain: 1, fade: 1 },
  { ratio: 2, gain: 0.28, fade: 2.2 },
  { ratio: 4.01, gain: 0.1, fade: 4.5 },
];

/**
 * @param {Note[]} notes
 * @param {number} seconds
 */
function render(notes, seconds) {
  const samples = new Float32Array(Math.ceil(seconds * RATE));
  for (const note of notes) {
    const first = Math.round(note.at * RATE);
    for (let index = first; index < samples.length; index++) {
      const time = (index - first) / RATE;
      const attack = Math.min(1, time / 0.006);
      let value = 0;
      for (const partial of PARTIALS) {
        const envelope = Math.exp((-time * partial.fade * 4) / note.seconds);
        value += partial.gain * envelope * Math.sin(2 * Math.PI * note.hertz * partial.ratio * time);
      }
      samples[index] = (samples[index] ?? 0) + value * attack * note.gain;
    }
  }
  const fadeOut = Math.round(0.03 * RATE);
  for (let index = 0; index < fadeOut; index++) {
    const at = samples.length - 1 - index;
    samples[at] = (samples[at] ?? 0) * (index / fadeOut);
  }
  return samples;
}

/**
 * @param {string} name
 * @param {Float32Array} samples
 */
function encode(name, samples) {
  const pcm = Buffer.alloc(samples.length * 2);
  for (const [index, sample] of samples.entries()) {
    pcm.writeInt16LE(Math.round(Math.max(-1, Math.min(1, sample)) * 32_767), index * 2);
  }
  const file = join(ROOT, "public/sounds", name);
  const format = ["-r", "-s", "44.1", "-m", "m", "--bitwidth", "16", "--signed", "--little-endian"];
  const result = spawnSync("lame", ["--quiet", ...format, "-b", "96", "-", file], { input: pcm });
  if (result.status !== 0) throw new Error(`lame could not write ${name}: ${result.stderr}`);
}

const [C5, E5, G5, A5, C6] = [523.25, 659.26, 783.99, 880, 1046.5];

encode(
  "vantro-notification.mp3",
  render(
    [
      { at: 0, hertz: G5, seconds: 0.5, gain: 0.34 },
      { at: 0.09, hertz: C6, seconds: 0.7, gain: 0.3 },
    ],
    0.75,
  ),
);

// Three seconds that repeat: two rising phrases and room to breathe.
const phrase = [C5, E5, G5, A5].map((hertz, index) => ({ at: index * 0.16, hertz, seconds: 0.8, gain: 0.3 }));
encode(
  "vantro-ringtone.mp3",
  render([...phrase, ...phrase.map((note) => ({ ...note, at: note.at + 0.9, gain: 0.24 }))], 3),
);
