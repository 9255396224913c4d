/** The runtime from end to end: a host's calls on one side, a real page in a real window on the other. */
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { build } from "vite";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { ORIGIN } from "../../contract/deployment";
import { PUSHES, REQUESTS } from "../shared/channels";
import { closeBrowser, startBrowser } from "./browser";
import { BrowserWindow } from "./browser-window";
import { ipcMain } from "./ipc";
import { startOriginServer } from "./origin-server";

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

const folder = mkdtempSync(join(tmpdir(), "vantro-runtime-"));
/**
 * The paths that reached the foreign server. The navigation test compares the whole list, so a
 * request to this server from an earlier test would make it fail.
 */
const foreignRequests: string[] = [];
const foreign = createServer((request, response) => {
  foreignRequests.push(request.url ?? "");
  response.end("Foreign");
});

/**
 * One window serves the tests in turn, and they build on each other: the navigation test expects
 * the `/home` that the bridge test pushed, and the test about closing destroys the window.
 */
let window: BrowserWindow;

beforeAll(async () => {
  foreign.listen(0, "127.0.0.1");
  // The bridge has to be built before the window is created, because the window gets the path of
  // the finished script as its preload.
  await Promise.all([once(foreign, "listening"), buildBridge()]);
  const flags = await startOriginServer(ORIGIN, answer);
  await startBrowser({ profile: join(folder, "profile"), flags, onStray: () => {}, onLoss: () => {} });
  window = new BrowserWindow({ webPreferences: { preload: join(folder, "bridge.js") } });
  await window.loadURL(ORIGIN);
});
afterAll(async () => {
  // The browser goes first, since its profile lies in the folder that is removed last.
  await closeBrowser();
  foreign.close();
  rmSync(folder, { recursive: true, force: true });
});

/** Puts the real bridge script, as the app has it, into the folder. */
function buildBridge() {
  // The alias turns the bridge's import of `electron` into this runtime's `preload.ts`. The folder
  // isn't emptied, because it is shared with the profiles and the built host.
  return build({
    configFile: false,
    logLevel: "error",
    publicDir: false,
    resolve: { alias: { electron: here("preload.ts") } },
    build: {
      outDir: folder,
      emptyOutDir: false,
      lib: {
        entry: here("../preload/index.ts"),
        formats: ["iife"],
        name: "bridge",
        fileName: () => "bridge.js",
      },
    },
  });
}

/** Puts a host with the given source into the folder. */
async function buildHost(source: string): Promise<void> {
  // The source must be on disk before the build reads it. Its `electron` becomes this runtime, and
  // `ssr` makes a bundle for Node, which the tests start as a process of its own.
  writeFileSync(join(folder, "source.js"), source);
  await build({
    configFile: false,
    logLevel: "error",
    publicDir: false,
    resolve: { alias: { electron: here("electron.ts") } },
    build: {
      ssr: join(folder, "source.js"),
      outDir: folder,
      emptyOutDir: false,
      rolldownOptions: { output: { entryFileNames: "host.mjs" } },
    },
  });
}

interface Streams {
  request: ReadableStream<Uint8Array>;
  response: ReadableStreamDefaultController<string>;
}
/**
 * The executor below runs at once and puts the real `resolve` here, so a handler can settle
 * `streams` from outside. A promise settles once: a second upload to `/count` would not reach the
 * test.
 */
let streamsArrived: (streams: Streams) => void = () => {};
const streams = new Promise<Streams>((resolve) => {
  streamsArrived = resolve;
});

function streamAnswer({ body }: Request): ReadableStream<string> {
  return new ReadableStream({
    start(response) {
      if (body) streamsArrived({ request: body, response });
    },
  });
}

async function answer(request: Request): Promise<Response> {
  const { pathname } = new URL(request.url);
  // The test enqueues strings, but a response body has to consist of bytes, so they are encoded on
  // the way out.
  if (pathname === "/count") return new Response(streamAnswer(request).pipeThrough(new TextEncoderStream()));
  if (pathname === "/full") return new Response("No more room", { status: 413 });
  if (pathname === "/away") return Response.redirect(foreignUrl("redirect"));
  // The names are read before `seen` itself is assigned and before the tests add globals such as
  // `heard`, so the list holds what a page's first script finds.
  const page = "<!doctype html><title>Page</title><script>seen = Object.getOwnPropertyNames(window)</script>";
  return new Response(page, { headers: { "content-type": "text/html" } });
}

function foreignUrl(name: string): string {
  return `http://127.0.0.1:${(foreign.address() as AddressInfo).port}/${name}`;
}

/** The value of an expression among the page's own scripts. */
function inPage<Value>(expression: string): Promise<Value> {
  const { page } = window.webContents;
  if (!page) throw new Error("The window has no page");
  // `userGesture` makes the expression count as an act of the user. Chromium may otherwise block a
  // pop-up, and it ignores a page's wish to stay when nobody has touched the page.
  return page.evaluate(expression, { userGesture: true }) as Promise<Value>;
}

test("bodies stream both ways between a page and the handler of its origin", async () => {
  // `upload`, `answered` and `reader` are undeclared on purpose of later calls: they become
  // globals that the next expressions can reach, while `body` stays in its block. The fetch isn't
  // awaited, as its upload is still open.
  await inPage(`{
    const body = new ReadableStream({ start(control) { upload = control } }).pipeThrough(new TextEncoderStream());
    answered = fetch("/count", { method: "POST", body, duplex: "half" })
      .then((response) => reader = response.body.pipeThrough(new TextDecoderStream()).getReader());
    upload.enqueue("one");
  }`);
  const { request, response } = await streams;
  const sent = request.getReader();
  // Each piece arrives while the sender still has more to say.
  expect(String((await sent.read()).value)).toBe("111,110,101"); // "one"
  await inPage("upload.close()");
  expect((await sent.read()).done).toBe(true);
  response.enqueue("two");
  expect(await inPage("answered.then(() => reader.read()).then(({ value }) => value)")).toBe("two");
  response.close();
  expect(await inPage("reader.read().then(({ done }) => done)")).toBe(true);
});

test("a page hears of a refusal although its upload was not read", async () => {
  const refused =
    "fetch('/full', { method: 'POST', body: new Uint8Array(5e6) }).then(({ status }) => status)";
  expect(await inPage(refused)).toBe(413);
});

describe("the bridge", () => {
  test("carries requests with facts about their sender, answers and refusals", async () => {
    const senders: unknown[] = [];
    // `ipcMain` refuses a second handler for a channel, so no other test in this process can
    // handle `seal` as well.
    ipcMain.handle(REQUESTS.seal, ({ sender, senderFrame }, value) => {
      senders.push(sender, senderFrame === window.webContents.mainFrame, senderFrame?.url);
      if (value === "bad") throw new Error("Refused for a reason");
      return { sealed: value };
    });
    // The address changes without a load, so the sender's URL is right only if it follows changes
    // within the document.
    await inPage("history.pushState(null, '', '/home')");
    expect(await inPage("vantroDesktop.sealSession({ a: [1] })")).toEqual({ sealed: { a: [1] } });
    expect(senders).toEqual([window.webContents, true, `${ORIGIN}/home`]);
    // `answerRequest` puts "Error invoking remote method" and the channel in front of the reason,
    // yet the page's caller is to get the reason alone.
    expect(await inPage("vantroDesktop.sealSession('bad').catch((error) => error.message)")).toBe(
      "Refused for a reason",
    );
  });

  test("delivers the host's messages in order until the page stops listening", async () => {
    // The closing `0` makes a number the value of the expression instead of what the last
    // assignment yields.
    await inPage("heard = []; stop = vantroDesktop.onState((state) => heard.push(state)); 0");
    for (const number of [1, 2, 3]) window.webContents.send(PUSHES.stateChanged, { number });
    expect(await inPage("heard")).toEqual([{ number: 1 }, { number: 2 }, { number: 3 }]);
    await inPage("stop()");
    window.webContents.send(PUSHES.stateChanged, {});
    expect(await inPage("heard.length")).toBe(3);
  });

  test("is all that the page's scripts see of the host", async () => {
    // The window of an empty frame has the browser's own names. Whatever `seen` holds beyond them
    // was added to the page.
    const plain = new Set(
      await inPage<string[]>(`(() => {
      const frame = document.body.appendChild(document.createElement("iframe"));
      return Object.getOwnPropertyNames(frame.contentWindow);
    })()`),
    );
    const added = (await inPage<string[]>("seen")).filter((name) => !plain.has(name));
    expect(added).toEqual(["vantroDesktop"]);
    // Outside strict mode, writing to a frozen object fails silently, so both assignments pass
    // without an error and the last operand gives the result.
    expect(
      await inPage("vantroDesktop.state = 1, vantroDesktop.extra = 1, Object.isFrozen(vantroDesktop)"),
    ).toBe(true);
  });
});

test("what the host forbids is never even asked for: links, frames, redirects and pop-ups", async () => {
  const { webContents } = window;
  const wished: string[] = [];
  const forbid = (event: { url: string; preventDefault(): void }) => {
    // Addresses of the app's own origin pass. `/away` must be among them, or its redirect to the
    // foreign server would never come about.
    if (event.url.startsWith(ORIGIN)) return;
    wished.push(event.url);
    event.preventDefault();
  };
  webContents.on("will-frame-navigate", forbid);
  webContents.on("will-redirect", forbid);
  webContents.setWindowOpenHandler(({ url }) => {
    wished.push(url);
    return { action: "deny" };
  });
  // Each name is also the last part of the foreign address that its attempt leads to: "redirect"
  // asks for `/away`, whose answer points to `/redirect`, and that is the address the test waits
  // for.
  const attempts = [
    ["link", `location.href = "${foreignUrl("link")}"; 0`],
    ["frame", `document.body.appendChild(document.createElement("iframe")).src = "${foreignUrl("frame")}"`],
    ["redirect", `location.href = "/away"; 0`],
    ["popup", `window.open("${foreignUrl("popup")}")`],
    [
      "tab",
      `{ const link = document.createElement("a"); link.href = "${foreignUrl("tab")}"; link.target = "_blank";
      document.body.append(link); link.click() }`,
    ],
  ];
  for (const [name = "", attempt = ""] of attempts) {
    await inPage(attempt);
    await vi.waitFor(() => expect(wished).toContain(foreignUrl(name)));
  }
  // Addresses that no web server would answer have to be put to the host as well, before anything
  // else deals with them.
  for (const address of ["mailto:ada@example.org", "tel:112", "vantro://home", "about:blank"]) {
    await inPage(`location.href = "${address}"; 0`);
    await vi.waitFor(() => expect(wished).toContain(address));
  }
  expect(await inPage("location.href")).toBe(`${ORIGIN}/home`);
  expect(foreignRequests).toEqual([]);

  // The same frame loads when nobody objects.
  webContents.off("will-frame-navigate", forbid);
  await inPage(
    `document.body.appendChild(document.createElement("iframe")).src = "${foreignUrl("allowed")}"`,
  );
  // The comparison takes in the whole list, so it would also reveal a forbidden request that
  // arrived late.
  await vi.waitFor(() => expect(foreignRequests).toEqual(["/allowed"]));
});

test("keys that edit text or zoom work in a page, those of a browser don't", async () => {
  const keys =
    "Ctrl c,Ctrl Shift Z,Ctrl +,Ctrl Shift ArrowLeft,F11,Escape,a,Ctrl Shift I,Ctrl r,Alt ArrowLeft,F5,Shift Escape";
  // `dispatchEvent` returns false when a listener has prevented a cancelable event, so the filter
  // keeps the keys that were let through. "Ctrl Shift Z" becomes key "Z" with `ctrlKey` and
  // `shiftKey` set.
  const working = await inPage(`${JSON.stringify(keys.split(","))}.filter((keys) => {
    const init = { ctrlKey: /Ctrl/.test(keys), shiftKey: /Shift/.test(keys), altKey: /Alt/.test(keys), cancelable: true };
    return dispatchEvent(new KeyboardEvent("keydown", { ...init, key: keys.split(" ").at(-1) }));
  }).join()`);
  expect(working).toBe("Ctrl c,Ctrl Shift Z,Ctrl +,Ctrl Shift ArrowLeft,F11,Escape,a");
});

test("while boxes are open over a window it takes no input, and it comes back with the last one", async () => {
  const { page } = window.webContents;
  await inPage("presses = 0; addEventListener('mousedown', () => presses++, true); 0");
  const press = async () => {
    await inPage("0"); // the host's word is there
    const place = { x: 9, y: 9, button: "left", clickCount: 1 } as const;
    await page?.session.send("Input.dispatchMouseEvent", { ...place, type: "mousePressed" });
    await page?.session.send("Input.dispatchMouseEvent", { ...place, type: "mouseReleased" });
    return inPage("presses");
  };
  const boxes = ["one", "two"].map(() => new BrowserWindow({ parent: window as never, modal: true }));
  expect(await press()).toBe(0);
  boxes[0]?.destroy();
  // One box is still open here. A mere on/off switch, turned off by the first box to go, would let
  // this press through.
  expect(await press()).toBe(0);
  boxes[1]?.destroy();
  // Each try presses again, but blocked presses leave the count at 0. The first one that gets
  // through makes it 1, however many tries it took.
  await vi.waitFor(async () => expect(await press()).toBe(1));
});

test("a dead page is noticed and can be brought back", async () => {
  // The listener has to be there before the crash, or the event could pass unheard.
  const gone = once(window.webContents, "render-process-gone");
  // The page dies before it can answer the command, so a rejection is expected here.
  window.webContents.page?.session.send("Page.crash").catch(() => {});
  await gone;
  const back = once(window.webContents, "did-finish-load");
  window.webContents.reload();
  await back;
  expect(await inPage("typeof vantroDesktop")).toBe("object");
});

test("a window closes only when the host and its page agree", async () => {
  const refuse = vi.fn((event: { preventDefault(): void }) => event.preventDefault());
  window.on("close", refuse);
  // As the window's close button does.
  await window.webContents.page?.session.send("Page.close");
  await vi.waitFor(() => expect(refuse).toHaveBeenCalledOnce());
  // An answer from the page proves that it is still alive after the refusal.
  expect(await inPage("document.title")).toBe("Page");

  window.off("close", refuse);
  // Neither does it when its page asks to stay, unless the host overrules it.
  await inPage("addEventListener('beforeunload', (event) => event.preventDefault())");
  const stay = vi.fn();
  window.webContents.once("will-prevent-unload", stay);
  expect(await window.askToClose()).toBe(false);
  expect(stay).toHaveBeenCalledOnce();

  // What is prevented here is the page's objection, so the window closes after all.
  window.webContents.once("will-prevent-unload", (event) => event.preventDefault());
  const closed = once(window, "closed");
  await window.webContents.page?.session.send("Page.close");
  await closed;
  expect(window.isDestroyed()).toBe(true);
});

/**
 * Arguments 2 and 3 are the profile folder and the way to end. The host answers `https` requests
 * itself, and its "open" tells the test that the page has loaded.
 */
const HOST = `
  import { app, BrowserWindow, session } from "electron";
  app.setPath("userData", process.argv[2]);
  app.whenReady().then(async () => {
    session.fromPartition("persist:test").protocol.handle("https", () => new Response("A page"));
    const window = new BrowserWindow();
    await window.loadURL("${ORIGIN}");
    console.log("open");
    if (process.argv[3] === "quit") app.quit();
  });
`;

describe("no process of the app is left", () => {
  beforeAll(() => buildHost(HOST));

  test.each(["quit", "SIGTERM", "SIGKILL"])("after %s", async (end) => {
    // A folder for each way to end keeps the runs apart, and its path is what `processesOf` looks
    // for.
    const profile = join(folder, end);
    const host = spawn(process.execPath, [join(folder, "host.mjs"), profile, end], {
      stdio: ["ignore", "pipe", "inherit"],
    });
    // Listening starts before the first output is awaited, because with "quit" the host may exit
    // right after it.
    const ended = once(host, "exit");
    await once(host.stdout, "data");
    if (end !== "quit") host.kill(end as NodeJS.Signals);
    const [code] = await ended;
    // A process killed by a signal has no exit code, hence null. The 0 after SIGTERM shows that
    // the host caught the signal and ended in its own way.
    expect(code).toBe(end === "SIGKILL" ? null : 0);
    // Chromium's watchers notice by themselves that it is gone, and so does Chromium when the host was killed.
    await vi.waitFor(() => expect(processesOf(profile)).toEqual([]));
  });
});

function processesOf(profile: string): string[] {
  // `args` prints whole command lines, so a process counts when the profile's path is among its
  // arguments. The host itself would count too, but it has exited by then.
  const all = execFileSync("ps", ["-eo", "args"], { encoding: "utf8" });
  return all.split("\n").filter((line) => line.includes(profile));
}
