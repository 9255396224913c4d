/** Pages in headless Chromium that join calls with the library that the app uses, under the app's own policy. */
import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type * as LiveKit from "livekit-client";
import { type Browser, chromium, type Page } from "playwright-core";
import { ORIGIN } from "../../contract/deployment";
import { contentSecurityPolicy } from "../../desktop/main/protocol";
import type { RunningService } from "../server";
import type { MediaPass } from "./calls";

declare global {
  interface Window {
    LivekitClient: typeof LiveKit;
    room: LiveKit.Room;
  }
}

const LIBRARY = createRequire(import.meta.url).resolve("livekit-client");
/** The page comes from this test and not from an address of this machine, as the browser sees it. */
const LOOPBACK_CHECKS = ["", "WebSockets", "WebRTC"].map((kind) => `LocalNetworkAccessChecks${kind}`);

/** With a microphone that beeps and a camera that shows a clock. */
export function openBrowser(): Promise<Browser> {
  const executablePath = execFileSync("which", ["chromium"], { encoding: "utf8" }).trim();
  const args = [
    "--use-fake-device-for-media-stream",
    "--use-fake-ui-for-media-stream",
    "--autoplay-policy=no-user-gesture-required",
    "--webrtc-ip-handling-policy=default_public_and_private_interfaces",
    `--disable-features=${LOOPBACK_CHECKS.join()}`,
  ];
  return chromium.launch({ executablePath, args });
}

/** Plays and shows whatever the others send. */
export async function joinWithPage(
  browser: Browser,
  service: RunningService,
  { url, token }: MediaPass,
): Promise<Page> {
  const page = await browser.newPage();
  const websocketUrl = `${service.origin.replace("http", "ws")}/v1/ws`;
  const network = { apiOrigin: service.origin, websocketUrl, connectOrigins: [] };
  const headers = { "content-security-policy": contentSecurityPolicy(network as never) };
  await page.route(`${ORIGIN}/**`, (route) => {
    const isScript = new URL(route.request().url()).pathname === "/library.js";
    const contentType = isScript ? "text/javascript" : "text/html";
    const body = isScript ? readFileSync(LIBRARY) : '<!doctype html><script src="/library.js"></script>';
    return route.fulfill({ headers, contentType, body });
  });
  await page.goto(`${ORIGIN}/home`);
  await page.evaluate(
    async ([address, pass]) => {
      const room = new window.LivekitClient.Room();
      window.room = room;
      room.on("trackSubscribed", (track) => document.body.append(track.attach()));
      // The library gives up after 15 s, which a busy machine may need.
      await room.connect(address, pass, { websocketTimeout: 90_000, peerConnectionTimeout: 90_000 });
    },
    [url, token] as const,
  );
  return page;
}

export function turnOn(page: Page, device: "Microphone" | "Camera"): Promise<void> {
  return page.evaluate(async (name) => {
    await window.room.localParticipant[`set${name}Enabled`](true);
  }, device);
}

/** A moving picture in place of the screen, with a tone in place of its sound. */
export function shareScreen(page: Page): Promise<void> {
  return page.evaluate(async () => {
    const { Track } = window.LivekitClient;
    const { localParticipant } = window.room;
    const canvas = Object.assign(document.createElement("canvas"), { width: 1280, height: 720 });
    const drawing = canvas.getContext("2d");
    let frame = 0;
    setInterval(() => drawing?.fillRect(frame++ % 1000, 100, 200, 200), 50);
    const [picture] = canvas.captureStream(20).getVideoTracks();
    const context = new AudioContext();
    const tone = new OscillatorNode(context);
    const output = new MediaStreamAudioDestinationNode(context);
    tone.connect(output);
    tone.start();
    const [sound] = output.stream.getAudioTracks();
    if (!picture || !sound) throw new Error("There is nothing to share");
    await localParticipant.publishTrack(picture, { source: Track.Source.ScreenShare });
    await localParticipant.publishTrack(sound, { source: Track.Source.ScreenShareAudio });
  });
}

export interface Received {
  /** Grows while there is something to hear. */
  energy: number;
  frames: number;
  isMuted: boolean;
}

type Source = "microphone" | "camera" | "screen_share" | "screen_share_audio";

/** What has been decoded so far of somebody's microphone, camera or screen. */
export function receivedBy(page: Page, { userId }: { userId: string }, source: Source): Promise<Received> {
  return page.evaluate(
    async ([id, wanted]) => {
      const person = [...window.room.remoteParticipants.values()].find(({ identity }) => {
        return identity.startsWith(`${id}.`);
      });
      const publication = person?.getTrackPublication(wanted as LiveKit.Track.Source);
      const reports = await publication?.track?.getRTCStatsReport();
      const inbound = [...(reports?.values() ?? [])].find(({ type }) => type === "inbound-rtp");
      const { totalAudioEnergy = 0, framesDecoded = 0 } = inbound ?? {};
      const isMuted = publication?.isMuted ?? true;
      return { energy: totalAudioEnergy, frames: framesDecoded, isMuted };
    },
    [userId, source] as const,
  );
}
