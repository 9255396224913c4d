import { createRoot } from "react-dom/client";
import { hideReadIconNames } from "../application/ui/icon-names";
import "../application/ui/keys/double-press";
import "../application/ui/keys/message-boxes";
import { ScreenSharePicker } from "./capture-picker";
import { DesktopRoot } from "./desktop-root";

export function mount(container: HTMLElement, isPicker: boolean): void {
  hideReadIconNames();
  createRoot(container).render(isPicker ? <ScreenSharePicker /> : <DesktopRoot />);
}
