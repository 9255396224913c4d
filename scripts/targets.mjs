// @ts-check
/** How each part of `dist` is built. Whoever loads this loads the bundler. */
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import react from "@vitejs/plugin-react";
import { normalizePath, build as viteBuild } from "vite";
import { exportArtwork } from "./artwork.mjs";
import { emojiData } from "./emoji-data.mjs";
import { DIST, ROOT } from "./setup.mjs";
import { filesBelow } from "./stamps.mjs";

/** What the first screen may load, in compressed bytes of script. */
const FIRST_SCREEN_LIMIT = 180 * 1000;

const DOCUMENT = moduleId("src/pages/_document.html");

/**
 * What is always loaded together comes in one file: to fetch a hundred small ones takes longer than all that they hold.
 * Each step of the start builds on those before it.
 */
const STEPS = {
  page: ["src/pages/mount.tsx"],
  start: ["src/application/start/app-root.tsx"],
  account: [
    "src/application/start/open-account.tsx",
    "src/conversation/conversation-screen.tsx",
    "src/conversation/panels/side-panel.tsx",
  ],
};

/** @type {Record<"page" | "chromium" | "electron" | "service", () => Promise<unknown>>} */
export const BUILDERS = {
  page: buildPage,
  chromium: () => buildHost("chromium"),
  electron: () => {
    // A package takes the whole folder, and would take along what earlier builds left there.
    rmSync(join(DIST, "electron"), { recursive: true, force: true });
    return buildHost("electron");
  },
  service: () => buildForNode({ main: "service/main.ts" }, "service"),
};

async function buildPage() {
  const outDir = join(DIST, "renderer");
  await viteBuild({
    configFile: false,
    root: join(ROOT, "src/pages"),
    publicDir: join(ROOT, "public"),
    logLevel: "warn",
    plugins: [react(), pageDocument()],
    build: {
      outDir,
      emptyOutDir: true,
      target: "chrome140",
      // Every chunk is a file of the package on this disk, and the page's policy allows no inline script.
      modulePreload: { polyfill: false },
      manifest: true,
      assetsInlineLimit: 0,
      chunkSizeWarningLimit: 1000,
      rolldownOptions: {
        input: DOCUMENT,
        output: {
          codeSplitting: {
            includeDependenciesRecursively: false,
            groups: [{ debugName: "steps of the start", name: stepFinder() }],
          },
        },
      },
    },
    worker: { format: "es" },
  });
  checkFirstScreen(outDir);
  await exportArtwork(outDir, join(ROOT, "desktop/resources"));
  writeFileSync(join(outDir, "emoji.json"), emojiData());
  writeFileSync(join(outDir, "asset-manifest.json"), JSON.stringify(filesBelow(outDir)));
}

/**
 * What the bundler calls a file, also on Windows.
 *
 * @param {string} path
 */
function moduleId(path) {
  return normalizePath(join(ROOT, path));
}

/** @returns {import("vite").Rolldown.CodeSplittingNameFunction} */
function stepFinder() {
  /** @type {Map<string, string | null>} */
  const steps = new Map();
  return (id, context) => {
    /** @type {(module: string, step: string | null) => void} */
    const collect = (module, step) => {
      if (steps.has(module)) return;
      steps.set(module, step);
      for (const imported of context.getModuleInfo(module)?.importedIds ?? []) collect(imported, step);
    };
    if (steps.size === 0) {
      // What the first paint needs stays as small as it is.
      collect(DOCUMENT, null);
      for (const [step, modules] of Object.entries(STEPS)) {
        for (const module of modules) collect(moduleId(module), step);
      }
    }
    return steps.get(id) ?? null;
  };
}

/** The document is served as `index.html`, whatever its source is called. */
function pageDocument() {
  return /** @type {import("vite").Plugin} */ ({
    name: "page-document",
    enforce: "post",
    generateBundle(_options, bundle) {
      const document = bundle["_document.html"];
      if (document) document.fileName = "index.html";
    },
  });
}

/** @param {"chromium" | "electron"} runtime */
async function buildHost(runtime) {
  const replaced = runtime === "chromium";
  await Promise.all([
    buildForNode({ main: "desktop/main/main.ts" }, runtime, {
      alias: replaced ? { electron: join(ROOT, "desktop/chromium/electron.ts") } : {},
    }),
    viteBuild({
      configFile: false,
      root: ROOT,
      publicDir: false,
      logLevel: "warn",
      resolve: { alias: replaced ? { electron: join(ROOT, "desktop/chromium/preload.ts") } : {} },
      build: {
        outDir: join(DIST, runtime),
        emptyOutDir: false,
        minify: false,
        lib: {
          entry: join(ROOT, "desktop/preload/index.ts"),
          formats: [replaced ? "iife" : "cjs"],
          name: "bridge",
          fileName: () => "preload.cjs",
        },
        rolldownOptions: { external: replaced ? [] : ["electron"] },
      },
    }),
  ]);
}

/**
 * @param {Record<string, string>} entries
 * @param {string} folder
 * @param {import("vite").ResolveOptions & { alias?: Record<string, string> }} [resolve]
 */
function buildForNode(entries, folder, resolve = {}) {
  return viteBuild({
    configFile: false,
    root: ROOT,
    publicDir: false,
    logLevel: "warn",
    resolve,
    // Bundled, only what is used of a package takes time and memory. The others bring programs of their own.
    ssr: { external: ["electron", "libsql"], noExternal: true },
    build: {
      ssr: true,
      outDir: join(DIST, folder),
      emptyOutDir: false,
      target: "node20",
      minify: false,
      sourcemap: true,
      rolldownOptions: {
        input: Object.fromEntries(Object.entries(entries).map(([name, path]) => [name, join(ROOT, path)])),
        output: { entryFileNames: "[name].js" },
      },
    },
  });
}

/**
 * The signed-out screens come in a few steps, so that something shows early; together they must stay small.
 * @param {string} outDir
 */
function checkFirstScreen(outDir) {
  const folder = join(outDir, ".vite");
  /** @type {import("vite").Manifest} */
  const manifest = JSON.parse(readFileSync(join(folder, "manifest.json"), "utf8"));
  rmSync(folder, { recursive: true });
  /** @type {Set<string>} */
  const files = new Set();
  /** @param {string} name */
  const collect = (name) => {
    const chunk = manifest[name];
    if (!chunk) throw new Error(`The page was built without ${name}`);
    if (files.has(chunk.file)) return;
    files.add(chunk.file);
    chunk.imports?.forEach(collect);
  };
  ["_document.html", "mount.tsx", "../application/start/app-root.tsx"].forEach(collect);
  const size = [...files].reduce((sum, file) => sum + gzipSync(readFileSync(join(outDir, file))).length, 0);
  const line = `First screen: ${(size / 1000).toFixed(0)} kB of compressed script (at most ${FIRST_SCREEN_LIMIT / 1000})`;
  if (size > FIRST_SCREEN_LIMIT) throw new Error(line);
  console.log(line);
}
