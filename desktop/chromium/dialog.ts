/** Questions and messages to the user, each in a small window of its own. */
import { setTimeout } from "node:timers/promises";
import type { MessageBoxOptions, MessageBoxReturnValue } from "electron";
import { app } from "./app";
import { BrowserWindow } from "./browser-window";

interface Box {
  message: string;
  detail: string;
  buttons: string[];
  defaultId: number;
  cancelId: number;
}

interface Look {
  /** "light", "dark", or both when the system decides. */
  scheme: string;
  /** The address of the window's icon. */
  icon: string;
}

const SIZE = { width: 440, height: 240 };
const PLAIN: Look = { scheme: "light dark", icon: "data:," };
/** A page that is too busy to say how it looks must not hold up its box. */
const LOOK_LIMIT = 200;
const STYLE = `
  html { font: 15px/1.5 system-ui, sans-serif; background: light-dark(#ffffff, #1e1f22); color: light-dark(#1c1c19, #f1f1ec); }
  body { margin: 0; padding: 24px; display: grid; gap: 8px; cursor: default; }
  h1 { margin: 0; font-size: 17px; font-weight: 600; overflow-wrap: anywhere; }
  p { margin: 0; max-height: 240px; overflow: auto; overflow-wrap: anywhere; white-space: pre-wrap; font-size: 13px; color: light-dark(#55554e, #b9b9b0); }
  footer { display: flex; flex-wrap: wrap; justify-content: end; gap: 8px; margin-top: 12px; }
  button { min-height: 36px; padding: 0 16px; border: 1px solid light-dark(#d5d5cd, #44464c); border-radius: 10px; background: light-dark(#f4f4ef, #2b2d31); color: inherit; font: inherit; }
  button:hover { background: light-dark(#e9e9e2, #36383e); }
  button:focus { outline: 2px solid light-dark(#4d5f00, #e3f47f); outline-offset: 2px; }
`;

export const dialog = {
  /** Closing the box without an answer, or the window under it, answers `cancelId`. */
  async showMessageBox(window: BrowserWindow, options: MessageBoxOptions): Promise<MessageBoxReturnValue> {
    const { message, detail = "", buttons = ["OK"], defaultId = 0, cancelId = 0 } = options;
    const box = new BrowserWindow({ ...SIZE, parent: window as never, modal: true, title: "Vantro" });
    const response = await ask(box, { message, detail, buttons, defaultId, cancelId }, window);
    return { response, checkboxChecked: false };
  },

  /** Electron's call returns when the user has read it; this one returns at once, but the app doesn't quit before. */
  showErrorBox(title: string, content: string): void {
    // There is no browser that could show it, and the terminal has the reason for that.
    if (!app.isReady()) return;
    console.error(`${title}: ${content}`);
    const box = new BrowserWindow({ ...SIZE, title });
    box.on("close", (event) => event.preventDefault());
    void ask(box, { message: title, detail: content, buttons: ["Close"], defaultId: 0, cancelId: 0 });
  },
};

/** A box belongs to its window: the user may have chosen other colours for the app than for the system. */
function lookOf(window?: BrowserWindow): Promise<Look> {
  const asked = window?.webContents.page?.call(readLook, []).catch(() => PLAIN);
  return Promise.race([asked ?? PLAIN, setTimeout(LOOK_LIMIT, PLAIN)]);
}

/** Runs in the window under the box. */
async function readLook(): Promise<Look> {
  const { colorScheme } = getComputedStyle(document.documentElement);
  const icon = document.querySelector<HTMLLinkElement>("link[rel=icon]")?.href ?? "data:,";
  // With a count drawn on it the icon is its own address, which the page's policy lets nobody fetch.
  if (icon.startsWith("data:")) return { scheme: colorScheme, icon };
  const bytes = new Uint8Array(await (await fetch(icon)).arrayBuffer());
  return { scheme: colorScheme, icon: `data:image/png;base64,${btoa(String.fromCharCode(...bytes))}` };
}

async function ask(window: BrowserWindow, box: Box, parent?: BrowserWindow): Promise<number> {
  const closed = new Promise<number>((resolve) => window.once("closed", () => resolve(box.cancelId)));
  const answered = lookOf(parent).then(async ({ scheme, icon }) => {
    // In its colours from the first moment; the texts are put in later, as plain text.
    await window.loadURL(
      `data:text/html,<!doctype html><html lang=en><title>Vantro</title><meta name=color-scheme content='${scheme}'>`,
    );
    return window.webContents.page?.call(showBox, [box, icon, STYLE]);
  });
  const response = await Promise.race([closed, answered.catch(() => closed)]);
  window.destroy();
  return response ?? box.cancelId;
}

/** Runs in the window; settles with the number of the button. */
function showBox(
  { message, detail, buttons, defaultId, cancelId }: Box,
  icon: string,
  style: string,
): Promise<number> {
  const add = (parent: Element, tag: string, text = "") => {
    const element = document.createElement(tag);
    element.textContent = text;
    return parent.appendChild(element);
  };
  add(document.head, "style", style);
  Object.assign(add(document.head, "link"), { rel: "icon", href: icon });
  add(document.body, "h1", message);
  if (detail) add(document.body, "p", detail);
  const footer = add(document.body, "footer");
  const choices = buttons.map((label) => add(footer, "button", label));
  choices[defaultId]?.focus();
  // The window was opened before anybody knew how much room its texts need.
  window.resizeTo(window.outerWidth, window.outerHeight - window.innerHeight + document.body.offsetHeight);

  return new Promise((resolve) => {
    for (const [id, choice] of choices.entries()) choice.addEventListener("click", () => resolve(id));
    window.addEventListener("keydown", (event) => {
      if (event.key === "Escape") resolve(cancelId);
      // These would be orders to a browser.
      if (event.ctrlKey || event.altKey || /^F\d/.test(event.key)) event.preventDefault();
    });
  });
}
