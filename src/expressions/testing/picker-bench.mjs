// @ts-check
/** How soon the emoji picker stands after the click on its button. */
import { setTimeout } from "node:timers/promises";
import { emojiData } from "../../../scripts/emoji-data.mjs";
import { openTimelineBrowser } from "../../conversation/timeline/testing/open-timeline.mjs";

const OPENINGS = 15;

export const rows = [{ name: "opening the emoji picker / an empty frame", limit: 4, measure: openingFrames }];

async function openingFrames() {
  const browser = await openTimelineBrowser();
  try {
    const page = await browser.open("n=60");
    await page.route("**/emoji.json", (route) => route.fulfill({ json: JSON.parse(emojiData()) }));
    await page.getByRole("button", { name: "Insert emoji" }).click();
    await page.getByRole("button", { name: "grinning face", exact: true }).waitFor();
    await page.keyboard.press("Escape");
    /** @type {number[]} */
    const ratios = [];
    for (let opening = 0; opening < OPENINGS; opening++) {
      await setTimeout(300);
      ratios.push(await page.evaluate(compareFrames));
      await page.keyboard.press("Escape");
    }
    return ratios.sort((one, other) => one - other)[Math.floor(OPENINGS / 2)] ?? 0;
  } finally {
    await browser.close();
  }
}

/** Runs in the page. */
async function compareFrames() {
  const frame = () =>
    new Promise((done) => {
      requestAnimationFrame(() => {
        // What comes after the frame's own work comes when it is painted.
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => done(undefined);
        port2.postMessage(null);
      });
    });
  /** @param {() => void} change */
  const timeOf = async (change) => {
    await frame();
    const start = performance.now();
    change();
    await frame();
    return performance.now() - start;
  };
  const empty = await timeOf(() => document.body.setAttribute("data-empty", String(Math.random())));
  const opening = await timeOf(() => {
    document
      .querySelector('[aria-label="Insert emoji"]')
      ?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  });
  if (!document.querySelector(".section-grid button")) throw new Error("The picker shows no emoji yet");
  return opening / empty;
}
