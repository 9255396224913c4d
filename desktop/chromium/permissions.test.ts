/*
 * Checks in a real browser that a page can use just what the host's handlers allow. Expressions
 * run in a page of the app, and their value or the name of their error is compared. The handlers
 * read the set `allowed` anew at each question, so changing it between two steps changes the
 * host's mind.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { ORIGIN } from "../../contract/deployment";
import { temporaryFolder } from "../testing/files";
import { closeBrowser, startBrowser } from "./browser";
import { BrowserWindow, preparations } from "./browser-window";
import { desktopCapturer, SHARE_FIRST_SCREEN } from "./desktop-capturer";
import { startOriginServer } from "./origin-server";
import { watchPermissions } from "./permissions";
import { prepareScreen } from "./screen";
import { appSession } from "./session";

const PAGE = "<!doctype html><title>Page</title><p>A page";

/** A page of the app in a real window. Answers run in it as its own scripts, after a click. */
async function openPage() {
  const originFlags = await startOriginServer(
    ORIGIN,
    async () => new Response(PAGE, { headers: { "content-type": "text/html" } }),
  );
  // The fake device lets `getUserMedia` succeed on a machine without microphone or camera.
  const flags = [...originFlags, SHARE_FIRST_SCREEN, "--use-fake-device-for-media-stream"];
  await startBrowser({ profile: temporaryFolder(), flags, onStray: () => {}, onLoss: () => {} });
  onTestFinished(closeBrowser);
  await prepareScreen();
  // Stands before the window is made, because permissions must be watched before the page's first
  // document.
  preparations.push((page, contents) => watchPermissions(page, contents, appSession.permissionHandlers));
  const window = new BrowserWindow();
  await window.loadURL(ORIGIN);
  const { page } = window.webContents;
  if (!page) throw new Error("The window has no page");
  // A string comes back as it is. Anything else, such as a media stream, becomes "yes", since only
  // JSON values can leave the page.
  const tell = (expression: string) =>
    page.evaluate<string>(
      `(${expression}).then((value) => typeof value === "string" ? value : "yes", (error) => error.name)`,
      { userGesture: true },
    );
  return tell;
}

test("a page gets what the host allows and nothing else, also in a new frame", async () => {
  // "media" isn't in here, so the check handler never grants the microphone; that takes the
  // request handler's answer.
  const allowed = new Set(["audio", "notifications"]);
  const asked: unknown[] = [];
  appSession.setPermissionCheckHandler((_page, permission) => allowed.has(permission));
  appSession.setPermissionRequestHandler((_page, permission, answer, details) => {
    const types = "mediaTypes" in details ? (details.mediaTypes ?? []) : [];
    asked.push([permission, ...types]);
    // One refused type refuses the whole wish: audio with video fails while only "audio" is
    // allowed.
    answer(types.every((type) => allowed.has(type)));
  });
  appSession.setDisplayMediaRequestHandler(async ({ userGesture }, answer) => {
    const [screen] = await desktopCapturer.getSources({ types: ["screen"] });
    // An answer without `video` refuses the screen.
    answer(allowed.has("screen") && userGesture && screen ? { video: screen } : {});
  });
  const tell = await openPage();
  const devices = "navigator.mediaDevices";
  const frame =
    "document.body.appendChild(document.createElement('iframe')).contentWindow.MediaDevices.prototype";

  // Grants are sent to Chromium without being waited for after a navigation, so the first tries
  // may come too early.
  await vi.waitFor(async () => expect(await tell("Notification.requestPermission()")).toBe("granted"));
  expect(await tell("navigator.permissions.query({ name: 'geolocation' }).then(({ state }) => state)")).toBe(
    "denied",
  );
  expect(await tell(`${devices}.getUserMedia({ audio: true })`)).toBe("yes");
  expect(await tell(`${devices}.getUserMedia({ audio: true, video: true })`)).toBe("NotAllowedError");
  expect(await tell(`${devices}.getDisplayMedia()`)).toBe("NotAllowedError");
  allowed.add("screen");
  expect(await tell(`${devices}.getDisplayMedia()`)).toBe("yes");
  // Wishes for the screen go to the display handler and so don't appear here.
  expect(asked).toEqual([
    ["media", "audio"],
    ["media", "audio", "video"],
  ]);

  // A new frame brings its own untouched methods, here called on the main document's devices. They
  // must fail although audio and screen are both allowed by now.
  expect(await tell(`${frame}.getUserMedia.call(${devices}, { audio: true })`)).toBe("NotAllowedError");
  expect(await tell(`${frame}.getDisplayMedia.call(${devices})`)).toBe("NotAllowedError");
  // Chromium keeps the microphone granted to the origin, so this refusal shows that the host is
  // asked again for each wish.
  allowed.delete("audio");
  expect(await tell(`${devices}.getUserMedia({ audio: true })`)).toBe("NotAllowedError");
});
