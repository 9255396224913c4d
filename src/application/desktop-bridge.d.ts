import type { VantroDesktop } from "../../desktop/shared/bridge";

declare global {
  interface Window {
    /** Present exactly when the page runs inside the desktop app. */
    vantroDesktop?: VantroDesktop;
  }
}
