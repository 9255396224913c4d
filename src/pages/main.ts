/** The page's first script. Small, so that something shows at once, while everything else is still on its way. */
import "../styles/main.css";
import "./desktop-root.css";

const container = document.getElementById("desktop-root");
if (!container) throw new Error("The page has no place to mount into.");
const isPicker = window.location.pathname === "/capture-picker";
if (!isPicker) container.append(launchPicture());
const { mount } = await import("./mount");
mount(container, isPicker);

/** The launch view as far as it needs no language. */
function launchPicture(): HTMLElement {
  const view = document.createElement("div");
  view.className = "desktop-launch";
  const picture = new Image(64, 64);
  picture.src = "/pipkin-96.webp";
  const words = document.createElement("p");
  words.textContent = "Vantro";
  view.append(picture, words);
  return view;
}
