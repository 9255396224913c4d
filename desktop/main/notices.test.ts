/*
 * Sends requests to `handleNotifyRequest` and judges them by the notifications that Electron's
 * test double records in `shown`. That list and the module's own map of live notices outlast a
 * single test, so leftovers are closed before the next one. A notice counts as on screen until its
 * `close` mock has been called.
 */
import { Notification } from "electron";
import { beforeEach, expect, test, vi } from "vitest";
import { Notification as ShownNotification } from "../testing/electron";
import { testHost } from "../testing/host";
import { handleNotifyRequest } from "./notices";

const notice = { title: "Ada", body: "Hello", tag: "a", href: null };

beforeEach(() => {
  for (const shown of ShownNotification.shown.splice(0)) shown.close();
});

const onScreen = () => ShownNotification.shown.filter((shown) => !shown.close.mock.calls.length);

// Each row spoils one field of a valid notice. The two long texts exceed their limits by one
// character, and an undefined `href` is refused because only null means "no page".
test.each([
  { title: "t".repeat(201) },
  { body: "b".repeat(2001) },
  { tag: 5 },
  { silent: "yes" },
  { href: undefined },
  { href: "https://app.vantro.example/home" },
])("a malformed notice is refused (%#)", (change) => {
  expect(() => handleNotifyRequest(testHost(), { ...notice, ...change })).toThrow("Invalid notification");
});

test("notices that are turned off or that nobody could show are dropped without a word", () => {
  const host = testHost();
  handleNotifyRequest(host, "text");
  vi.mocked(Notification.isSupported).mockReturnValueOnce(false);
  handleNotifyRequest(host, notice);
  host.preferences.patch({ notifications: false });
  // An empty object would throw if it were checked, so this also proves that the preference is
  // looked at first.
  handleNotifyRequest(host, {});
  expect(onScreen()).toEqual([]);
});

test("a notice replaces the one with its tag", () => {
  const host = testHost();
  // Exactly 200 characters still pass.
  handleNotifyRequest(host, { ...notice, title: "t".repeat(200) });
  handleNotifyRequest(host, { ...notice, title: "newer", silent: true });
  expect(onScreen().map((shown) => shown.options)).toMatchObject([{ title: "newer", silent: true }]);
});

test("the oldest of thirty notices makes room for a new one", () => {
  const host = testHost();
  // Tags 0 to 30 make 31 notices: the last one pushes out tag 0, and 1 to 30 remain.
  for (let index = 0; index < 31; index += 1)
    handleNotifyRequest(host, { ...notice, tag: `${index}`, body: `${index}` });
  expect(onScreen().map((shown) => shown.options.body)).toEqual(
    Array.from({ length: 30 }, (_, index) => `${index + 1}`),
  );
  // Tag 30 is still live, so this replaces a notice and pushes out none.
  handleNotifyRequest(host, { ...notice, tag: "30" });
  expect(onScreen()).toHaveLength(30);
});

test("a click opens the notice's page, or just the window", () => {
  const host = testHost();
  host.main?.hide();
  handleNotifyRequest(host, notice);
  handleNotifyRequest(host, { ...notice, tag: "b", href: "/home/c/abc" });
  const [plain, linked] = onScreen();
  plain?.emit("click");
  expect(host.main?.isVisible()).toBe(true);
  expect(host.main?.webContents.send).not.toHaveBeenCalled();
  linked?.emit("click");
  expect(host.main?.webContents.send).toHaveBeenCalledWith("desktop:navigate", "/home/c/abc");
  // Unescaped, the `&` would end the account's value in the query.
  handleNotifyRequest(host, { ...notice, tag: "c", href: "/dms", account: "vantro & sons" });
  onScreen().at(-1)?.emit("click");
  const target = "/dms?account=vantro%20%26%20sons";
  expect(host.main?.webContents.send).toHaveBeenLastCalledWith("desktop:navigate", target);
});
