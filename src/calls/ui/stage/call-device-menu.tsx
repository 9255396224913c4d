/** Another microphone, camera or speaker for this call. */
import { Settings2 } from "lucide-react";
import { useState } from "react";
import type { Engine } from "../../../application/engine/engine";
import { useEngine } from "../../../application/state/engine-context";
import { AnchoredMenu, type MenuGroup, menuChoices, useMenuAnchor } from "../../../application/ui/menus/menu";
import { listCallDevices, SYSTEM_DEFAULT } from "../../devices";
import { activeCallDevice, switchCallDevice } from "../../own-media";

const MEDIA_DEVICE_KINDS: readonly { kind: MediaDeviceKind; heading: string }[] = [
  { kind: "audioinput", heading: "Microphone" },
  { kind: "videoinput", heading: "Camera" },
  { kind: "audiooutput", heading: "Speaker" },
];

const LABEL = "Choose microphone, camera or speaker";

export function CallDeviceMenu({ disabled }: { disabled: boolean }) {
  const engine = useEngine();
  const menu = useMenuAnchor();
  const [entries, setEntries] = useState<MenuGroup>([]);
  /** Devices come and go, so that they are looked up each time. */
  const open = async (button: HTMLElement) => {
    setEntries(await deviceChoices(engine));
    menu.open(button);
  };
  return (
    <>
      <button
        type="button"
        className="icon-button call-button"
        aria-label={LABEL}
        aria-haspopup="menu"
        aria-expanded={menu.anchor !== null}
        disabled={disabled}
        onClick={({ currentTarget }) => void open(currentTarget)}
      >
        <Settings2 size={22} aria-hidden />
      </button>
      <AnchoredMenu menu={menu} align="end" label={LABEL} entries={entries} />
    </>
  );
}

function deviceChoices(engine: Engine): Promise<MenuGroup> {
  const groups = MEDIA_DEVICE_KINDS.map(async ({ kind, heading }): Promise<MenuGroup> => {
    const devices = await listCallDevices(kind);
    if (devices.length === 0) return [];
    // Where none was chosen, it is the system's.
    const usedId = activeCallDevice(engine, kind) ?? SYSTEM_DEFAULT;
    const used = devices.find(({ deviceId }) => deviceId === usedId) ?? null;
    const choose = ({ deviceId }: { deviceId: string }) => void switchCallDevice(engine, kind, deviceId);
    return ["separator", { heading }, menuChoices(devices, used, ({ label }) => label, choose)];
  });
  return Promise.all(groups);
}
