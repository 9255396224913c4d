// @ts-check
import { spawn } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { connectTo } from "../connect.mjs";
import { busyTimeOf } from "../long-past.mjs";
import { importBuilt, median, paintOf, removeFolder, temporaryFolder, withProfile } from "../measuring.mjs";
import { DIST } from "../setup.mjs";
import { pageMemory } from "./memory.mjs";

/** @typedef {import("playwright-core").Page} Page */
/** @typedef {import("../../e2e/call-party").CallParty} CallParty */

const MESSAGES = 200;
/** Until the last of them is drawn and kept. */
const ARRIVED = 12_000;
const ROUNDS = 3;
const CALLS = 10;

/** @type {import("../bench.mjs").Row[]} */
export const rows = [
  {
    name: "200 messages coming in, during a small video call / without",
    limit: 1.5,
    measure: () =>
      withCallers(["Ada", "Ben", "Cleo"], async (party, ada, ...others) => {
        const quiet = await arrivalWork(party, ada);
        await callAll(ada, others);
        await ada.getByRole("button", { name: "Minimise the call" }).click();
        return (await arrivalWork(party, ada)) / quiet;
      }),
  },
  {
    name: "memory of the page after ten calls / after the first",
    limit: 1.15,
    measure: () =>
      withCallers(["Ada", "Ben"], async (_, ada, ben) => {
        /** @param {number} count */
        const memoryAfter = async (count) => {
          for (let call = 0; call < count; call++) {
            await callAll(ada, [ben]);
            await hangUp(ada, ben);
          }
          return pageMemory(ada);
        };
        const first = await memoryAfter(1);
        return (await memoryAfter(CALLS - 1)) / first;
      }),
  },
  {
    name: "from answering a call to the first sound / plain connections",
    limit: 2,
    measure: () =>
      withCallers(["Ada", "Ben"], async (party, ada, ben) => {
        /** @type {number[]} */
        const answered = [];
        /** @type {number[]} */
        const plain = [];
        await loadLibrary(ben);
        for (let round = 0; round <= ROUNDS; round++) {
          plain.push(await connectPlainly(ben, await party.ring()));
          await ada.getByRole("button", { name: "Start a voice call" }).click();
          const answer = ben.getByRole("button", { name: "Answer" });
          await answer.waitFor();
          answered.push(await untilHeard(ben, () => answer.click()));
          await hangUp(ada, ben);
        }
        return median(answered.slice(1)) / median(plain.slice(1));
      }),
  },
];

/**
 * Everybody has the app open at the conversation that all are in.
 *
 * @template T
 * @param {readonly string[]} names
 * @param {(party: CallParty, ...pages: [Page, Page, ...Page[]]) => Promise<T>} look
 * @returns {Promise<T>}
 */
async function withCallers(names, look) {
  const { CallParty } = await importBuilt("e2e/call-party.ts");
  const data = temporaryFolder();
  /** @type {CallParty} */
  const party = await CallParty.start(data);

  /**
   * @param {Page[]} pages
   * @returns {Promise<T>}
   */
  const open = async (...pages) => {
    const name = names[pages.length];
    if (name) {
      return withProfile(startApp(party.origin), async (_, profile) => {
        const page = await pageOf(profile);
        await party.enter(page, name);
        return open(...pages, page);
      });
    }
    await party.gather();
    for (const page of pages) {
      await page.locator(".conversation-row", { hasText: "Party" }).click();
      await page.locator(".message-row").last().waitFor();
    }
    const [one, other, ...more] = /** @type {[Page, Page, ...Page[]]} */ (pages);
    return look(party, one, other, ...more);
  };
  try {
    return await open();
  } finally {
    await party.stop();
    await removeFolder(data);
  }
}

/**
 * With devices of its own making, which it may use.
 *
 * @param {string} origin
 * @returns {import("../measuring.mjs").Start}
 */
function startApp(origin) {
  return (profile) => {
    const answers = { microphone: true, camera: true, speakers: true };
    writeFileSync(join(profile, "device-permissions.json"), JSON.stringify(answers));
    const flags = ["--inspect", "--use-fake-device-for-media-stream"];
    return spawn(process.execPath, [join(DIST, "chromium/main.js"), ...flags], {
      stdio: ["ignore", "ignore", "inherit"],
      env: {
        ...process.env,
        NODE_EXTRA_CA_CERTS: "",
        DBUS_SESSION_BUS_ADDRESS: "",
        XDG_RUNTIME_DIR: "",
        VANTRO_TEST_USER_DATA: profile,
        VANTRO_TEST_API_ORIGIN: origin,
      },
    });
  };
}

/** @param {string} profile */
async function pageOf(profile) {
  await paintOf(profile);
  const pages = (await connectTo(profile)).contexts().flatMap((context) => context.pages());
  const page = pages.find((candidate) => candidate.url().startsWith("https://"));
  if (!page) throw new Error("The app has no window");
  return page;
}

/**
 * Rings the others with video, who answer.
 *
 * @param {Page} page
 * @param {readonly Page[]} others
 */
async function callAll(page, others) {
  await page.getByRole("button", { name: "Start a video call" }).click();
  for (const other of others) await other.getByRole("button", { name: "Answer with video" }).click();
  // Every picture has been proven to be encrypted.
  await page.locator(".call-tile video").nth(others.length).waitFor();
}

/** @param {Page[]} pages */
async function hangUp(...pages) {
  for (const page of pages) await page.getByRole("button", { name: "Hang up" }).click();
  for (const page of pages)
    await page.getByRole("button", { name: "Start a video call", disabled: false }).waitFor();
}

/**
 * The one that calls use, which the app's page keeps to itself.
 *
 * @param {Page} page
 */
async function loadLibrary(page) {
  const file = createRequire(import.meta.url).resolve("livekit-client");
  const session = await page.context().newCDPSession(page);
  await session.send("Runtime.evaluate", { expression: readFileSync(file, "utf8") });
}

/**
 * How long two connections of one page take until one hears the other, in milliseconds.
 *
 * @param {Page} page
 * @param {Awaited<ReturnType<CallParty["ring"]>>} passes
 */
async function connectPlainly(page, passes) {
  const rooms = await page.evaluateHandle(() => {
    const { Room } = window.LivekitClient;
    return { speaking: new Room(), listening: new Room() };
  });
  const time = await untilHeard(page, () =>
    rooms.evaluate(async ({ speaking, listening }, [speaker, listener]) => {
      listening.on("trackSubscribed", (track) => document.body.append(track.attach()));
      await Promise.all([
        speaking.connect(speaker.url, speaker.token),
        listening.connect(listener.url, listener.token),
      ]);
      await speaking.localParticipant.setMicrophoneEnabled(true);
    }, passes),
  );
  await rooms.evaluate(async ({ speaking, listening }) => {
    await Promise.all([speaking.disconnect(), listening.disconnect()]);
    for (const element of document.querySelectorAll("body > audio")) element.remove();
  });
  return time;
}

/**
 * How long it takes from a step until the page plays somebody's voice, in milliseconds. The pretended microphones beep.
 *
 * @param {Page} page
 * @param {() => Promise<unknown>} step
 */
async function untilHeard(page, step) {
  const heard = page.evaluate(async () => {
    const audio = new AudioContext();
    const analyser = new AnalyserNode(audio);
    const samples = new Float32Array(analyser.fftSize);
    const known = new Set();
    while (!samples.some((sample) => sample > 0.01)) {
      for (const element of document.querySelectorAll("audio")) {
        if (known.has(element) || element.paused || !(element.srcObject instanceof MediaStream)) continue;
        known.add(element);
        new MediaStreamAudioSourceNode(audio, { mediaStream: element.srcObject }).connect(analyser);
      }
      await new Promise((resolve) => window.setTimeout(resolve, 10));
      analyser.getFloatTimeDomainData(samples);
    }
    const now = Date.now();
    await audio.close();
    return now;
  });
  const began = Date.now();
  await step();
  return (await heard) - began;
}

/**
 * The main thread's, for many messages in the open conversation.
 *
 * @param {CallParty} party
 * @param {Page} page
 */
async function arrivalWork(party, page) {
  const busyTime = await busyTimeOf(page);
  /** @type {number[]} */
  const times = [];
  for (let round = 0; round <= ROUNDS; round++) {
    const before = await busyTime();
    await Promise.all([party.write(MESSAGES), setTimeout(ARRIVED)]);
    times.push((await busyTime()) - before);
  }
  return median(times.slice(1));
}
