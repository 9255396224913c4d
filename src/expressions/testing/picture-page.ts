/** The functions that prepare pictures and clips, alone on a page: only a real browser decodes and draws them. */
import type { ExpressionKind } from "../../../contract/communities/expression-records";
import { avatarLoop } from "../../media/pictures/avatar-loop";
import { type PhotoQuality, preparePhoto } from "../../media/pictures/prepare-photo";
import { prepareExpressionImage } from "../library/prepare-expression-image";

async function draw(width: number, height: number, type: string): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (!context) throw new Error("This computer can't draw");
  context.fillStyle = "#8b7cf6";
  context.fillRect(0, 0, width, height);
  const picture = await canvas.convertToBlob({ type });
  return new File([picture], "holiday.JPG", { type, lastModified: 5 });
}

async function sizeOf(picture: Blob): Promise<string> {
  const { width, height } = await createImageBitmap(picture);
  return `${width}×${height}`;
}

/** Of the browser's camera and microphone. */
async function film(seconds: number): Promise<File> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true, video: true });
  const recorder = new MediaRecorder(stream);
  const slice = new Promise<BlobEvent>((resolve) => recorder.addEventListener("dataavailable", resolve));
  recorder.start();
  setTimeout(() => recorder.stop(), seconds * 1000);
  return new File([(await slice).data], "garden.webm", { type: "video/webm" });
}

async function happens(video: HTMLVideoElement, event: string): Promise<void> {
  await new Promise((resolve) => video.addEventListener(event, resolve, { once: true }));
}

const page = {
  /** How long it plays, and what it consists of. */
  async avatar(seconds: number) {
    const video = document.createElement("video") as HTMLVideoElement & { captureStream(): MediaStream };
    video.src = URL.createObjectURL(await avatarLoop(await film(seconds)));
    await happens(video, "loadeddata");
    const tracks = video.captureStream().getTracks();
    // What was just recorded doesn't say how long it is.
    video.currentTime = 1000;
    await happens(video, "seeked");
    return { seconds: video.currentTime, kinds: tracks.map(({ kind }) => kind) };
  },
  async photo(width: number, height: number, type: string, quality?: PhotoQuality) {
    const file = await draw(width, height, type);
    const prepared = await preparePhoto(file, quality);
    if (prepared === file) return "unchanged";
    return `${prepared.name} ${prepared.type} ${await sizeOf(prepared)} ${prepared.lastModified}`;
  },
  /** Whether a JPEG still says where it was taken. */
  async tellsPlace(width: number, height: number, quality?: PhotoQuality) {
    const photo = await draw(width, height, "image/jpeg");
    const place = "Leipzig";
    const comment = new Blob([Uint8Array.of(0xff, 0xfe, 0, 2 + place.length), place]);
    const file = new File([photo.slice(0, 2), comment, photo.slice(2)], "a.jpg", { type: photo.type });
    return (await (await preparePhoto(file, quality)).text()).includes(place);
  },
  async expression(width: number, height: number, kind: ExpressionKind) {
    const { bytes, mime, converted } = await prepareExpressionImage(
      await draw(width, height, "image/jpeg"),
      kind,
    );
    return `${mime} ${await sizeOf(new Blob([bytes]))} ${converted}`;
  },
  /** The sentence that says why it can't be used. */
  async refusal(start: string, length: number) {
    const bytes = new Uint8Array(length);
    bytes.set(new TextEncoder().encode(start));
    const refused = prepareExpressionImage(new File([bytes], "a"), "sticker");
    return refused.then(
      () => null,
      (error: Error) => error.message,
    );
  },
};
export type PicturePage = typeof page;

declare global {
  interface Window {
    picturePage: PicturePage;
  }
}

window.picturePage = page;
