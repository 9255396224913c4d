import { currentTexts } from "../../i18n/text";

/** Screen readers must know of a region before anything comes into it, and drop what is said while the focus moves. */
const SOON_MS = 200;

let region: HTMLElement | null = null;
let telling: ReturnType<typeof setTimeout> | undefined;

/** Tells those who listen where something stands that was moved. The names say what, and in which of several lists. */
export function announcePlace(index: number, count: number, ...names: (string | null | undefined)[]): void {
  // Somebody else has taken it away meanwhile.
  if (index < 0) return;
  const place = currentTexts()("list_place", { n: index + 1, count });
  announce([names.filter(Boolean).join(", "), place].filter(Boolean).join(": "));
}

function announce(text: string): void {
  region ??= addRegion();
  const line = document.createElement("p");
  line.textContent = text;
  clearTimeout(telling);
  // A line of its own: the same words again are told again.
  telling = setTimeout(() => region?.replaceChildren(line), SOON_MS);
}

function addRegion(): HTMLElement {
  const element = document.createElement("div");
  element.className = "visually-hidden";
  element.role = "status";
  return document.body.appendChild(element);
}
