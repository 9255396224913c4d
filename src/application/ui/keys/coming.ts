/**
 * Whoever opens something types on at once. Until it is there, the words stand in a field of their own that nobody sees: so
 * nobody else gets them, and pasting and input methods work as ever. Then they are written where they were meant.
 */
import { useLayoutEffect } from "react";
import { flushSync } from "react-dom";
import { useKeyDown } from "../use-key-down";
import { isEditableTarget, stopsIn } from "./focus-stops";
import { afterDrawing, leaveWaitingField, waitingField } from "./held-focus";
import { lastDeed } from "./last-deed";

/** Whether the focus is where the words belong. */
export type IsThere = (focused: Element) => boolean;

/** A piece of what was typed, as it is done again in the field that was meant. */
interface Deed {
  isEnter?: boolean;
  redo: (focused: HTMLElement) => void;
}

/** What never comes gets no words, nor does what comes much later. */
export const PATIENCE_MS = 3000;

/** What is still being loaded. */
const awaited = new Set<symbol>();
/** Of what came last. */
let isThere: IsThere | null = null;
let deeds: Deed[] = [];
let ending: ReturnType<typeof setTimeout> | undefined;
let isRedoing = false;
/** A word is being put together: it would break if the field lost the focus now. */
let isComposing = false;

waitingField.className = "visually-hidden";
waitingField.ariaLabel = "Loading…";
waitingField.tabIndex = -1;

const isWaiting = () => document.activeElement === waitingField;

/** The first letter there may still be meant for something else than a text. */
export function isUnwritten(element: EventTarget | null): boolean {
  return element === waitingField && deeds.length === 0 && waitingField.value === "";
}

export function isComing(): boolean {
  return awaited.size > 0;
}

const isAbove: IsThere = (focused) => focused.closest('[role="dialog"], [role="menu"]') !== null;

interface ComingProps {
  isThere?: IsThere;
  /** Escape calls off what isn't there yet. */
  onCancel?: () => void;
}

/** While it is drawn, what is typed waits for what is drawn after it. */
export function Coming({ isThere = isAbove, onCancel }: ComingProps): null {
  useLayoutEffect(() => holdTyping(isThere), [isThere]);
  useKeyDown((event) => {
    if (event.key !== "Escape" || !onCancel || event.defaultPrevented) return;
    event.preventDefault();
    dropTyped();
    onCancel();
  });
  return null;
}

/** What is typed waits until the returned function was called, and something has taken the focus. */
export function holdTyping(isItThere: IsThere): () => void {
  const coming = Symbol();
  awaited.add(coming);
  clearTimeout(ending);
  waitInField();
  return () => {
    // Whatever else is coming gets the words.
    if (!awaited.delete(coming) || isComing()) return;
    isThere = isItThere;
    clearTimeout(ending);
    ending = setTimeout(giveUp, PATIENCE_MS);
    redoThere();
    afterDrawing(leaveField);
  };
}

/** What has the focus now gets it back if nothing comes. */
export function waitInField(): void {
  if (isWaiting() || lastDeed.isByFinger) return;
  document.body.append(waitingField);
  waitingField.focus({ preventScroll: true });
}

export function isComposingAhead(): boolean {
  return isComposing;
}

function giveUp(): void {
  // While another window is in front, no field tells that it has got the focus, nor this one that it has lost it.
  if (isComposing || !document.hasFocus()) ending = setTimeout(giveUp, PATIENCE_MS);
  else dropTyped();
}

/** Nothing has taken the focus. */
function leaveField(): void {
  if (isComing() || isComposing || !isWaiting()) return;
  keepWords();
  leaveWaitingField(deeds.length > 0);
}

/** The person writes elsewhere. */
export function dropTyped(): void {
  clearTimeout(ending);
  awaited.clear();
  isThere = null;
  deeds = [];
  waitingField.value = "";
  if (!isWaiting()) waitingField.remove();
}

/** What was asked for isn't wanted any more, nor is what was typed for it. */
export function callOffTyping(): void {
  dropTyped();
  waitingField.blur();
}

function keepWords(): void {
  const { value } = waitingField;
  if (value) deeds.push({ redo: () => document.execCommand("insertText", false, value) });
  waitingField.value = "";
}

/** As soon as something has the focus, and before the next key: what was typed first stands first. */
export function redoThere(): void {
  if (isRedoing || isComposing || !isThere) return;
  queueMicrotask(() => {
    isRedoing = true;
    try {
      redo();
    } finally {
      isRedoing = false;
    }
  });
}

function redo(): void {
  keepWords();
  let enteredIn: Element | null = null;
  // An Enter may open something else, which gets the rest.
  while (isThere && !isComing()) {
    const { activeElement: focused } = document;
    if (!(focused instanceof HTMLElement) || !isThere(focused)) return;
    const deed = deeds.shift();
    if (!deed) {
      dropTyped();
      return;
    }
    // One Enter more than was needed isn't meant for what stands elsewhere.
    if (deed.isEnter && enteredIn && enteredIn !== focused) continue;
    enteredIn = deed.isEnter ? focused : null;
    flushSync(() => deed.redo(focused));
    isThere = isWritable;
  }
}

const isWritable: IsThere = (focused) => focused !== waitingField && isEditableTarget(focused);

/** Keys that do something between two words. */
const COMMANDS: Readonly<Record<string, Deed>> = {
  Enter: { isEnter: true, redo: pressEnter },
  Tab: { redo: stepOn },
};

/** Whether the key waits with the words. */
export function isKept({ key, shiftKey }: KeyboardEvent): boolean {
  const command = COMMANDS[key];
  if (!command || shiftKey || !isWaiting()) return false;
  keepWords();
  // Without words an Enter is only the end of the one that has opened this, and Tab leads away.
  if (deeds.length > 0) deeds.push(command);
  else if (key === "Tab") {
    leaveWaitingField(false);
    return false;
  }
  return true;
}

/** Whether this key is pressed again for somebody who pressed it earlier. */
export function isRedone(): boolean {
  return isRedoing;
}

function pressEnter(focused: HTMLElement): void {
  const isFree = focused.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }),
  );
  // Browsers send a form for the keys of people only.
  if (isFree && focused instanceof HTMLInputElement) focused.form?.requestSubmit();
}

function stepOn(focused: HTMLElement): void {
  const stops = stopsIn(focused.closest<HTMLElement>('[role="dialog"], [role="menu"]') ?? document.body);
  const isBehind = (stop: Element) =>
    focused.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING;
  stops.find(isBehind)?.focus();
}

waitingField.addEventListener("paste", ({ clipboardData }) => {
  if (!clipboardData?.files.length) return;
  const pasted = new DataTransfer();
  for (const file of clipboardData.files) pasted.items.add(file);
  keepWords();
  const event = { clipboardData: pasted, bubbles: true, cancelable: true };
  deeds.push({ redo: (focused) => focused.dispatchEvent(new ClipboardEvent("paste", event)) });
});
for (const name of ["compositionstart", "compositionend"]) {
  waitingField.addEventListener(name, () => {
    isComposing = name === "compositionstart";
    if (!isComposing) setTimeout(leaveField);
  });
}
// Nobody needs it while nothing is coming.
waitingField.addEventListener("blur", () => {
  isComposing = false;
  queueMicrotask(() => !isWaiting() && waitingField.remove());
});
