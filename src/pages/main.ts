/** The page's first script. The document itself shows something until everything else has come. */
import { reportBusy } from "../application/busy";
import "../styles/main.css";
import "./desktop-root.css";

const container = document.getElementById("desktop-root");
if (!container) throw new Error("The page has no place to mount into.");
try {
  // The font is here before the first words are, so that no line moves under the reader. Without it, another one serves.
  const font = document.fonts.load("1em 'Inter Variable'").catch(() => []);
  const [{ mount }] = await Promise.all([import("./mount"), font]);
  mount(container, window.location.pathname === "/capture-picker");
} catch (failure) {
  container.replaceChildren(failedLaunch());
  // Nothing runs that a quit could interrupt.
  reportBusy();
  reportError(failure);
}

function failedLaunch(): HTMLElement {
  const view = document.createElement("div");
  view.className = "desktop-launch";
  const title = document.createElement("h1");
  title.textContent = "Vantro could not start";
  const button = document.createElement("button");
  button.className = "button large";
  button.textContent = "Try again";
  button.addEventListener("click", () => window.location.reload());
  view.append(title, button);
  return view;
}
