/** How many pictures a film holds that was recorded here: a busy machine leaves some out, and its recorder says nothing. */
import { type Box, boxesIn, insideOf } from "../metadata/boxes";
import { readBytes } from "../metadata/patches";

/** Of an MP4, which recorders write in pieces. Each piece lists what it brings of every track. */
export async function countPictures(film: Blob): Promise<number> {
  const whole = await boxesIn(film, 0, film.size);
  const tracks = (await insideOf(film, whole, "moov")).filter(({ name }) => name === "trak");
  const showing = await Promise.all(tracks.map((track) => isShown(film, track)));
  let pictures = 0;
  for (const { name, content, end } of await insideOf(film, whole, "moof")) {
    if (name !== "traf") continue;
    const lists = await boxesIn(film, content, end);
    const [head] = lists.filter((list) => list.name === "tfhd");
    // Tracks are numbered from 1 on.
    if (!head || !showing[(await numberIn(film, head)) - 1]) continue;
    for (const list of lists) if (list.name === "trun") pictures += await numberIn(film, list);
  }
  return pictures;
}

async function isShown(film: Blob, { content, end }: Box): Promise<boolean> {
  const media = await insideOf(film, await boxesIn(film, content, end), "mdia");
  return (await insideOf(film, media, "minf")).some(({ name }) => name === "vmhd");
}

/** The first one, behind the box's version and flags. */
async function numberIn(film: Blob, { content }: Box): Promise<number> {
  const bytes = await readBytes(film, content + 4, content + 8);
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength).getUint32(0);
}
