/** What the page may use: only the main window's page gets anything, and devices only with the user's consent. */
import { dialog, type Session } from "electron";
import type { Capability } from "../shared/bridge";
import { isLocalPage } from "../shared/policy";
import { openCapture } from "./capture";
import type { Host } from "./host";
import { mediaCapabilities } from "./permissions";
import { emitState } from "./state";

/** For the page's frames, too: they are video players. */
const FULL_SCREEN = "fullscreen";

export function permissions(host: Host, partition: Session): void {
  partition.setPermissionCheckHandler((page, permission: string, origin, { isMainFrame, mediaType }) => {
    // Electron names no page when one asks about notices, only its origin.
    const asksForNotices = page === null && permission === "notifications";
    if (!showsApp(host) || !(asksForNotices || page === host.main?.webContents)) return false;
    if (permission === FULL_SCREEN) return true;
    if (!isLocalPage(origin)) return false;
    const standing = standingAnswer(host, permission, isMainFrame);
    if (standing !== null) return standing;
    const [device] = requestedDevices(permission, mediaType && [mediaType]);
    return device !== undefined && host.permissions.value[device] === true;
  });

  partition.setPermissionRequestHandler((page, permission: string, answer, details) => {
    if (!showsApp(host) || page !== host.main?.webContents) return answer(false);
    if (permission === FULL_SCREEN) return answer(true);
    if (!details.isMainFrame) return answer(false);
    const standing = standingAnswer(host, permission, true);
    if (standing !== null) return answer(standing);
    const devices = requestedDevices(permission, "mediaTypes" in details ? details.mediaTypes : undefined);
    void host.permissions
      .request(devices, () => askUser(host, devices))
      .then((allowed) => {
        emitState(host);
        answer(allowed);
      });
  });

  partition.setDisplayMediaRequestHandler(
    (request, answer) => openCapture(host, partition, request, answer),
    {
      useSystemPicker: false,
    },
  );
}

function showsApp({ main }: Host): boolean {
  return main !== null && isLocalPage(main.webContents.getURL());
}

/** The answer to a permission that isn't about a device of the user's; null for those that are, and for unknown ones. */
function standingAnswer(host: Host, permission: string, isMainFrame: boolean): boolean | null {
  switch (permission) {
    case "notifications":
      return host.preferences.value.notifications;
    case "display-capture":
      // The capture itself goes through the host's own picker.
      return true;
    case "clipboard-sanitized-write":
      return isMainFrame;
    case "local-network":
    case "local-network-access":
    case "loopback-network":
      return host.testApi;
    default:
      return null;
  }
}

/** An unknown permission asks for no device, and whoever asks for none is refused. */
function requestedDevices(permission: string, mediaTypes?: readonly string[]): Capability[] {
  if (permission === "speaker-selection") return ["speakers"];
  return permission === "media" ? mediaCapabilities(mediaTypes) : [];
}

async function askUser(host: Host, devices: Capability[]): Promise<boolean> {
  if (!host.main) return false;
  const { response } = await dialog.showMessageBox(host.main, {
    type: "question",
    message: `Allow Vantro to use your ${devices.join(" and ")}?`,
    detail:
      "Vantro remembers your choice on this computer. Reset device permissions in Desktop settings. Your system's privacy settings still apply.",
    buttons: ["Do not allow", "Allow"],
    defaultId: 0,
    cancelId: 0,
    noLink: true,
  });
  return response === 1;
}
