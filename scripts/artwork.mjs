// @ts-check
/** Exports the drawings in `src/artwork` to the picture files that the page, the window and the system show. */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { ROOT } from "./setup.mjs";

const POSES = ["all-set", "banner", "confused", "gaming", "hello", "loading", "love"];
const POSE_SIZE = 320;
const BRAND_PICTURES = [
  "pipkin-96.webp",
  "pipkin-128.png",
  "pipkin-192.png",
  "pipkin-192.webp",
  "pipkin-256.png",
];

/**
 * @param {string} page the folder that the page is served from
 * @param {string} resources the host's folder of icons
 */
export async function exportArtwork(page, resources) {
  const pipkin = readFileSync(join(ROOT, "src/artwork/pipkin.svg"), "utf8");
  mkdirSync(join(page, "pipkin"), { recursive: true });
  mkdirSync(resources, { recursive: true });
  const tile = brandTile(pipkin, 0);
  const icon = brandTile(pipkin, 58);
  await Promise.all([
    ...POSES.map((pose) => draw(inPose(pipkin, pose), POSE_SIZE, join(page, "pipkin", `${pose}.webp`))),
    ...BRAND_PICTURES.map((name) => draw(tile, Number(/\d+/.exec(name)?.[0]), join(page, name))),
    draw(silhouette(pipkin), 96, join(page, "pipkin-badge-96.png")),
    draw(icon, 32, join(page, "favicon-dark-32.png")),
    draw(icon, 512, join(resources, "icon.png")),
    writeIco(icon, join(resources, "icon.ico")),
  ]);
}

/**
 * @param {string} svg
 * @param {string} pose
 */
function inPose(svg, pose) {
  let kept = "";
  let hiddenDepth = 0;
  // The drawing's layers are plain nested groups, so counting tags is all the parsing that it takes.
  for (const part of svg.split(/(<g\b[^>]*>|<\/g>)/)) {
    const poses = /data-pose="([^"]*)"/.exec(part)?.[1];
    if (hiddenDepth > 0 || (poses && !poses.split(" ").includes(pose))) {
      if (part.startsWith("<g")) hiddenDepth += 1;
      else if (part === "</g>") hiddenDepth -= 1;
      continue;
    }
    kept += part;
  }
  return kept;
}

/**
 * Pipkin looking over the edge of the brand's dark green: the face stays readable at 24 pixels.
 * @param {string} pipkin
 * @param {number} radius
 */
function brandTile(pipkin, radius) {
  const face = inPose(pipkin, "brand").replace("<svg ", '<svg x="-24" y="6" width="304" height="304" ');
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 256 256">
    <defs><linearGradient id="tile" x1="0" y1="0" x2="0" y2="1">
      <stop offset="0" stop-color="#3c5a2a"/><stop offset="1" stop-color="#1d2e14"/></linearGradient></defs>
    <rect width="256" height="256" rx="${radius}" fill="url(#tile)"/>${face}</svg>`;
}

/**
 * Systems show badges as a single colour: only the shape counts.
 * @param {string} pipkin
 */
function silhouette(pipkin) {
  return inPose(pipkin, "none")
    .replace(/fill="(?!none)[^"]*"/g, 'fill="#fff"')
    .replace(/stroke="#[^"]*"/g, 'stroke="#fff"');
}

/**
 * @param {string} svg
 * @param {number} size
 * @param {string} file
 */
async function draw(svg, size, file) {
  await render(svg, size).toFile(file);
}

/**
 * @param {string} svg
 * @param {number} size
 */
function render(svg, size) {
  return sharp(Buffer.from(svg), { density: (72 * size) / 256 }).resize(size, size);
}

/**
 * @param {string} svg
 * @param {string} file
 */
async function writeIco(svg, file) {
  const sizes = [16, 24, 32, 48, 64, 256];
  const pictures = await Promise.all(sizes.map((size) => render(svg, size).png().toBuffer()));
  const header = Buffer.alloc(6 + 16 * sizes.length);
  header.writeUInt16LE(1, 2);
  header.writeUInt16LE(sizes.length, 4);
  let offset = header.length;
  for (const [index, picture] of pictures.entries()) {
    const entry = 6 + 16 * index;
    const size = (sizes[index] ?? 0) % 256; // 0 stands for 256
    header.writeUInt8(size, entry);
    header.writeUInt8(size, entry + 1);
    header.writeUInt16LE(1, entry + 4);
    header.writeUInt16LE(32, entry + 6);
    header.writeUInt32LE(picture.length, entry + 8);
    header.writeUInt32LE(offset, entry + 12);
    offset += picture.length;
  }
  writeFileSync(file, Buffer.concat([header, ...pictures]));
}
