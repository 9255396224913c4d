import { createRoot } from "react-dom/client";
import { hideReadIconNames } from "../application/ui/icon-names";
import "../application/ui/keys/keys";
import { guardPresses } from "../application/ui/keys/presses";
import { ScreenSharePicker } from "./capture-picker";
import { DesktopRoot } from "./desktop-root";

export function mount(container: HTMLElement, isPicker: boolean): void {
  guardPresses();
  hideReadIconNames();
  createRoot(container).render(isPicker ? <ScreenSharePicker /> : <DesktopRoot />);
}
