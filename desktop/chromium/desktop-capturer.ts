/**
 * Screen sharing. Chromium runs with the order to share the first screen without a picker of its own, so a page that
 * asks for a screen gets it exactly when the host has answered with it.
 */
import type { DesktopCapturerSource, SourcesOptions, Streams } from "electron";
import type { ScreenWish } from "./device-wishes";
import { Picture } from "./native-image";
import type { Page } from "./page";
import { screen } from "./screen";
import type { PermissionHandlers } from "./session";
import type { WebContents } from "./web-contents";

/** The order to Chromium. */
export const SHARE_FIRST_SCREEN = "--auto-select-screen-capture-source";

const SCREEN_ID = "screen:0:0";

/** Who asks for the screen at the moment: its page also takes the picture that the host shows to the user. */
let asking: Page | null = null;

/** Whether the host has answered the page's wish with the screen. */
export async function askForScreen(
  page: Page,
  contents: WebContents,
  { withSound, userGesture }: ScreenWish,
  displayMedia: PermissionHandlers["displayMedia"],
): Promise<boolean> {
  if (!displayMedia) return false;
  asking = page;
  const request = {
    frame: contents.mainFrame,
    securityOrigin: new URL(contents.getURL()).origin,
    videoRequested: true,
    audioRequested: withSound,
    userGesture,
  };
  const streams = await new Promise<Streams | null>((answer) => displayMedia(request, answer));
  return streams?.video !== undefined && "id" in streams.video && streams.video.id === SCREEN_ID;
}

export const desktopCapturer = {
  /** Single windows can't be shared here. */
  async getSources({ types, thumbnailSize }: SourcesOptions): Promise<DesktopCapturerSource[]> {
    if (!types.includes("screen")) return [];
    if (!asking) throw new Error("A screen can be pictured only while a page asks for it");
    const { width = 150, height = 150 } = thumbnailSize ?? {};
    const png = await asking.call(takePicture, [width, height], { userGesture: true });
    const source = {
      id: SCREEN_ID,
      name: "Entire screen",
      thumbnail: new Picture(Buffer.from(png, "base64")),
      display_id: String(screen.getPrimaryDisplay().id),
    };
    return [source as unknown as DesktopCapturerSource];
  },
};

/** Runs in the bridge's world, whose calls wait for nobody. */
async function takePicture(width: number, height: number): Promise<string> {
  const stream = await navigator.mediaDevices.getDisplayMedia({ video: true });
  const video = document.createElement("video");
  video.srcObject = stream;
  video.muted = true;
  await video.play();
  // Until the desktop, too, has taken Chromium's own dialog off the screen.
  await new Promise((resolve) => setTimeout(resolve, 250));
  const scale = Math.min(width / video.videoWidth, height / video.videoHeight);
  const canvas = document.createElement("canvas");
  canvas.width = Math.round(video.videoWidth * scale);
  canvas.height = Math.round(video.videoHeight * scale);
  canvas.getContext("2d")?.drawImage(video, 0, 0, canvas.width, canvas.height);
  for (const track of stream.getTracks()) track.stop();
  return canvas.toDataURL("image/png").replace(/^.*,/, "");
}
