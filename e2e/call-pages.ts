/** Pages with a live account and made-up devices, under the policy of the app's pages, which call each other. */
import type { Browser, Page } from "playwright-core";
import { expect } from "vitest";
import { ORIGIN } from "../contract/deployment";
import { contentSecurityPolicy } from "../desktop/main/protocol";
import type { RunningService } from "../service/server";
import { openBrowser } from "../service/testing/media-page";
import { expectOk, type Person, signIn } from "../service/testing/people";
import type { CallState } from "../src/calls/call-state";
import type {} from "../src/calls/testing/call-page";
import { type BuiltPage, buildPage } from "./built-page";

export interface CallPages {
  browser: Browser;
  built: BuiltPage;
}

export async function prepareCallPages(): Promise<CallPages> {
  const [browser, built] = await Promise.all([openBrowser(), buildPage("calls/testing/call-page.ts")]);
  return { browser, built };
}

/** On a device of its own. */
export async function openCallPage(
  { browser, built }: CallPages,
  service: Pick<RunningService, "origin" | "mails">,
  person: Person,
): Promise<Page> {
  const page = await (await browser.newContext()).newPage();
  const websocketUrl = `${service.origin.replace("http", "ws")}/v1/ws`;
  const network = { apiOrigin: service.origin, websocketUrl, connectOrigins: [] };
  await page.route(`${ORIGIN}/**`, async (route) => {
    const { pathname, search } = new URL(route.request().url());
    if (/^\/v[12]\//.test(pathname)) {
      const answer = await route.fetch({ url: `${service.origin}${pathname}${search}` }).catch(() => null);
      return answer ? route.fulfill({ response: answer }) : route.abort();
    }
    if (pathname === "/config.json") return route.fulfill({ json: { wsUrl: websocketUrl } });
    return route.fulfill({
      headers: { "content-security-policy": contentSecurityPolicy(network as never) },
      ...built(pathname),
    });
  });
  await page.goto(`${ORIGIN}/home`);
  await page.waitForFunction(() => "callPage" in window);
  const grant = await expectOk(signIn(service as RunningService, person));
  await page.evaluate(
    async ({ grant, seed, name }) => {
      window.engine = await window.callPage.signIn(grant, seed, name);
    },
    { grant, seed: [...person.seed], name: person.name },
  );
  return page;
}

export const callOf = (page: Page): Promise<CallState> => page.evaluate(() => window.engine.state.get().call);

export function shows<Member extends keyof CallState>(page: Page, member: Member) {
  return expect.poll(async () => (await callOf(page))[member]);
}

export const directWith = (page: Page, { userId }: Person): Promise<string> =>
  page.evaluate((id) => window.callPage.openDirectConversation(window.engine, id), userId);

export const call = (page: Page, conversationId: string, video = false): Promise<void> =>
  page.evaluate(([id, withVideo]) => void window.callPage.startCall(window.engine, id, withVideo), [
    conversationId,
    video,
  ] as const);

export const answer = (page: Page): Promise<void> =>
  page.evaluate(() => void window.callPage.acceptCall(window.engine));

export const hangUp = (page: Page): Promise<void> =>
  page.evaluate(() => window.callPage.hangUp(window.engine));

/** Whether the page sounds of somebody else within a second, and shows their picture. */
export const perceived = (page: Page): Promise<{ isHeard: boolean; hasPicture: boolean }> =>
  page.evaluate(async () => {
    const { engine, callPage } = window;
    const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));
    const audio = new AudioContext();
    const analyser = new AnalyserNode(audio);
    for (const element of document.querySelectorAll<HTMLAudioElement>("[data-lyrax-call-audio] audio")) {
      if (element.muted || element.volume === 0 || element.paused) continue;
      const mediaStream = element.srcObject as MediaStream;
      new MediaStreamAudioSourceNode(audio, { mediaStream }).connect(analyser);
    }
    const video = document.createElement("video");
    const other = engine.state.get().call.participants.find(({ isLocal }) => !isLocal);
    const detach = callPage.attachVideo(engine, other?.identity ?? "", video);
    const samples = new Float32Array(analyser.fftSize);
    let loudest = 0;
    // The made-up microphone beeps once a second.
    for (let round = 0; round < 60; round++) {
      await wait(20);
      analyser.getFloatTimeDomainData(samples);
      loudest = Math.max(loudest, ...samples);
    }
    const hasPicture = video.videoWidth > 0;
    detach();
    await audio.close();
    return { isHeard: loudest > 0.01, hasPicture };
  });

/** What may hold on to a device or go on working after a call. */
export async function leftovers(page: Page): Promise<{ workers: number; sounds: number; devices: number }> {
  const found = await page.evaluate(() => ({
    sounds: document.querySelectorAll("[data-lyrax-call-audio]").length,
    devices: window.callPage.openedTracks.filter(({ readyState }) => readyState === "live").length,
  }));
  return { workers: page.workers().length, ...found };
}
