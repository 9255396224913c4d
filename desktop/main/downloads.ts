import type { BrowserWindow, Session } from "electron";
import type { Host } from "./host";
import { ask } from "./quit";
import { emitState } from "./state";

/** Only the main window's page may download; while it does, the app counts as busy. */
export function watchDownloads(host: Host, partition: Session): void {
  partition.on("will-download", (event, item, page) => {
    const { main } = host;
    if (!main || page !== main.webContents) {
      event.preventDefault();
      return;
    }
    host.downloads += 1;
    emitState(host);
    item.once("done", (_event, state) => {
      host.downloads -= 1;
      emitState(host);
      if (state === "interrupted") tellFailure(main);
    });
  });
}

/** Of what it has handed over to be saved, the page learns nothing. */
function tellFailure(window: BrowserWindow): void {
  void ask(window, {
    type: "error",
    message: "The file couldn't be saved.",
    detail: "There may be no room left on that disk. Free some space, or choose another place.",
    buttons: ["OK"],
  });
}
