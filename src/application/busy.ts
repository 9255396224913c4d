/** Calls and transfers hold the page busy; the host then refuses to quit, to clear its cache and to update. */

let holds = 0;

export function isAppBusy(): boolean {
  return holds > 0;
}

/** Takes a hold and gives back the function that releases it, once. */
export function beginBusy(): () => void {
  holds += 1;
  reportBusy();
  let released = false;
  return () => {
    if (released) return;
    released = true;
    holds -= 1;
    reportBusy();
  };
}

export function reportBusy(): void {
  // A host that refuses the report has closed or replaced this page, and then nothing hangs on it any more.
  window.vantroDesktop?.setBusy(isAppBusy()).catch(() => {});
}
