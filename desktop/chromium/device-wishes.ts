/**
 * What a page wishes to record waits for the host. Chromium itself knows only yes or no for each permission and can't
 * hold a page's call until somebody has decided, so these calls are taken over before the page's scripts run.
 */
import { randomUUID } from "node:crypto";
import type { Page } from "./page";

export type MediaType = "audio" | "video";

export interface ScreenWish {
  /** The page also wants to hear what the computer plays. */
  withSound: boolean;
  userGesture: boolean;
}

interface Decisions {
  devices(types: MediaType[]): Promise<boolean>;
  screen(wish: ScreenWish): Promise<boolean>;
}

const TO_HOST = "wishForDevices";
/** The name of the events between the two worlds. The page can't guess it, so it can't answer its own wishes. */
const CHANNEL = randomUUID();

/** Before the page's first document. A refused page gets the error that Chromium gives when the user refuses. */
export async function answerWishes(page: Page, { devices, screen }: Decisions): Promise<void> {
  await page.expose(TO_HOST, async (text) => {
    const [id, gesture, ...wished] = text.split(" ");
    const decision = wished.includes("screen")
      ? screen({ withSound: wished.includes("sound"), userGesture: gesture === "true" })
      : devices(wished as MediaType[]);
    const answer = (await decision.catch(() => false)) ? "yes" : "no";
    // Chromium shares a screen only after something that the user did: here, answering the host.
    const options = { userGesture: true };
    await page.call(deliver, [`${CHANNEL} ${id} ${answer}`], options).catch(() => {}); // the document may have gone
  });
  await Promise.all([
    page.addScript(`(${takeOver})("${CHANNEL}")`, { world: "main" }),
    page.addScript(`(${passOn})("${CHANNEL}", ${TO_HOST})`),
  ]);
}

function deliver(answer: string): void {
  window.dispatchEvent(new Event(answer));
}

/** Runs in the bridge's world, where the page can't meddle with the user's gesture. */
function passOn(channel: string, toHost: (text: string) => void): void {
  window.addEventListener(channel, (event) => {
    const [id, ...wished] = (event as CustomEvent<string>).detail.split(" ");
    toHost([id, navigator.userActivation.isActive, ...wished].join(" "));
  });
}

/**
 * Runs among the page's scripts, before them. What it uses later it keeps now, for the page may replace everything on
 * its window.
 */
function takeOver(channel: string): void {
  if (!("MediaDevices" in window)) return; // only secure documents have devices
  const { getUserMedia, getDisplayMedia } = MediaDevices.prototype;
  const { CustomEvent: Message, DOMException: Refusal, Promise: Pending } = window;
  const { apply, deleteProperty } = Reflect;
  const listen = window.addEventListener.bind(window);
  const tell = window.dispatchEvent.bind(window);
  let calls = 0;

  function afterYes(wished: string, start: () => Promise<MediaStream>): Promise<MediaStream> {
    return new Pending((resolve, reject) => {
      const refuse = () => reject(new Refusal("Permission denied", "NotAllowedError"));
      // The host gives devices to no frame inside the page.
      if (window !== top) return refuse();
      calls += 1;
      listen(`${channel} ${calls} yes`, () => resolve(start()), { once: true });
      listen(`${channel} ${calls} no`, refuse, { once: true });
      tell(new Message(channel, { detail: `${calls} ${wished}` }));
    });
  }

  MediaDevices.prototype.getUserMedia = function (constraints) {
    const start = () => apply(getUserMedia, this, [constraints]);
    const { audio, video } = constraints ?? {};
    // Without a device it fails by itself.
    return audio || video
      ? afterYes(audio && video ? "audio video" : audio ? "audio" : "video", start)
      : start();
  };
  MediaDevices.prototype.getDisplayMedia = function (options) {
    // What the computer plays can't be recorded here.
    const start = () => apply(getDisplayMedia, this, [{ ...options, audio: false }]);
    return afterYes(options?.audio ? "screen sound" : "screen", start);
  };
  // The older ways to the same devices.
  for (const name of ["getUserMedia", "webkitGetUserMedia"]) deleteProperty(Navigator.prototype, name);
}
