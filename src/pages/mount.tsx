import { createRoot } from "react-dom/client";
import { ScreenSharePicker } from "./capture-picker";
import { DesktopRoot } from "./desktop-root";

export function mount(container: HTMLElement, isPicker: boolean): void {
  createRoot(container).render(isPicker ? <ScreenSharePicker /> : <DesktopRoot />);
}
