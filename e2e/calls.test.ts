/** Two people with two windows call each other: one rings, the other answers, and they see and hear each other. */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { serviceForFile } from "../service/testing/running";
import { follow, press, signUp } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const options = { service, prepare };
const [ada, ben] = await Promise.all([appForFile(options), appForFile(options)]);
await Promise.all([signUp(ada.page, service, "Ada"), signUp(ben.page, service, "Ben")]);

/** The app has asked before whether it may use the devices. */
function prepare(profile: string): Promise<void> {
  const answers = { microphone: true, camera: true, speakers: true };
  return writeFile(join(profile, "device-permissions.json"), JSON.stringify(answers));
}

it("one calls, the other answers, both see and hear each other under the same code, and one hangs up", async () => {
  await ada.page.getByRole("button", { name: "New message" }).first().click();
  await ada.page.getByLabel("Find people").fill("@ben");
  await ada.page.getByRole("option", { name: /Ben/ }).click();
  await press(ada.page, "Start a video call");
  await ben.page.getByRole("alertdialog", { name: "Incoming video call from Ada" }).waitFor();
  await press(ben.page, "Answer with video");

  for (const [page, other] of [
    [ada.page, "Ben"],
    [ben.page, "Ada"],
  ] as const) {
    await expect.poll(() => isSeen(page, other)).toBe(true);
    await expect.poll(() => isHeard(page)).toBe(true);
  }
  const [code, sameCode] = [await codeOf(ada.page), await codeOf(ben.page)];
  expect(code).toMatch(/\d{3} \d{3}/);
  expect(sameCode).toBe(code);

  const stage = ben.page.getByRole("region", { name: "Call with Ada" });
  await stage.getByRole("button", { name: "Mute", exact: true }).click();
  await ada.page.getByRole("listitem", { name: "Ben, muted" }).waitFor();

  await follow(ben.page, new URL(ada.page.url()).pathname);
  await ben.page.getByPlaceholder(/^Message/).fill("Here is the link");
  await ben.page.keyboard.press("Enter");
  // Behind the call nobody has read it.
  const news = ada.page.locator("[aria-label='Home and messages, 1 unread']");
  await news.waitFor({ state: "attached" });
  await press(ada.page, "Minimise the call");
  await news.waitFor({ state: "detached" });
  await press(ada.page, "Hang up");
  for (const { page } of [ada, ben]) {
    await page.getByRole("region", { name: /^Call with/ }).waitFor({ state: "detached" });
  }
});

async function codeOf(page: Page): Promise<string> {
  await page.getByRole("button", { name: "Encrypted call. Show the call's verification code" }).click();
  const panel = page.getByRole("region", { name: "Verification code" });
  return (await panel.locator("p").allInnerTexts()).slice(0, 2).join(" ");
}

/** Whether the other's camera shows a picture that moves. */
function isSeen(page: Page, name: string): Promise<boolean> {
  return page
    .getByRole("listitem", { name })
    .locator("video")
    .evaluateAll(([video]) => {
      const { videoWidth = 0, currentTime = 0 } = (video ?? {}) as Partial<HTMLVideoElement>;
      return videoWidth > 0 && currentTime > 0;
    });
}

/** Whether any sound of a call comes out of the page within a second or two: the pretended microphone beeps. */
function isHeard(page: Page): Promise<boolean> {
  return page.evaluate(async () => {
    const audio = new AudioContext();
    const analyser = new AnalyserNode(audio);
    for (const element of document.querySelectorAll<HTMLAudioElement>("[data-lyrax-call-audio] audio")) {
      if (element.muted || element.volume === 0 || element.paused) continue;
      const mediaStream = element.srcObject as MediaStream;
      new MediaStreamAudioSourceNode(audio, { mediaStream }).connect(analyser);
    }
    const samples = new Float32Array(analyser.fftSize);
    let loudest = 0;
    for (let round = 0; round < 80 && loudest < 0.01; round++) {
      await new Promise((resolve) => setTimeout(resolve, 20));
      analyser.getFloatTimeDomainData(samples);
      loudest = Math.max(loudest, ...samples);
    }
    await audio.close();
    return loudest >= 0.01;
  });
}
