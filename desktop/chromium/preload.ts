/** The `electron` of a window's bridge script: it runs in an isolated world that only the host can speak to. */
import type { ContextBridge, IpcRenderer, IpcRendererEvent } from "electron";
import { breakBrowserHabits } from "./browser-habits";
import { type BridgeMessage, type HostMessage, TO_BRIDGE, TO_HOST } from "./messages";
import { GREETING, linkWorlds } from "./world-link";

type Listener = (event: IpcRendererEvent, ...values: unknown[]) => void;

/** Without the wheel: listening for it would slow all scrolling down. */
const BLOCKED_INPUT = [
  ...["auxclick", "click", "contextmenu", "dblclick", "mousedown", "mouseup", "pointerdown", "pointerup"],
  ...["beforeinput", "keydown", "keypress", "keyup"],
];

const world = globalThis as unknown as Record<string, (text: string) => void>;
const tellHost = world[TO_HOST];
const tell = (message: BridgeMessage) => tellHost?.(JSON.stringify(message));

const listeners = new Map<string, Set<Listener>>();
const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
let requests = 0;
let blocked = false;

world[TO_BRIDGE] = (text) => {
  const message = JSON.parse(text) as HostMessage;
  if (message.kind === "send") {
    const event = { sender: ipcRenderer, ports: [] as MessagePort[] } as IpcRendererEvent;
    for (const listener of [...(listeners.get(message.channel) ?? [])]) listener(event, ...message.values);
    return;
  }
  if (message.kind === "block") {
    blocked = message.blocked;
    return;
  }
  const request = waiting.get(message.id);
  waiting.delete(message.id);
  if (message.error === undefined) request?.resolve(message.value);
  else request?.reject(new Error(message.error));
};

/** Values cross as JSON, which is all that the host and its pages exchange. */
export const ipcRenderer = {
  invoke(channel: string, ...values: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      requests += 1;
      waiting.set(requests, { resolve, reject });
      tell({ kind: "invoke", id: requests, channel, values });
    });
  },
  on(channel: string, listener: Listener) {
    const known = listeners.get(channel) ?? new Set();
    listeners.set(channel, known.add(listener));
    return ipcRenderer;
  },
  off: removeListener,
  removeListener,
} as Pick<IpcRenderer, "invoke" | "on" | "off" | "removeListener"> as IpcRenderer;

function removeListener(channel: string, listener: Listener): IpcRenderer {
  listeners.get(channel)?.delete(listener);
  return ipcRenderer;
}

const channel = new EventTarget();
window.dispatchEvent(new MouseEvent(GREETING, { relatedTarget: channel }));
const pageWorld = linkWorlds(channel, "bridge");

export const contextBridge: Pick<ContextBridge, "exposeInMainWorld"> = {
  exposeInMainWorld: pageWorld.expose,
};

// Chromium's own way to ignore the user would also keep quiet about a click on a window that lies over its box.
const stop = (event: Event) => {
  if (!blocked || !event.isTrusted) return;
  event.preventDefault();
  event.stopImmediatePropagation();
};
for (const type of BLOCKED_INPUT) window.addEventListener(type, stop, { capture: true });

breakBrowserHabits((url) => tell({ kind: "open", url }));
pageWorld.expose("open", (url?: unknown) => {
  tell({ kind: "open", url: new URL(String(url ?? "about:blank"), document.baseURI).href });
  return null;
});

// Chromium has no events for its windows, but their place and state change only around these.
const reportWindow = () => tell({ kind: "window", focused: document.hasFocus() });
for (const type of ["resize", "focus", "blur"]) window.addEventListener(type, reportWindow);
for (const type of ["visibilitychange", "mouseenter"]) document.addEventListener(type, reportWindow);

const reportTitle = () => tell({ kind: "title", title: document.title });
document.addEventListener("DOMContentLoaded", () => {
  reportTitle();
  const changes = { subtree: true, childList: true, characterData: true };
  new MutationObserver(reportTitle).observe(document.head, changes);
});

// Has Chromium ask before it closes the window; the question goes to the host, which then asks the page itself.
window.addEventListener("beforeunload", (event) => {
  if (event.isTrusted) event.preventDefault();
});
