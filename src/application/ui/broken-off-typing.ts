/**
 * When the place where somebody writes goes away by itself, they don't notice at once, and type on. Those words are meant for
 * nobody else, and their spaces for no button: until the person clicks or moves on, nothing takes them.
 */
let isBrokenOff = false;
let writtenAt = Number.NEGATIVE_INFINITY;
/** After as long a pause, whoever comes back sees what there is. */
const PAUSE_MS = 30_000;

export function breakOffTyping(): void {
  isBrokenOff = true;
}

export function isTypingBrokenOff(): boolean {
  return isBrokenOff;
}

/** Most likely they are still typing without looking: a field that comes by itself would get their words. */
export function isTypingOn(): boolean {
  return isBrokenOff && performance.now() - writtenAt < PAUSE_MS;
}

/** The person has gone on by themselves. */
export function resumeTyping(): void {
  isBrokenOff = false;
}

document.addEventListener("pointerdown", resumeTyping, { capture: true });
document.addEventListener(
  "keydown",
  ({ key, timeStamp }) => {
    if (key === "Tab") resumeTyping();
    else if ([...key].length === 1) writtenAt = timeStamp;
  },
  { capture: true },
);
