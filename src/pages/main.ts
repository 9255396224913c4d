/** The page's first script. Small, so that something shows at once, while everything else is still on its way. */
import { reportBusy } from "../application/busy";
import "../styles/main.css";
import "./desktop-root.css";

const container = document.getElementById("desktop-root");
if (!container) throw new Error("The page has no place to mount into.");
const isPicker = window.location.pathname === "/capture-picker";
if (!isPicker) container.append(launchView(picture(), words("p", "Vantro")));
try {
  // The font is here before the first words are, so that no line moves under the reader. Without it, another one serves.
  const font = document.fonts.load("1em 'Inter Variable'").catch(() => []);
  const [{ mount }] = await Promise.all([import("./mount"), font]);
  mount(container, isPicker);
} catch (failure) {
  container.replaceChildren(launchView(words("h1", "Vantro could not start"), retryButton()));
  // Nothing runs that a quit could interrupt.
  reportBusy();
  reportError(failure);
}

/** The launch view as far as it needs no language. */
function launchView(...content: HTMLElement[]): HTMLElement {
  const view = document.createElement("div");
  view.className = "desktop-launch";
  view.append(...content);
  return view;
}

function picture(): HTMLElement {
  const image = new Image(64, 64);
  image.src = "/pipkin-96.webp";
  return image;
}

function words(element: "h1" | "p", text: string): HTMLElement {
  const line = document.createElement(element);
  line.textContent = text;
  return line;
}

function retryButton(): HTMLElement {
  const button = document.createElement("button");
  button.className = "button large";
  button.textContent = "Try again";
  button.addEventListener("click", () => window.location.reload());
  return button;
}
