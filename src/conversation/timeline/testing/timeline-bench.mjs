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
const SENDINGS = 40;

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
    name: "from Enter to the own message / one line more",
    // One version gives 1.3 on one processor and 1.7 on another, each time the same: 13 ms in all.
    limit: 2,
    measure: () => withPages([MANY], ([page]) => sendingWork(page)),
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

/**
 * The share of frames whose work takes longer than a frame may.
 *
 * @param {Page} page
 */
async function slowFrames(page) {
  await page.mouse.move(500, 400);
  const session = await page.context().newCDPSession(page);
  /** @type {{ name: string; ph: string; tdur?: number }[]} */
  const events = [];
  session.on("Tracing.dataCollected", ({ value }) => {
    // The protocol's own types say that every field is a string.
    events.push(.../** @type {typeof events} */ (/** @type {unknown} */ (value)));
  });
  const complete = new Promise((done) => session.once("Tracing.tracingComplete", done));
  await session.send("Tracing.start", { transferMode: "ReportEvents", categories: "cc" });
  for (let notch = 0; notch < WHEEL_NOTCHES; notch++) {
    await page.mouse.wheel(0, -250);
    await setTimeout(8);
  }
  await session.send("Tracing.end");
  await complete;
  const frames = events.filter(({ name, ph }) => name === "ProxyMain::BeginMainFrame" && ph === "X");
  const slow = frames.filter(({ tdur = 0 }) => tdur > SLOW_FRAME_MS * 1000);
  return (100 * slow.length) / frames.length;
}

/**
 * What one arrival adds to the time that the page's main thread works.
 *
 * @param {Page} page
 */
async function arrivalTime(page) {
  const busyTime = await busyTimeOf(page);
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
 * How long the page's main thread has worked so far. It is the processor's time: others who use the machine don't count.
 *
 * @param {Page} page
 */
async function busyTimeOf(page) {
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  return async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")?.value ?? 0;
  };
}

/**
 * The work from the key to the frame that shows the message, against that to a frame with a line more and nothing else.
 *
 * @param {Page} page
 */
async function sendingWork(page) {
  const busyTime = await busyTimeOf(page);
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
  /** @param {string} key */
  const workOf = async (key) => {
    await setTimeout(150);
    await page.evaluate(watchNextChange);
    const before = await busyTime();
    await page.keyboard.press(key);
    await page.evaluate("changeIsPainted");
    return (await busyTime()) - before;
  };
  /** @type {number[]} */
  const sending = [];
  /** @type {number[]} */
  const plain = [];
  for (let round = 0; round < SENDINGS; round++) {
    await field.fill(`Sent ${round}`);
    plain.push(await workOf("Shift"));
    sending.push(await workOf("Enter"));
  }
  return median(sending) / median(plain);
}

/** In the page: makes a promise that ends with the frame in which the timeline has something more. */
function watchNextChange() {
  const painted = new Promise((done) => {
    const change = new MutationObserver(() => {
      change.disconnect();
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = done;
        port2.postMessage(0);
      });
    });
    const log = document.querySelector(".message-list-content");
    if (log) change.observe(log, { childList: true, subtree: true });
  });
  Object.assign(window, { changeIsPainted: painted.then(() => {}) });
}

/** @param {number[]} values */
function median(values) {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)] ?? Number.NaN;
}
