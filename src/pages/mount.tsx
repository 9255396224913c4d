import { createRoot } from "react-dom/client";
import { keepDoubleClicksInPlace } from "../application/ui/double-clicks";
import { hideReadIconNames } from "../application/ui/icon-names";
import { ScreenSharePicker } from "./capture-picker";
import { DesktopRoot } from "./desktop-root";

export function mount(container: HTMLElement, isPicker: boolean): void {
  keepDoubleClicksInPlace();
  hideReadIconNames();
  createRoot(container).render(isPicker ? <ScreenSharePicker /> : <DesktopRoot />);
}
