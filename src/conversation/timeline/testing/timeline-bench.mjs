// @ts-check
/** How smoothly a long conversation scrolls, and what a new message costs in it. */
import { setTimeout } from "node:timers/promises";
import { openTimelineBrowser } from "./open-timeline.mjs";

/** @typedef {import("playwright-core").Page} Page */

const MANY = 5000;
const FEW = 50;
const ARRIVALS = 20;
const WHEEL_NOTCHES = 400;
const SLOW_FRAME_MS = 33;
const SENDINGS = 20;

export const rows = [
  {
    name: "slow frames while 5,000 messages scroll by, in %",
    limit: 2,
    measure: () => withPages([MANY], ([page]) => slowFrames(page)),
  },
  {
    name: "a message arriving among 5,000 / among 50",
    limit: 2.5,
    measure: () =>
      withPages([MANY, FEW], async ([long, short]) => (await arrivalTime(long)) / (await arrivalTime(short))),
  },
  {
    name: "from Enter to the own message / an empty frame",
    limit: 2,
    measure: () => withPages([MANY], ([page]) => sendingFrames(page)),
  },
];

/**
 * @param {readonly number[]} counts of messages, a page for each
 * @param {(pages: any) => Promise<number>} measure
 */
async function withPages(counts, measure) {
  const browser = await openTimelineBrowser();
  try {
    const pages = [];
    for (const count of counts) {
      const page = await browser.open(`n=${count}`);
      await settled(page);
      pages.push(page);
    }
    return await measure(pages);
  } finally {
    await browser.close();
  }
}

/** @param {Page} page */
async function settled(page) {
  await page.evaluate(() => new Promise((done) => requestIdleCallback(done)));
  await setTimeout(500);
}

/** @param {Page} page */
async function slowFrames(page) {
  await page.mouse.move(500, 400);
  await page.evaluate(() => {
    /** @type {number[]} */
    const times = [];
    Object.assign(window, { frameTimes: times });
    const note = (/** @type {number} */ time) => {
      times.push(time);
      requestAnimationFrame(note);
    };
    requestAnimationFrame(note);
  });
  for (let notch = 0; notch < WHEEL_NOTCHES; notch++) {
    await page.mouse.wheel(0, -250);
    await setTimeout(8);
  }
  /** @type {number[]} */
  const times = await page.evaluate("frameTimes");
  const lengths = times.slice(1).map((time, at) => time - (times[at] ?? 0));
  return (100 * lengths.filter((length) => length > SLOW_FRAME_MS + 1).length) / lengths.length;
}

/**
 * What one arrival adds to the time that the page's main thread works.
 *
 * @param {Page} page
 */
async function arrivalTime(page) {
  const session = await page.context().newCDPSession(page);
  // The processor's time: others who use the machine don't count.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const busyTime = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")?.value ?? 0;
  };
  /** @param {() => Promise<unknown>} act */
  const timeOf = async (act) => {
    const before = await busyTime();
    for (let round = 0; round < ARRIVALS; round++) {
      await act();
      await setTimeout(60);
    }
    return (await busyTime()) - before;
  };
  const arrive = () => page.evaluate(() => window.timeline.arrive());
  await timeOf(arrive);
  const arriving = await timeOf(arrive);
  const idle = await timeOf(() => page.evaluate(() => {}));
  return (arriving - idle) / ARRIVALS;
}

/**
 * The time from the key to the frame that shows the message, against that to a frame with a line more and nothing else.
 *
 * @param {Page} page
 */
async function sendingFrames(page) {
  const field = page.locator("textarea").first();
  await page.evaluate(() => {
    window.addEventListener("keydown", ({ key }) => {
      if (key !== "Shift") return;
      const line = document.createElement("div");
      line.textContent = "A line";
      document.querySelector(".message-list-block:last-of-type")?.append(line);
      line.scrollIntoView();
    });
  });
  /** @type {number[]} */
  const sending = [];
  /** @type {number[]} */
  const plain = [];
  for (let round = 0; round < SENDINGS; round++) {
    await field.fill(`Sent ${round}`);
    plain.push(await timeToPaint(page, "Shift"));
    sending.push(await timeToPaint(page, "Enter"));
  }
  return median(sending) / median(plain);
}

/**
 * From a key to the frame in which the timeline has something more.
 *
 * @param {Page} page
 * @param {string} key
 */
async function timeToPaint(page, key) {
  await setTimeout(150);
  await page.evaluate(() => {
    const time = new Promise((done) => {
      const measure = (/** @type {KeyboardEvent} */ { timeStamp }) => {
        const log = document.querySelector(".message-list-content");
        const change = new MutationObserver(() => {
          change.disconnect();
          requestAnimationFrame(() => {
            const { port1, port2 } = new MessageChannel();
            port1.onmessage = () => done(performance.now() - timeStamp);
            port2.postMessage(0);
          });
        });
        if (log) change.observe(log, { childList: true, subtree: true });
      };
      window.addEventListener("keydown", measure, { once: true, capture: true });
    });
    Object.assign(window, { timeToPaint: time });
  });
  await page.keyboard.press(key);
  return /** @type {number} */ (await page.evaluate("timeToPaint"));
}

/** @param {number[]} values */
function median(values) {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)] ?? Number.NaN;
}
