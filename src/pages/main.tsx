import { createRoot } from "react-dom/client";
import "../styles/main.css";
import { ScreenSharePicker } from "./capture-picker";
import { DesktopRoot } from "./desktop-root";

const container = document.getElementById("desktop-root");
if (!container) throw new Error("The page has no place to mount into.");
createRoot(container).render(
  window.location.pathname === "/capture-picker" ? <ScreenSharePicker /> : <DesktopRoot />,
);
