/** What the app leaves behind while it is used: on the disk, in the memory, and at a proxy of the desktop. */
import { once } from "node:events";
import { mkdir, writeFile } from "node:fs/promises";
import { type AddressInfo, createServer } from "node:net";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { filesWith } from "../service/testing/files-with";
import { serviceForFile } from "../service/testing/running";
import { press, signUp } from "./sign-up";
import { appForFile } from "./start-app";

/** After this time Chromium has written down what it was going to. */
const LONGEST_DELAY = 5000;

/** What the desktop's proxy was asked for. It refuses everything. */
const asked: string[] = [];
const proxy = createServer((socket) => {
  socket.on("error", () => {});
  socket.once("data", (request) => {
    asked.push(String(request).split("\r\n", 1).join());
    socket.end("HTTP/1.1 502 Bad Gateway\r\ncontent-length: 0\r\n\r\n");
  });
});

/** Makes the profile the home of somebody whose desktop sends everything to the proxy. */
async function moveIn(profile: string): Promise<void> {
  proxy.listen(0, "127.0.0.1");
  await once(proxy, "listening");
  const address = `http://127.0.0.1 ${(proxy.address() as AddressInfo).port}`;
  const settings = ["[Proxy Settings]", "ProxyType=1", `httpProxy=${address}`, `httpsProxy=${address}`, ""];
  // KDE keeps them in a file, where every program can read them.
  await mkdir(join(profile, ".config"));
  await writeFile(join(profile, ".config/kioslaverc"), settings.join("\n"));
  const home = { HOME: profile, XDG_CONFIG_HOME: undefined };
  const desktop = { XDG_CURRENT_DESKTOP: "KDE", KDE_SESSION_VERSION: "5" };
  for (const [name, value] of Object.entries({ ...home, ...desktop })) vi.stubEnv(name, value);
}

afterAll(() => {
  vi.unstubAllEnvs();
  proxy.close();
});
const service = await serviceForFile();
const { page, profile } = await appForFile({ service, prepare: moveIn });
await signUp(page, service, "Ada");
await page.getByRole("button", { name: "Create a community" }).first().click();
await page.getByLabel("Name", { exact: true }).fill("Windowsill Club");
await press(page, "Create community");

/** As the shortcuts do, without taking the focus out of the text field. */
const open = async (channel: string) => {
  await page.getByRole("link", { name: `Channel ${channel}` }).dispatchEvent("click");
  const composer = page.getByPlaceholder(`Message #${channel}`);
  await composer.focus();
  return composer;
};

test("what is typed is nowhere on the disk", async () => {
  const composer = await open("general");
  await composer.fill("Good morning");
  await page.keyboard.press("Enter");
  await page.getByText("Good morning").first().click({ button: "right" });
  await page.getByRole("menuitem", { name: "Edit" }).click();
  await page.getByRole("textbox", { name: "Edit message" }).fill("quokkas are");
  await composer.fill("small wallabies");
  await page.waitForTimeout(LONGEST_DELAY);
  expect(await filesWith(profile, ["quokkas are", "small wallabies"])).toEqual([]);
});

test("a conversation that was left is let go of", async () => {
  const left = await page.evaluateHandle((): WeakRef<Element>[] => []);
  for (const channel of ["general", "introductions", "general", "introductions"]) {
    await open(channel);
    await page.locator(".message-list-log").waitFor();
    await left.evaluate((screens) => {
      const log = document.querySelector(".message-list-log");
      if (log) screens.push(new WeakRef(log));
    });
  }
  await open("general");
  const browser = await page.context().newCDPSession(page);
  await expect
    .poll(async () => {
      await browser.send("HeapProfiler.collectGarbage");
      return left.evaluate((screens) => screens.map((screen) => screen.deref()?.ariaLabel));
    })
    .toEqual([undefined, undefined, undefined, undefined]);
});

test("the desktop's proxy was asked for nothing", () => {
  expect(asked).toEqual([]);
});
