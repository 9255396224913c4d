/*
 * Checks the preferences from stored text to page: what a start accepts or corrects, how a change
 * reaches the storage, the listeners and the root element, and how the colour themes resolve. The
 * module keeps its record in memory, so most tests load a new copy through `started`, after the
 * storage and the notification permission have been prepared.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { vibeColours } from "./vibe";

/**
 * Has to equal the key that the module itself uses, or the tests would prepare a record that
 * nobody reads.
 */
const KEY = "lyrax.prefs.v1";

/** The record that a page start reads from this stored text. */
async function started(stored?: unknown) {
  localStorage.clear();
  // A string is stored as it is, which lets a row put in text that isn't JSON. Other values are
  // serialized, and undefined leaves the storage empty.
  if (stored !== undefined)
    localStorage.setItem(KEY, typeof stored === "string" ? stored : JSON.stringify(stored));
  // Without this the import would return the copy already loaded, with the record of an earlier
  // test.
  vi.resetModules();
  return import("./prefs");
}

function allowNotifications(permission: NotificationPermission) {
  vi.stubGlobal("Notification", { permission });
}

// With "default" no permission is given, so notifications don't come on by themselves in tests
// that are about something else.
beforeEach(() => allowNotifications("default"));

describe("reading what is stored", () => {
  // Each row gives the stored record and the fields to expect. Numbers are rounded and kept within
  // 0 to 100, so 150 becomes 100, -5 becomes 0 and 99.6 becomes 100, while the string "50" is
  // dropped for the default of 60. Lists differ: a fourth custom colour is cut off, but one
  // invalid colour discards them all, whereas a bad folder or key binding goes alone.
  it.each([
    [{ theme: "system" }, { theme: "dark" }],
    [{ theme: "system", themeChosen: true }, { theme: "system" }],
    [{ palette: "indigo" }, { palette: "vantro" }],
    [{ palette: "indigo", paletteChosen: true }, { palette: "indigo" }],
    [{ palette: "midnight" }, { palette: "midnight" }],
    [
      { soundVolume: 150, outputVolume: 150 },
      { soundVolume: 100, outputVolume: 100 },
    ],
    [
      { soundVolume: -5, outputVolume: 99.6 },
      { soundVolume: 0, outputVolume: 100 },
    ],
    [
      { soundVolume: "50", vibeStrength: 49.5 },
      { soundVolume: 60, vibeStrength: 50 },
    ],
    [
      { vibeCustom: ["#aaaaaa", "#BBBBBB", "#cccccc", "#dddddd"] },
      { vibeCustom: ["#aaaaaa", "#BBBBBB", "#cccccc"] },
    ],
    [{ vibeCustom: ["#aaaaaa", "red"] }, { vibeCustom: null }],
    [{ railFoldersOpen: ["f_abc", "f_abcd"] }, { railFoldersOpen: ["f_abcd"] }],
    [{ trustedSites: ["Example.org", "example.org"] }, { trustedSites: ["example.org"] }],
    [{ keybinds: { search: "Ctrl+K", a1: "x", mute: "x".repeat(41) } }, { keybinds: { search: "Ctrl+K" } }],
    [{ pttKey: "Space" }, { pttKey: "Space" }],
    [{ pttKey: "Ctrl+M" }, { pttKey: null }],
    [{ quickReaction: "❤" }, { quickReaction: "👍" }],
    [
      { density: "compact", theme: "pink" },
      { density: "compact", theme: "dark" },
    ],
    ["not JSON", { theme: "dark", notifications: false }],
    [[], { theme: "dark" }],
  ])("%j gives %j", async (stored, expected) => {
    const { getPreferences } = await started(stored);
    expect(getPreferences()).toMatchObject(expected);
  });

  // With nothing stored, the permission decides. A record with `notifications` but no choice
  // counts as "on", even where permission is denied, and an explicit "off" beats the stored flag.
  // Unreadable text isn't the same as nothing: notifications stay off although permission is
  // granted.
  it.each([
    [undefined, "granted", "unset", true],
    [undefined, "default", "unset", false],
    [{ notifications: true }, "denied", "on", true],
    [{ notifyChoice: "off", notifications: true }, "granted", "off", false],
    ["not JSON", "granted", "unset", false],
  ] as const)("notifications from %j with permission %s", async (stored, permission, choice, on) => {
    allowNotifications(permission);
    const { getPreferences } = await started(stored);
    expect(getPreferences()).toMatchObject({ notifyChoice: choice, notifications: on });
  });
});

describe("changing", () => {
  it("saves the whole record with what it doesn't know, and tells everybody once", async () => {
    const { getPreferences, subscribePreferences, updatePreferences } = await started({ fromTomorrow: 7 });
    const before = getPreferences();
    const listener = vi.fn();
    subscribePreferences(listener);
    updatePreferences({ theme: "light" });
    expect(listener).toHaveBeenCalledTimes(1);
    // A change makes a new object, so whoever compares by identity notices it.
    expect(getPreferences()).not.toBe(before);
    // A field that this code doesn't know survives the saving, so a record written by a newer app
    // loses nothing.
    expect(JSON.parse(localStorage.getItem(KEY) ?? "")).toMatchObject({ fromTomorrow: 7, theme: "light" });
    // Theme and palette are also kept in a small record of their own, with nothing else in it.
    expect(JSON.parse(localStorage.getItem("vantro.look") ?? "")).toEqual({
      theme: "light",
      palette: "vantro",
    });
  });

  it("follows what another window has changed, and forgets with it", async () => {
    const { getPreferences, updatePreferences } = await started();
    updatePreferences({ theme: "light" });
    // Browsers send this event only to the other windows, so the test has to dispatch it itself. A
    // null key means that the whole storage was cleared.
    const tell = (key: string | null) =>
      window.dispatchEvent(new StorageEvent("storage", { key, storageArea: localStorage }));
    localStorage.setItem(KEY, JSON.stringify({ theme: "black", density: "compact" }));
    tell("vantro.look");
    // The record has already changed in the storage, but an event for another key doesn't make the
    // module read it again.
    expect(getPreferences().theme).toBe("light");
    tell(KEY);
    expect(getPreferences()).toMatchObject({ theme: "black", density: "compact" });
    expect(document.documentElement.dataset).toMatchObject({ theme: "black", density: "compact" });
    localStorage.clear();
    tell(null);
    expect(getPreferences().density).toBe("comfortable");
  });

  it("goes on in memory when the storage is full", async () => {
    const { getPreferences, updatePreferences } = await started();
    // Every write fails from here on, and the change must neither throw nor get lost for this
    // page.
    const full = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
      throw new DOMException("full", "QuotaExceededError");
    });
    updatePreferences({ density: "compact" });
    expect(getPreferences().density).toBe("compact");
    // The spy sits on the prototype and would otherwise make writes fail in the tests that follow.
    full.mockRestore();
  });

  it("returns to the first look on a reset", async () => {
    const { resetPreferences, updatePreferences } = await started();
    updatePreferences({
      theme: "system",
      themeChosen: true,
      palette: "plum",
      vibe: "jade",
      vibeStrength: 60,
    });
    const root = document.documentElement;
    expect(root.dataset).toMatchObject({ palette: "plum", vibe: "on" });
    // The theme "system" leaves the attribute off the root instead of writing a value there.
    expect(root.hasAttribute("data-theme")).toBe(false);
    // The strength is stored in percent and handed to the styles as a fraction: 60 becomes 0.6.
    expect(root.style.getPropertyValue("--vibe-strength")).toBe("0.6");
    resetPreferences();
    expect(root.dataset).toMatchObject({ theme: "dark", palette: "vantro" });
    expect(root.hasAttribute("data-vibe")).toBe(false);
    // A reset removes the record and doesn't store the defaults in its place.
    expect(localStorage.getItem(KEY)).toBeNull();
  });

  it("turns the page around for languages that are written from the right", async () => {
    const { updatePreferences } = await started();
    updatePreferences({ language: "ar" });
    // The direction follows from the language, so both attributes have to change together.
    expect(document.documentElement).toMatchObject({ lang: "ar", dir: "rtl" });
  });
});

describe("colour themes", () => {
  // A named theme brings its own colours. "custom" takes the given ones, but a single colour is
  // too few and one invalid entry voids them all. An unknown name gives null, just as no theme
  // does.
  it.each([
    ["jade", null, ["#10b981", "#0ea5e9"]],
    ["custom", ["#aaaaaa", "#BBBBBB", "#cccccc"], ["#aaaaaa", "#BBBBBB", "#cccccc"]],
    ["custom", ["#aaaaaa"], null],
    ["custom", ["#aaaaaa", "url(x)"], null],
    ["custom", null, null],
    ["nosuch", null, null],
    [null, null, null],
  ])("%s with %j has the colours %j", (vibe, custom, colours) => {
    expect(vibeColours(vibe, custom)).toEqual(colours);
  });
});
