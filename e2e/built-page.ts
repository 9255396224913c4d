/** Pages of the tests' own, built as the app's are and answered without a network. */
import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import type { Page } from "playwright-core";
import { build, type Plugin, type Rolldown } from "vite";

interface PageFile {
  contentType: string;
  body: string;
}

/** Gives the file at a path, and the document at every other. */
export type BuiltPage = (path: string) => PageFile;

/** The source's path begins in `src`. */
export async function buildPage(source: string, ...plugins: Plugin[]): Promise<BuiltPage> {
  const input = fileURLToPath(new URL(`../src/${source}`, import.meta.url));
  const result = await build({
    configFile: false,
    publicDir: false,
    logLevel: "warn",
    plugins: [react(), ...plugins],
    worker: { format: "es", plugins: () => plugins },
    build: { write: false, target: "chrome140", rolldownOptions: { input } },
  });
  const { output } = result as Rolldown.RolldownOutput;
  const files = new Map(output.map((file) => [`/${file.fileName}`, describeFile(file)]));
  const styles = [...files.keys()].filter((path) => path.endsWith(".css"));
  const body = `<!doctype html><html data-motion="on" data-theme="light">
    ${styles.map((path) => `<link rel="stylesheet" href="${path}">`).join("")}
    <body><script type="module" src="/${output[0].fileName}"></script>`;
  return (path) => files.get(path) ?? { contentType: "text/html", body };
}

function describeFile(file: Rolldown.OutputChunk | Rolldown.OutputAsset): PageFile {
  const contentType = file.fileName.endsWith(".css") ? "text/css" : "text/javascript";
  return { contentType, body: file.type === "chunk" ? file.code : String(file.source) };
}

/** At an address of its own, where nothing else answers. */
export async function openBuilt(page: Page, built: BuiltPage, path = "/home"): Promise<void> {
  page.on("pageerror", (error) => console.error(error));
  await page.route("https://page.test/**", (route) =>
    route.fulfill(built(new URL(route.request().url()).pathname)),
  );
  await page.goto(`https://page.test${path}`);
}
