/**
 * When the place where somebody writes goes away by itself, they don't notice at once, and type on. Those words are meant for
 * nobody else, and their spaces for no button: until the person clicks or moves on, nothing takes them.
 */
let isBrokenOff = false;

export function breakOffTyping(): void {
  isBrokenOff = true;
}

export function isTypingBrokenOff(): boolean {
  return isBrokenOff;
}

/** The person has gone on by themselves. */
export function resumeTyping(): void {
  isBrokenOff = false;
}

document.addEventListener("pointerdown", resumeTyping, { capture: true });
document.addEventListener("keydown", ({ key }) => key === "Tab" && resumeTyping(), { capture: true });
