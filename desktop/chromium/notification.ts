/** Notices through the desktop's notification service. */
import { EventEmitter } from "node:events";
import type { NotificationConstructorOptions } from "electron";
import type { BusMessage, Variant } from "./bus-messages";
import { SessionBus } from "./session-bus";

const SERVICE = {
  destination: "org.freedesktop.Notifications",
  path: "/org/freedesktop/Notifications",
  face: "org.freedesktop.Notifications",
};
/** What a click on the notice itself is called. */
const CLICK = "default";
/** As long as the desktop's other notices stay. */
const USUAL_TIME = -1;

/** What the service can do, such as "actions" and "body-markup"; null when there is none. */
let abilities: readonly unknown[] | null = null;
let appName = "";
let bus: SessionBus | null = null;
let opening: Promise<SessionBus> | null = null;
/** By the numbers that the service has given them. */
const shown = new Map<number, Notification>();

/** `isSupported()` answers at once, so the service is looked for before the app is ready. */
export async function prepareNotifications(name: string): Promise<void> {
  appName = name;
  abilities = await ask("GetCapabilities").then(
    ([found]) => found as unknown[],
    () => null,
  );
}

/** The desktop may have started anew since the last notice. */
async function ask(member: string, signature?: string, body?: unknown[]): Promise<unknown[]> {
  opening ??= open().catch((error) => {
    opening = null;
    throw error;
  });
  return (await opening).call({ ...SERVICE, member, signature, body });
}

async function open(): Promise<SessionBus> {
  const opened = await SessionBus.open();
  opened.on("signal", hear);
  opened.once("close", () => {
    bus = null;
    opening = null;
    for (const notice of shown.values()) notice.emit("close");
    shown.clear();
  });
  bus = opened;
  await opened.listen(SERVICE.face);
  return opened;
}

function hear({ member, body: [id, word] }: BusMessage): void {
  const notice = shown.get(id as number);
  if (member === "ActionInvoked" && word === CLICK) notice?.emit("click");
  if (member !== "NotificationClosed") return;
  shown.delete(id as number);
  notice?.emit("close");
}

/** Emits "click" and "close". */
export class Notification extends EventEmitter {
  readonly #options: NotificationConstructorOptions;
  #id: number | null = null;
  #isClosed = false;

  static isSupported(): boolean {
    return abilities !== null;
  }

  constructor(options: NotificationConstructorOptions) {
    super();
    this.#options = options;
  }

  show(): void {
    ask("Notify", "susssasa{sv}i", serviceWords(this.#options)).then(
      ([id]) => {
        this.#id = id as number;
        shown.set(this.#id, this);
        if (this.#isClosed) this.close();
      },
      (error) => {
        console.error("A notice could not be shown:", error);
        this.emit("close");
      },
    );
  }

  close(): void {
    this.#isClosed = true;
    // One that has gone by itself is closed already.
    if (this.#id !== null) ask("CloseNotification", "u", [this.#id]).catch(() => {});
  }
}

function serviceWords({ title = "", body = "", silent, icon }: NotificationConstructorOptions): unknown[] {
  const replaces = 0;
  const actions = abilities?.includes("actions") ? [CLICK, "Open"] : [];
  const hints: [string, Variant][] = silent ? [["suppress-sound", ["b", true]]] : [];
  // Many services read markup in this text.
  const text = abilities?.includes("body-markup") ? escapeMarkup(body) : body;
  const picture = typeof icon === "string" ? icon : "";
  return [appName, replaces, picture, title, text, actions, hints, USUAL_TIME];
}

function escapeMarkup(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}

process.on("exit", () => {
  for (const id of shown.keys())
    bus?.send({ ...SERVICE, member: "CloseNotification", signature: "u", body: [id] });
});
