/** Action cameras write where they went as a track of its own, whose pieces lie between the pictures and the sound. */
import { lettersAt } from "../../../contract/pictures/letters";
import { type Box, insideOf } from "./boxes";
import { type Patch, readBytes } from "./patches";

/** The pieces are emptied where they lie, for all others keep their places. */
export async function dataTrackPatches(file: Blob, tracks: readonly Box[][]): Promise<Patch[]> {
  // Tables that make no sense lead nowhere. The film's other notes go all the same.
  return (await Promise.all(tracks.map((track) => emptiedPieces(file, track).catch(() => [])))).flat();
}

async function emptiedPieces(file: Blob, track: readonly Box[]): Promise<Patch[]> {
  const media = await insideOf(file, track, "mdia");
  const kind = await tableOf(file, media, "hdlr");
  if (!kind || lettersAt(new Uint8Array(kind.buffer), 8, 4) !== "meta") return [];
  const tables = await insideOf(file, await insideOf(file, media, "minf"), "stbl");
  const sizes = await tableOf(file, tables, "stsz");
  const runs = await tableOf(file, tables, "stsc");
  const short = await tableOf(file, tables, "stco");
  const places = short ?? (await tableOf(file, tables, "co64"));
  if (!sizes || !runs || !places) return [];

  const common = sizes.getUint32(4);
  const count = sizes.getUint32(8);
  const patches: Patch[] = [];
  let run = 0;
  let sample = 0;
  for (let piece = 0; piece < places.getUint32(4); piece++) {
    const at = short ? short.getUint32(8 + piece * 4) : Number(places.getBigUint64(8 + piece * 8));
    // A run says from which piece on so many samples lie in each.
    while (run + 1 < runs.getUint32(4) && runs.getUint32(8 + (run + 1) * 12) <= piece + 1) run++;
    const end = Math.min(count, sample + runs.getUint32(12 + run * 12));
    let length = common * (end - sample);
    if (common === 0) for (let one = sample; one < end; one++) length += sizes.getUint32(12 + one * 4);
    sample = end;
    if (at < file.size) patches.push({ at, bytes: new Uint8Array(Math.min(length, file.size - at)) });
  }
  return patches;
}

async function tableOf(file: Blob, boxes: readonly Box[], name: string): Promise<DataView | null> {
  const table = boxes.find((box) => box.name === name);
  return table ? new DataView((await readBytes(file, table.content, table.end)).buffer) : null;
}
