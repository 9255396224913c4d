/** Tells those who listen of a change that nothing on the screen would say to them. */
export function announce(text: string): void {
  region ??= addRegion();
  region.textContent = text;
}

let region: HTMLElement | null = null;

function addRegion(): HTMLElement {
  const element = document.createElement("div");
  element.className = "visually-hidden";
  element.role = "status";
  return document.body.appendChild(element);
}
