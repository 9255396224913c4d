import { EventEmitter } from "node:events";
import { BrowserWindow, dialog, session } from "electron";
import { expect, test } from "vitest";
import { preventable } from "../testing/electron";
import { testHost } from "../testing/host";
import { watchDownloads } from "./downloads";
import { busy } from "./host";

test("only the main window's downloads run, and the host is busy until they end", () => {
  const host = testHost();
  const partition = session.fromPartition("downloads");
  watchDownloads(host, partition);
  const foreign = preventable();
  partition.emit("will-download", foreign, new EventEmitter(), new BrowserWindow().webContents);
  expect([foreign.defaultPrevented, busy(host)]).toEqual([true, false]);

  const own = preventable();
  const download = new EventEmitter();
  partition.emit("will-download", own, download, host.main?.webContents);
  expect([own.defaultPrevented, busy(host)]).toEqual([false, true]);
  download.emit("done", {}, "interrupted");
  expect(busy(host)).toBe(false);
  expect(dialog.showMessageBox).toHaveBeenCalledWith(
    host.main,
    expect.objectContaining({ message: "The file couldn't be saved." }),
  );
  expect(host.main?.webContents.send).toHaveBeenCalledTimes(2);
});
