/**
 * Whoever opens something types on at once. Until it is there, the words stand in a field of their own that nobody sees: so
 * nobody else gets them, and pasting and input methods work as ever. Then they are written where they were meant.
 */
import { useLayoutEffect } from "react";
import { flushSync } from "react-dom";
import { useKeyDown } from "../use-key-down";
import { isEditableTarget, stopsIn } from "./focus-stops";
import { lastDeed } from "./last-deed";

/** Whether the focus is where the words belong. */
export type IsThere = (focused: Element) => boolean;

/** A piece of what was typed, as it is done again in the field that was meant. */
interface Deed {
  isEnter?: boolean;
  redo: (focused: HTMLElement) => void;
}

/** What never comes gets no words, nor does what comes much later. */
const PATIENCE_MS = 3000;

/** What is still being loaded. */
const awaited = new Set<symbol>();
/** Of what came last. */
let isThere: IsThere | null = null;
let deeds: Deed[] = [];
let ending: ReturnType<typeof setTimeout> | undefined;
let isRedoing = false;
/** A word is being put together: it would break if the field lost the focus now. */
let isComposing = false;
/** Finds what had the focus, as long as it is there. */
type FocusPlace = () => Element | null;

/** What had the focus before. */
let before: FocusPlace = () => null;

const field = document.createElement("textarea");
field.className = "visually-hidden";
field.ariaLabel = "Loading…";
field.tabIndex = -1;

export const isWaitingField = (element: EventTarget | null) => element === field;

/** The first letter there may still be meant for something else than a text. */
export function isUnwritten(element: EventTarget | null): boolean {
  return isWaitingField(element) && deeds.length === 0 && field.value === "";
}

/** What has the focus, or had it before something was waited for. */
export function focusedBefore(focused: EventTarget | null = document.activeElement): Element | null {
  if (isWaitingField(focused)) return before();
  return focused instanceof Element ? focused : null;
}

/** To come back to it later. The tools of a message go when its row loses the focus, and then that is meant. */
export function rememberFocus(): FocusPlace {
  const { activeElement } = document;
  if (isWaitingField(activeElement)) return before;
  const places = [activeElement, activeElement?.parentElement?.closest("[tabindex]")]
    .filter((element) => element != null)
    .map((element) => new WeakRef(element));
  return () => places.map((place) => place.deref()).find((element) => element?.isConnected) ?? null;
}

/** Whether nothing has the focus that anybody has chosen. */
export function isFocusFree(): boolean {
  const { activeElement, body } = document;
  return !activeElement || activeElement === body || isWaitingField(activeElement);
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
    requestAnimationFrame(() => setTimeout(leaveField));
  };
}

/** What has the focus now gets it back if nothing comes. */
export function waitInField(): void {
  const { activeElement } = document;
  if (isWaitingField(activeElement) || lastDeed.isByFinger) return;
  before = rememberFocus();
  document.body.append(field);
  field.focus({ preventScroll: true });
}

export function isComposingAhead(): boolean {
  return isComposing;
}

function giveUp(): void {
  if (isComposing) ending = setTimeout(giveUp, PATIENCE_MS);
  else dropTyped();
}

/** Nothing has taken the focus. */
function leaveField(): void {
  if (!isComing() && !isComposing && isWaitingField(document.activeElement)) giveBack();
}

function giveBack(): void {
  keepWords();
  // Another place has another message box.
  const element = focusedBefore();
  const isOld = lastDeed.hasMoved && isEditableTarget(element);
  if (element instanceof HTMLElement && !isOld) element.focus({ preventScroll: true });
  else field.blur();
}

/** The person writes elsewhere. */
export function dropTyped(): void {
  clearTimeout(ending);
  awaited.clear();
  isThere = null;
  deeds = [];
  field.value = "";
}

/** What was asked for isn't wanted any more, nor is what was typed for it. */
export function callOffTyping(): void {
  dropTyped();
  field.blur();
}

function keepWords(): void {
  const { value } = field;
  if (value) deeds.push({ redo: () => document.execCommand("insertText", false, value) });
  field.value = "";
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

const isWritable: IsThere = (focused) => !isWaitingField(focused) && isEditableTarget(focused);

/** Keys that do something between two words. */
const COMMANDS: Readonly<Record<string, Deed>> = {
  Enter: { isEnter: true, redo: pressEnter },
  Tab: { redo: stepOn },
};

/** Whether the key waits with the words. */
export function isKept({ key, shiftKey }: KeyboardEvent): boolean {
  const command = COMMANDS[key];
  if (!command || shiftKey || !isWaitingField(document.activeElement)) return false;
  keepWords();
  // Without words an Enter is only the end of the one that has opened this, and Tab leads away.
  if (deeds.length > 0) deeds.push(command);
  else if (key === "Tab") {
    giveBack();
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

field.addEventListener("paste", ({ clipboardData }) => {
  if (!clipboardData?.files.length) return;
  const pasted = new DataTransfer();
  for (const file of clipboardData.files) pasted.items.add(file);
  keepWords();
  const event = { clipboardData: pasted, bubbles: true, cancelable: true };
  deeds.push({ redo: (focused) => focused.dispatchEvent(new ClipboardEvent("paste", event)) });
});
for (const name of ["compositionstart", "compositionend"]) {
  field.addEventListener(name, () => {
    isComposing = name === "compositionstart";
    if (!isComposing) setTimeout(leaveField);
  });
}
// Nobody needs it while nothing is coming.
field.addEventListener("blur", () => {
  isComposing = false;
  queueMicrotask(() => !isWaitingField(document.activeElement) && field.remove());
});
