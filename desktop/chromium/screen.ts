/** The displays of this computer, as Chromium sees them. */
import type { Display } from "electron";
import { browser } from "./browser";

type KnownDisplay = Pick<Display, "bounds" | "id" | "scaleFactor" | "workArea">;

let displays: KnownDisplay[] = [];

/** Electron's calls answer at once, so the displays are asked for before the app is ready. */
export async function prepareScreen(): Promise<void> {
  const { screenInfos } = await browser().session.send("Emulation.getScreenInfos");
  const primaryFirst = screenInfos.toSorted((one, other) => Number(other.isPrimary) - Number(one.isPrimary));
  displays = primaryFirst.map((info) => ({
    id: Number(info.id),
    scaleFactor: info.devicePixelRatio,
    bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
    workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
  }));
}

export const screen = {
  getAllDisplays: () => displays,

  getPrimaryDisplay(): KnownDisplay {
    const [primary] = displays;
    if (!primary) throw new Error("There is no display");
    return primary;
  },
};
