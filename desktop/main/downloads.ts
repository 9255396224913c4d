import type { Session } from "electron";
import type { Host } from "./host";
import { emitState } from "./state";

/** Only the main window's page may download; while it does, the app counts as busy. */
export function watchDownloads(host: Host, partition: Session): void {
  partition.on("will-download", (event, item, page) => {
    if (!host.main || page !== host.main.webContents) {
      event.preventDefault();
      return;
    }
    host.downloads += 1;
    emitState(host);
    item.once("done", () => {
      host.downloads -= 1;
      emitState(host);
    });
  });
}
