/** What people type stays off the disk, and the browser inside the app reaches nobody on its own account. */
import { once } from "node:events";
import { readdir, readFile } from "node:fs/promises";
import { type AddressInfo, createServer } from "node:net";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { temporaryFolder } from "../desktop/testing/files";
import { startTestService } from "../service/testing/running";
import { press, signUp } from "./sign-up";
import { startApp } from "./start-app";

/** After this time Chromium has written down what it was going to. */
const LONGEST_DELAY = 5000;

/** The desktop's settings send everything to a proxy that refuses it. The list fills with what it was asked for. */
async function proxyOnDesktop(): Promise<string[]> {
  const asked: string[] = [];
  const proxy = createServer((socket) => {
    socket.on("error", () => {});
    socket.once("data", (request) => {
      asked.push(String(request).split("\r\n", 1).join());
      socket.end("HTTP/1.1 502 Bad Gateway\r\ncontent-length: 0\r\n\r\n");
    });
  });
  proxy.listen(0, "127.0.0.1");
  await once(proxy, "listening");
  onTestFinished(() => void proxy.close());
  const address = `http://127.0.0.1 ${(proxy.address() as AddressInfo).port}`;
  const settings = ["[Proxy Settings]", "ProxyType=1", `httpProxy=${address}`, `httpsProxy=${address}`, ""];
  // KDE keeps them in a file, where every program can read them.
  vi.stubEnv("HOME", temporaryFolder({ ".config/kioslaverc": settings.join("\n") }));
  vi.stubEnv("XDG_CONFIG_HOME", undefined);
  vi.stubEnv("XDG_CURRENT_DESKTOP", "KDE");
  vi.stubEnv("KDE_SESSION_VERSION", "5");
  onTestFinished(() => void vi.unstubAllEnvs());
  return asked;
}

/** The files that hold one of the words, in either of the ways in which a browser writes text. */
async function filesWith(folder: string, words: readonly string[]): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const found = entries
    .filter((entry) => entry.isFile())
    .map(async ({ parentPath, name }) => {
      const content = await readFile(join(parentPath, name));
      return words
        .filter((word) => content.includes(word) || content.includes(Buffer.from(word, "utf16le")))
        .map((word) => `${word} in ${name}`);
    });
  return (await Promise.all(found)).flat();
}

test("behind the desktop's proxy the app opens, asks it for nothing, and keeps no typed word on the disk", async () => {
  const asked = await proxyOnDesktop();
  const service = await startTestService();
  const app = await startApp({ service });
  onTestFinished(async () => {
    await app.stop();
    await service.end();
  });
  const { page } = app;
  await signUp(page, service, "Ada", "ada@example.test");
  await page.getByRole("button", { name: "Create a community" }).first().click();
  await page.getByLabel("Name", { exact: true }).fill("Windowsill Club");
  await press(page, "Create community");
  await page.getByRole("link", { name: "Channel general" }).click();

  const composer = page.getByPlaceholder("Message #general");
  await composer.fill("Good morning");
  await page.keyboard.press("Enter");
  await page.getByText("Good morning").first().click({ button: "right" });
  await page.getByRole("menuitem", { name: "Edit" }).click();
  await page.getByRole("textbox", { name: "Edit message" }).fill("quokkas are");
  await composer.fill("small wallabies");
  await page.waitForTimeout(LONGEST_DELAY);
  expect(await filesWith(app.profile, ["quokkas are", "small wallabies"])).toEqual([]);
  expect(asked).toEqual([]);
});
