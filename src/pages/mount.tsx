import { createRoot } from "react-dom/client";
import { returnFocusAfterWork } from "../application/ui/busy-focus";
import { keepDoubleClicksInPlace } from "../application/ui/double-clicks";
import { ScreenSharePicker } from "./capture-picker";
import { DesktopRoot } from "./desktop-root";

export function mount(container: HTMLElement, isPicker: boolean): void {
  keepDoubleClicksInPlace();
  returnFocusAfterWork();
  createRoot(container).render(isPicker ? <ScreenSharePicker /> : <DesktopRoot />);
}
