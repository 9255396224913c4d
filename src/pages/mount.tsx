import { createRoot } from "react-dom/client";
import { hideReadIconNames } from "../application/ui/icon-names";
import "../application/ui/keys/keys";
import { guardSecondPresses } from "../application/ui/keys/second-presses";
import { watchSliding } from "../application/ui/keys/slid-under";
import { ScreenSharePicker } from "./capture-picker";
import { DesktopRoot } from "./desktop-root";

export function mount(container: HTMLElement, isPicker: boolean): void {
  guardSecondPresses();
  watchSliding();
  hideReadIconNames();
  createRoot(container).render(isPicker ? <ScreenSharePicker /> : <DesktopRoot />);
}
