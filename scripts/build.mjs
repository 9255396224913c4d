// @ts-check
/**
 * Builds everything that runs into `dist`, skipping what has not changed since the last build:
 * the page, the host for each runtime with its bridge script, the loopback service, the pictures and the
 * packaged configuration.
 */
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join, relative } from "node:path";
import { gzipSync } from "node:zlib";
import react from "@vitejs/plugin-react";
import { build as viteBuild } from "vite";
import { exportArtwork } from "./artwork.mjs";
import { isMain, ROOT } from "./setup.mjs";

const DIST = join(ROOT, "dist");
const STAMPS = join(DIST, ".stamps.json");
/** What the first screen may load, in compressed bytes of script. */
const FIRST_SCREEN_LIMIT = 180 * 1000;

const HOST_SOURCES = ["desktop/main", "desktop/preload", "desktop/shared"];

/** @type {Record<string, { inputs: string[]; run: () => Promise<unknown> }>} */
const TARGETS = {
  page: { inputs: ["src", "public", "desktop/shared"], run: buildPage },
  chromium: { inputs: [...HOST_SOURCES, "desktop/chromium"], run: () => buildHost("chromium") },
  electron: { inputs: HOST_SOURCES, run: () => buildHost("electron") },
  service: {
    inputs: ["service", "src/crypto", "desktop/shared"],
    run: () => buildForNode({ main: "service/main.ts" }, "service"),
  },
};

export async function build() {
  mkdirSync(DIST, { recursive: true });
  const stamps = readStamps();
  const changed = Object.entries(TARGETS).filter(([name, target]) => stamps[name] !== stampOf(target.inputs));
  const started = Date.now();
  await Promise.all(
    changed.map(async ([name, target]) => {
      const stamp = stampOf(target.inputs);
      await target.run();
      stamps[name] = stamp;
    }),
  );
  writeFileSync(STAMPS, JSON.stringify(stamps));
  writeConfiguration();
  if (changed.length > 0) {
    console.log(
      `Built ${changed.map(([name]) => name).join(", ")} in ${((Date.now() - started) / 1000).toFixed(1)} s`,
    );
  }
}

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
      rolldownOptions: { input: join(ROOT, "src/pages/_document.html") },
    },
    worker: { format: "es" },
  });
  checkFirstScreen(outDir);
  await exportArtwork(outDir, join(ROOT, "desktop/resources"));
  writeFileSync(join(outDir, "asset-manifest.json"), JSON.stringify(filesBelow(outDir)));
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
    // Bundled, only what is used of it is loaded at the start.
    ssr: { external: ["electron"], noExternal: ["valibot"] },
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

function writeConfiguration() {
  const { version } = JSON.parse(readFileSync(join(ROOT, "package.json"), "utf8"));
  const deployment = JSON.parse(readFileSync(join(ROOT, "desktop/shared/deployment.json"), "utf8"));
  const commit = currentCommit();
  const path = join(DIST, "build-info.json");
  const known = existsSync(path) ? JSON.parse(readFileSync(path, "utf8")) : {};
  if (known.version !== version || known.commit !== commit) {
    const timestamp = new Date().toISOString();
    const info = {
      version,
      commit,
      timestamp,
      channel: "stable",
      distribution: "development",
      updateLab: false,
    };
    writeFileSync(path, JSON.stringify(info, null, 2));
  }
  const network = { origin: deployment.origin, ...deployment.network };
  writeFileSync(join(DIST, "runtime-config.json"), JSON.stringify(network, null, 2));
}

function currentCommit() {
  try {
    return execFileSync("git", ["rev-parse", "HEAD"], { cwd: ROOT, encoding: "utf8", stdio: "pipe" }).trim();
  } catch {
    return "0".repeat(40); // built from an archive without its history
  }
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

/** @returns {Record<string, string>} */
function readStamps() {
  return existsSync(STAMPS) ? JSON.parse(readFileSync(STAMPS, "utf8")) : {};
}

/** @param {string[]} inputs */
function stampOf(inputs) {
  const hash = createHash("sha256");
  for (const input of [...inputs, "scripts", "package-lock.json"]) {
    const path = join(ROOT, input);
    if (!existsSync(path)) continue;
    const files = statSync(path).isDirectory() ? filesBelow(path).map((file) => join(path, file)) : [path];
    for (const file of files) {
      const { size, mtimeMs } = statSync(file);
      hash.update(`${relative(ROOT, file)} ${size} ${mtimeMs}\n`);
    }
  }
  return hash.digest("hex");
}

/** @param {string} folder */
function filesBelow(folder) {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll("\\", "/"))
    .sort();
}

if (isMain(import.meta.url)) await build();
