/** Notices through the desktop's notification service. Each one has a small program that waits for the user's answer. */
import { type ChildProcess, spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import type { NotificationConstructorOptions } from "electron";
import { askTool, hasDesktopBus } from "./desktop-services";

const SERVICE = "org.freedesktop.Notifications";
const SERVICE_PATH = "/org/freedesktop/Notifications";
const SERVICE_LIMIT = 5_000;

/** What the service can do, such as "actions" and "body-markup"; null when there is none. */
let abilities: string | null = null;
let appName = "";
const waiting = new Set<ChildProcess>();

/** `isSupported()` answers at once, so the service is looked for before the app is ready. */
export async function prepareNotifications(name: string): Promise<void> {
  appName = name;
  if (!hasDesktopBus()) return;
  const question = [`--dest=${SERVICE}`, SERVICE_PATH, `${SERVICE}.GetCapabilities`];
  const answers = Promise.all([
    askTool("dbus-send", ["--session", "--print-reply=literal", ...question], { timeout: SERVICE_LIMIT }),
    askTool("notify-send", ["--version"], { timeout: SERVICE_LIMIT }),
  ]);
  abilities = await answers.then(([found]) => found).catch(() => null);
}

/** Emits "click" and "close". */
export class Notification extends EventEmitter {
  readonly #options: NotificationConstructorOptions;
  #program: ChildProcess | null = null;

  static isSupported(): boolean {
    return abilities !== null;
  }

  constructor(options: NotificationConstructorOptions) {
    super();
    this.#options = options;
  }

  show(): void {
    const program = spawn("notify-send", toolWords(this.#options), { stdio: ["ignore", "pipe", "ignore"] });
    this.#program = program;
    waiting.add(program);
    // It prints the name of the action that the user has chosen, and ends with the notice.
    program.stdout.on("data", () => this.emit("click"));
    program.on("error", (error) => console.error("A notice could not be shown:", error));
    program.once("close", () => {
      waiting.delete(program);
      this.emit("close");
    });
  }

  /** The program takes its notice off the screen before it ends. */
  close(): void {
    this.#program?.kill("SIGINT");
  }
}

function toolWords({ title = "", body = "", silent, icon }: NotificationConstructorOptions): string[] {
  const canClick = abilities?.includes("actions");
  return [
    "--wait",
    `--app-name=${appName}`,
    ...(typeof icon === "string" ? [`--icon=${icon}`] : []),
    ...(silent ? ["--hint=boolean:suppress-sound:true"] : []),
    ...(canClick ? ["--action=default=Open"] : []),
    "--",
    argument(title),
    // The tool reads backslashes in this text, and many services read markup.
    argument(abilities?.includes("body-markup") ? escapeMarkup(body) : body).replaceAll("\\", "\\\\"),
  ];
}

/** A program's arguments end at a zero character. */
function argument(text: string): string {
  return text.replaceAll("\0", "");
}

function escapeMarkup(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}

process.on("exit", () => {
  for (const program of waiting) program.kill("SIGINT");
});
