/** Chromium tells a full disk in several ways, and only one of them by the error's name. */
export function isDiskFull(error: unknown): boolean {
  if (!(error instanceof DOMException)) return false;
  return error.name === "QuotaExceededError" || /NO_SPACE|full disk/i.test(error.message);
}
