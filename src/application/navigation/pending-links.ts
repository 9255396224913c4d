/**
 * Links that opened the app at an invitation, a message or a community template wait here until the signed-in
 * screens can show them. Each is handed out once.
 */

const SESSION_KEYS = {
  invite: "vantro.pendingInvite",
  message: "vantro.pendingMessage",
  template: "vantro.pendingTemplate",
};

type Kind = keyof typeof SESSION_KEYS;

const INVITE_CODE = /^[A-Za-z0-9-]{4,40}$/;
const MESSAGE_PATH = /^\/m\/[A-Za-z0-9_-]{1,128}\/[A-Za-z0-9_-]{1,128}$/;
const TEMPLATE_CODE = /^[A-Za-z0-9]{6,32}$/;

/** Where links stay when the session storage can't be used. */
const memory: Partial<Record<Kind, string>> = {};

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

function decoded(segment: string): string | null {
  try {
    return decodeURIComponent(segment);
  } catch {
    return null;
  }
}

function keep(kind: Kind, value: string): void {
  memory[kind] = value;
  try {
    sessionStorage.setItem(SESSION_KEYS[kind], value);
  } catch {
    // The copy in memory serves until the page reloads.
  }
  window.history.replaceState(window.history.state, "", "/home");
}

function take(kind: Kind): string | null {
  let stored: string | null = null;
  try {
    stored = sessionStorage.getItem(SESSION_KEYS[kind]);
    sessionStorage.removeItem(SESSION_KEYS[kind]);
  } catch {
    // Without session storage only the copy in memory is left.
  }
  const value = stored ?? memory[kind] ?? null;
  delete memory[kind];
  return value;
}
