/** Makes the files of a message ready before they go out: smaller, unless they are sent as they are. */
import { errorMessageOr, ReadableError } from "../../application/readable-error";
import { type PhotoQuality, preparePhoto } from "../pictures/prepare-photo";
import { isReadable } from "./outgoing-file";
import type { Transfer } from "./transfer";
import { FileNeededError } from "./transfer-record";
import { Turns } from "./turns";

/** It can't be made smaller here, however often that is tried. Its person may still send it as it is. */
export class PreparationError extends ReadableError {
  override readonly name = "PreparationError";
}

/** A film takes all of the machine. */
const films = new Turns(1);

export async function prepareFiles(transfer: Transfer, signal: AbortSignal): Promise<void> {
  for (const [index, facts] of transfer.record.files.entries()) {
    const source = transfer.sources[index];
    if (!facts.quality || !source) continue;
    const { name, type, lastModified, quality } = facts;
    const file = new File([source], name, { type, lastModified });
    const tell = (percent: number) =>
      transfer.showProgress(index, { phase: "preparing", done: percent, total: 100 });
    // A film may have to wait for another one.
    if (!isFilm(file)) tell(0);
    const prepared = await prepare(file, quality, signal, tell).catch(async (error) => {
      signal.throwIfAborted();
      if (!(await isReadable(source))) throw new FileNeededError();
      throw new PreparationError(errorMessageOr(error, `"${name}" couldn't be prepared.`));
    });
    signal.throwIfAborted();
    await transfer.takePrepared(index, prepared);
  }
}

const isFilm = ({ type }: File) => type.startsWith("video/");

async function prepare(
  file: File,
  quality: PhotoQuality,
  signal: AbortSignal,
  onProgress: (percent: number) => void,
): Promise<File> {
  if (!isFilm(file)) return preparePhoto(file, quality);
  // Most messages have no video.
  const { optimizeVideo } = await import("./optimize-video");
  return films.run(signal, () => optimizeVideo(file, signal, onProgress));
}
