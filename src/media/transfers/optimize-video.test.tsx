/*
 * Runs optimizeVideo without real playback or recording. The tests catch the video element through
 * a spy on createElement, give it a length and size, and send it the events a browser would. A
 * stubbed recorder hands back a recording chosen by the test, so its type, its size and the
 * pictures listed in it decide whether the result is the recording or the film as it was.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { isSmallEnough, optimizeVideo } from "./optimize-video";

it("leaves a video alone that is small in both ways", () => {
  // 1,500,000 bytes in 8 seconds are 1.5 million bits a second, and a side of exactly 1280 still
  // passes. The next two lines each break one of the limits.
  expect(isSmallEnough(1_500_000, 8, 1280, 720)).toBe(true);
  expect(isSmallEnough(1_500_000, 8, 3840, 2160)).toBe(false);
  expect(isSmallEnough(15_000_000, 8, 1280, 720)).toBe(false);
});

it("names the way out when a video can't be made smaller, and leaves the user's own wish alone", async () => {
  const film = new File(["no film"], "film.mp4", { type: "video/mp4" });
  const made = vi.spyOn(document, "createElement");
  const begin = (signal: AbortSignal) => optimizeVideo(film, signal, () => {});
  const failing = begin(new AbortController().signal);
  // The element exists already, because optimizeVideo runs up to opening it before it first waits.
  made.mock.results[0]?.value.dispatchEvent(new Event("error"));
  await expect(failing).rejects.toThrow(
    '"film.mp4" couldn\'t be optimized here. Select Original file to send it unchanged.',
  );
  const controller = new AbortController();
  const cancelled = begin(controller.signal);
  // The reason given here must come out as it is, not wrapped in the advice to send the original.
  controller.abort(new Error("Cancelled"));
  await expect(cancelled).rejects.toThrow("Cancelled");
});

/** What of a browser a video passes through on its way into a recorder, which makes the recording of it. */
function bringRecorder(recording: Blob): void {
  class Sound {
    createMediaStreamDestination = () => ({ stream: { getAudioTracks: () => [] } });
    createMediaElementSource = () => ({ connect: () => {} });
    resume = async () => {};
    close = async () => {};
  }
  class Recorder {
    static isTypeSupported = () => true;
    state = "inactive";
    mimeType = recording.type;
    ondataavailable = (_slice: { data: Blob }) => {};
    onstop = () => {};
    start() {
      this.state = "recording";
    }
    /**
     * Like a real recorder, it delivers its last data before it reports the stop. Here that is the
     * whole recording at once.
     */
    stop() {
      this.state = "inactive";
      this.ondataavailable({ data: recording });
      this.onstop();
    }
  }
  // Never sends a tick, so no test depends on the timing of frames.
  class Clock {
    postMessage = () => {};
    terminate = () => {};
  }
  vi.stubGlobal("Worker", Clock);
  vi.stubGlobal("AudioContext", Sound);
  vi.stubGlobal("MediaRecorder", Recorder);
  const canvas = HTMLCanvasElement.prototype;
  vi.spyOn(canvas, "getContext").mockReturnValue({ drawImage: () => {} } as never);
  canvas.captureStream = () => ({ getTracks: () => [] }) as never;
  onTestFinished(() => void vi.unstubAllGlobals());
}

/** Ten seconds that are too large. */
function measure(video: HTMLVideoElement): void {
  // A width of 1920 is over the limit of 1280, so the film is never small enough, however few
  // bytes it has.
  const facts = { duration: 10, videoWidth: 1920, videoHeight: 1080, play: async () => {} };
  // Length and size are read-only on a real element, so properties of its own hide them. They are
  // writable so that a test can replace play.
  for (const [name, value] of Object.entries(facts))
    Object.defineProperty(video, name, { value, writable: true });
}

it("tells how far a video is, and nothing any more once it is done", async () => {
  // Four bytes against the film's eleven, so the recording is kept. As WebM, its pictures aren't
  // counted.
  bringRecorder(new Blob(["less"], { type: "video/webm" }));
  const made = vi.spyOn(document, "createElement");
  const onProgress = vi.fn();
  const film = new File(["a long film"], "film.mov", { type: "video/quicktime" });
  const optimized = optimizeVideo(film, new AbortController().signal, onProgress);
  const video: HTMLVideoElement = made.mock.results.at(-1)?.value;
  measure(video);
  // As browsers do when a video is taken away from its element.
  const unloaded = new Promise<void>((resolve) => {
    video.load = () => {
      setTimeout(() => resolve(void video.dispatchEvent(new Event("timeupdate"))));
    };
  });
  video.dispatchEvent(new Event("loadeddata"));
  // Repeated because progress is listened for only some steps after loading, and an earlier event
  // would be lost. Second 4 of 10 is 40 percent.
  await vi.waitFor(() => {
    video.currentTime = 4;
    video.dispatchEvent(new Event("timeupdate"));
    expect(onProgress).toHaveBeenCalled();
  });
  video.dispatchEvent(new Event("ended"));
  expect(await optimized).toMatchObject({ name: "film.webm", type: "video/webm" });
  // The late event has to have passed, or the check below couldn't show that it went unreported.
  await unloaded;
  expect(onProgress.mock.calls).toEqual([[40], [100]]);
});

/** With numbers of four bytes. */
function box(name: string, ...content: (Uint8Array | number)[]): Uint8Array<ArrayBuffer> {
  // The length in front includes itself and the name, 8 bytes in all: a trun with 0 and 9 is 16
  // bytes long.
  const inside = Buffer.concat(content.map((part) => (typeof part === "number" ? word(part) : part)));
  return new Uint8Array(Buffer.concat([word(8 + inside.length), Buffer.from(name), inside]));
}

function word(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}

const track = (kind: string) => box("trak", box("mdia", box("minf", box(kind))));
/**
 * The 0 in front fills the place of version and flags, which the counting skips.
 */
const piece = (id: number, count: number) => box("traf", box("tfhd", 0, id), box("trun", 0, count));

// Ten seconds need 150 pictures. Two pieces of 140 make 280 and pass, though one alone wouldn't;
// two of 9 make 18 and fail. The 500 in each piece belong to the sound track and would hide the
// loss if they were counted.
it.each([
  ["goes out smaller when all of it was recorded", 140, "film.mp4"],
  ["goes out as it is when a busy machine left most of it out", 9, "film.mov"],
])("a video %s", async (_, pictures, name) => {
  const pieces = [1, 2].map(() => box("moof", piece(1, 500), piece(2, pictures)));
  const recording = [box("moov", track("smhd"), track("vmhd")), ...pieces];
  bringRecorder(new Blob(recording, { type: "video/mp4" }));
  const made = vi.spyOn(document, "createElement");
  // Far larger than the recording of 248 bytes, so only the number of pictures decides.
  const film = new File([new Uint8Array(9999)], "film.mov", { type: "video/quicktime" });
  const optimized = optimizeVideo(film, new AbortController().signal, () => {});
  const video: HTMLVideoElement = made.mock.results.at(-1)?.value;
  measure(video);
  // The end comes on a timer, after play has returned, so that the recording is under way by then.
  video.play = async () => void setTimeout(() => video.dispatchEvent(new Event("ended")));
  video.dispatchEvent(new Event("loadeddata"));
  expect((await optimized).name).toBe(name);
});
