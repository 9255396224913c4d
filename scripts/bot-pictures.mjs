// @ts-check
/**
 * Draws the standard pictures of the service's own bots into `service/bots/official/pictures`. They are kept in the
 * project, so this runs only when somebody changes a bot's sign or colour; it needs the font Noto Color Emoji.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { importBuilt } from "./measuring.mjs";
import { ROOT } from "./setup.mjs";

const SIZE = 128;
const FOLDER = join(ROOT, "service/bots/official/pictures");

const { CATALOGUE } = await importBuilt("service/bots/official/catalogue.ts");
mkdirSync(FOLDER, { recursive: true });
for (const [key, { color, icon }] of Object.entries(CATALOGUE)) {
  const sign = await sharp({ text: { text: icon, font: "Noto Color Emoji", rgba: true, dpi: 600 } })
    .resize(SIZE / 2, SIZE / 2, { fit: "contain", background: "#0000" })
    .png()
    .toBuffer();
  const ground = { width: SIZE, height: SIZE, channels: /** @type {const} */ (3), background: color };
  await sharp({ create: ground })
    .composite([{ input: sign }])
    .webp({ quality: 90 })
    .toFile(join(FOLDER, `${key}.webp`));
}
