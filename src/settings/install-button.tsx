/*
 * Draws a button that calls promptInstall, and draws nothing while useInstallState reports any
 * state other than "available".
 */
import { Download } from "lucide-react";
import { promptInstall, useInstallState } from "../application/start/install-prompt";

/** Only where the browser offers it. */
export function InstallButton() {
  if (useInstallState() !== "available") return null;
  return (
    <button type="button" className="button" onClick={() => void promptInstall()}>
      <Download size={16} aria-hidden /> Install Vantro
    </button>
  );
}
