/**
 * Links that opened the app at an invitation, a message or a community template wait here until the signed-in
 * screens can show them. Each is handed out once. Whoever is invited may have to make an account first, and come back for
 * that tomorrow: what one has to answer outlives the window, and is handed out again until it is answered.
 */
import { DAY_MS } from "../../../contract/time/durations";
import { navigatePath } from "./routes";

const KEYS = {
  invite: "vantro.pendingInvite",
  message: "vantro.pendingMessage",
  template: "vantro.pendingTemplate",
};

type Kind = keyof typeof KEYS;

/** By then somebody else may sit here, who wasn't invited. */
const KEPT_FOR_MS = 7 * DAY_MS;

const INVITE_CODE = /^[A-Za-z0-9-]{4,40}$/;
const MESSAGE_PATH = /^\/m\/[A-Za-z0-9_-]{1,128}\/[A-Za-z0-9_-]{1,128}$/;
const TEMPLATE_CODE = /^[A-Za-z0-9]{6,32}$/;

/** Where links stay when the browser's storage can't be used. */
const memory: Partial<Record<Kind, string>> = {};
/** Handed out, and not answered yet. */
const asked = new Set<Kind>();

const storageOf = (kind: Kind) => (kind === "message" ? sessionStorage : localStorage);

export function capturePendingLinks(): void {
  // A capture moves the address to "/home", so at most one kind is captured in a pass.
  capturePendingInvite();
  capturePendingMessage();
  capturePendingTemplate();
}

function capturePendingInvite(): void {
  const { pathname, search } = window.location;
  const inPath = /^\/join\/([^/]+)\/?$/.exec(pathname)?.[1];
  const code = inPath === undefined ? new URLSearchParams(search).get("invite") : decoded(inPath);
  if (code && INVITE_CODE.test(code)) keep("invite", code.toUpperCase());
}

/** Wherever the app is by then. A message has no page of its own: the screens look for it. */
export function openPath(path: string): void {
  if (!MESSAGE_PATH.test(path)) {
    navigatePath(path);
    return;
  }
  hold("message", path);
  window.dispatchEvent(new Event("vantro:desktop-pending-link"));
}

function capturePendingMessage(): void {
  const path = window.location.pathname.replace(/\/$/, "");
  if (MESSAGE_PATH.test(path)) keep("message", path);
}

function capturePendingTemplate(): void {
  const code = /^\/template\/([^/]+)\/?$/.exec(window.location.pathname)?.[1];
  if (code && TEMPLATE_CODE.test(code)) keep("template", code);
}

export function takePendingInvite(): string | null {
  const code = take("invite");
  return code && INVITE_CODE.test(code) ? code : null;
}

export function takePendingMessage(): string | null {
  const path = take("message");
  return path && MESSAGE_PATH.test(path) ? path : null;
}

export function takePendingTemplate(): string | null {
  const code = take("template");
  return code && TEMPLATE_CODE.test(code) ? code.toUpperCase() : null;
}

/** A link that hasn't been handed out yet goes on waiting. */
export function answerPendingLink(kind: "invite" | "template"): void {
  if (asked.delete(kind)) forget(kind);
}

/** For screens that end without an answer: the next ones ask again. */
export function askAgain(): void {
  asked.clear();
}

function decoded(segment: string): string | null {
  try {
    return decodeURIComponent(segment);
  } catch {
    return null;
  }
}

function keep(kind: Kind, value: string): void {
  hold(kind, value);
  window.history.replaceState(window.history.state, "", "/home");
}

function hold(kind: Kind, value: string): void {
  asked.delete(kind);
  const text = `${Date.now()} ${value}`;
  memory[kind] = text;
  try {
    storageOf(kind).setItem(KEYS[kind], text);
  } catch {
    // The copy in memory serves until the page reloads.
  }
}

function take(kind: Kind): string | null {
  if (asked.has(kind)) return null;
  let stored: string | null = null;
  try {
    stored = storageOf(kind).getItem(KEYS[kind]);
  } catch {
    // Without storage only the copy in memory is left.
  }
  const [, since, value] = /^(\d+) (.+)$/.exec(stored ?? memory[kind] ?? "") ?? [];
  const isWaiting = value !== undefined && Date.now() - Number(since) < KEPT_FOR_MS;
  if (kind === "message" || !isWaiting) forget(kind);
  else asked.add(kind);
  return isWaiting ? value : null;
}

function forget(kind: Kind): void {
  delete memory[kind];
  try {
    storageOf(kind).removeItem(KEYS[kind]);
  } catch {
    // Without storage there is only the copy in memory.
  }
}
