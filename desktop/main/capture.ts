/** Screen sharing: the user chooses a screen or window in the host's own picker, and only that one is shared. */
import {
  BrowserWindow,
  type DesktopCapturerSource,
  type DisplayMediaRequestHandlerHandlerRequest,
  desktopCapturer,
  type Session,
  type Streams,
} from "electron";
import type { CaptureSource } from "../shared/bridge";
import { isLocalPage } from "../shared/policy";
import type { Host } from "./host";
import { PICKER_PAGE, pagePreferences, secureWindow } from "./secure-window";
import { emitState } from "./state";

const PICKER_TITLE = "Vantro — Share your screen";
const CHOICE_LIFETIME = 60_000;

export interface CaptureChoice {
  readonly sources: readonly DesktopCapturerSource[];
  /** Ends the choice with the source to share, or with none; only the first call counts. */
  end(source: DesktopCapturerSource | null): void;
}

export async function openCapture(
  host: Host,
  partition: Session,
  request: DisplayMediaRequestHandlerHandlerRequest,
  answer: (streams: Streams | null) => void,
): Promise<void> {
  if (host.capturePending || !isAskedByUser(host, request)) return answer(null);
  const withSound = request.audioRequested && process.platform === "win32";
  host.capturePending = true;
  emitState(host);
  const source = await letUserChoose(host, partition).catch(() => null);
  host.capturePending = false;
  if (source) answer(withSound ? { video: source, audio: "loopback" } : { video: source });
  else answer(null);
  emitState(host);
}

function isAskedByUser(
  { main }: Host,
  { frame, userGesture }: DisplayMediaRequestHandlerHandlerRequest,
): boolean {
  return userGesture && frame !== null && frame === main?.webContents.mainFrame && isLocalPage(frame.url);
}

async function letUserChoose(host: Host, partition: Session): Promise<DesktopCapturerSource | null> {
  const found = await desktopCapturer.getSources({
    types: ["screen", "window"],
    thumbnailSize: { width: 240, height: 135 },
    fetchWindowIcons: false,
  });
  const sources = found.filter((source) => source.name !== PICKER_TITLE);
  if (sources.length === 0 || !host.main) return null;

  const picker = makePicker(host, host.main, partition);
  let timer: NodeJS.Timeout | undefined;
  try {
    return await new Promise((resolve, reject) => {
      host.captureChoice = { sources, end: resolve };
      timer = setTimeout(resolve, CHOICE_LIFETIME, null);
      picker.once("closed", () => resolve(null));
      picker.loadURL(PICKER_PAGE).catch(reject);
    });
  } finally {
    clearTimeout(timer);
    host.captureChoice = null;
    host.picker = null;
    if (!picker.isDestroyed()) picker.close();
  }
}

function makePicker(host: Host, parent: BrowserWindow, partition: Session): BrowserWindow {
  const picker = new BrowserWindow({
    parent,
    modal: true,
    width: 780,
    height: 580,
    title: PICKER_TITLE,
    webPreferences: pagePreferences(host, partition),
  });
  host.picker = picker;
  picker.setMenuBarVisibility(false);
  // The document's own title is the app's, and by this one the picker is kept out of the sources.
  picker.on("page-title-updated", (event) => event.preventDefault());
  secureWindow(host, picker, true);
  return picker;
}

/** What the picker page shows; empty when no choice is open. */
export function captureSources(host: Host): CaptureSource[] {
  const sources = host.captureChoice?.sources ?? [];
  return sources.map(({ id, name, thumbnail, display_id }) => ({
    id,
    name,
    thumbnail: thumbnail.toDataURL(),
    displayId: display_id,
  }));
}

/** The picker page's answer: the id of an offered source, or null to cancel. */
export function chooseCapture(host: Host, id: unknown): void {
  const source = host.captureChoice?.sources.find((offered) => offered.id === id) ?? null;
  if (id !== null && !source) throw new Error("Invalid capture source");
  host.captureChoice?.end(source);
}
