// @ts-check
/** Builds the page of a long conversation and opens it in the machine's Chromium. */

import { execFileSync } from "node:child_process";
import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { chromium } from "playwright-core";
import { build } from "vite";

/**
 * Taken from this module's own place, so the build doesn't depend on the directory it is started
 * from.
 */
const ENTRY = fileURLToPath(new URL("./timeline-page.tsx", import.meta.url));
const DOCUMENT = `<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="/page.css">
  <body><script type="module" src="/page.js"></script>`;

/** @returns {Promise<import("./open-timeline.mjs").TimelineBrowser>} */
export async function openTimelineBrowser() {
  // `which` ends with an error when there is no Chromium, and `execFileSync` then throws before
  // anything is built. The line break behind the path has to go.
  const executablePath = execFileSync("which", ["chromium"], { encoding: "utf8" }).trim();
  // Chromium refuses to start as root with its sandbox on. Where `getuid` doesn't exist, as on
  // Windows, no argument is added.
  const args = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
  const [files, browser] = await Promise.all([buildPage(), chromium.launch({ executablePath, args })]);
  return { open: (query) => openPage(browser, files, query), close: () => browser.close() };
}

/** The answers for the page's addresses. */
async function buildPage() {
  // Nothing is written to disk. Assets are inlined and the code isn't split, so one script and one
  // style sheet are all that has to be served.
  const result = await build({
    configFile: false,
    publicDir: false,
    logLevel: "error",
    plugins: [react()],
    build: {
      write: false,
      target: "chrome140",
      assetsInlineLimit: Number.POSITIVE_INFINITY,
      rolldownOptions: { input: ENTRY, output: { codeSplitting: false } },
    },
  });
  const { output } = /** @type {import("vite").Rolldown.RolldownOutput} */ (result);
  const style = output.find(({ fileName }) => fileName.endsWith(".css"));
  /** @type {Record<string, { contentType: string; body: string }>} */
  const files = {
    "/": { contentType: "text/html", body: DOCUMENT },
    "/page.js": { contentType: "text/javascript", body: output[0].code },
    "/page.css": { contentType: "text/css", body: style?.type === "asset" ? String(style.source) : "" },
  };
  return files;
}

/**
 * @param {import("playwright-core").Browser} browser
 * @param {Awaited<ReturnType<typeof buildPage>>} files
 * @param {string} query
 */
async function openPage(browser, files, query) {
  // A context of its own gives each page separate storage, so the messages that one page stores
  // don't turn up in another.
  const context = await browser.newContext({ viewport: { width: 1000, height: 800 } });
  const page = await context.newPage();
  page.on("pageerror", (error) => console.error(error));
  // No server is needed: requests to this host are answered from memory. Only the path is looked
  // up, so "/?n=5000" gets the document of "/", and an unknown path gets a 404.
  await page.route("https://page.test/**", (route) =>
    route.fulfill(files[new URL(route.request().url()).pathname] ?? { status: 404 }),
  );
  await page.goto(`https://page.test/?${query}`);
  // The caller gets the page only when the last message row is visible.
  await page.locator(".message-row").last().waitFor();
  return page;
}
