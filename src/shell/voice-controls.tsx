/** Mute and deafen at the foot of the sidebar: for the call that goes on, and else for the next ones. */
import { ChevronDown, HeadphoneOff, Headphones, Mic, MicOff, Settings2 } from "lucide-react";
import { type ReactNode, useState } from "react";
import { navigateTo } from "../application/navigation/routes";
import { getPreferences, updatePreferences, usePreferences } from "../application/preferences/prefs";
import { useAppState, useEngine } from "../application/state/engine-context";
import { AnchoredMenu, type MenuGroup, menuChoices, useMenuAnchor } from "../application/ui/menus/menu";
import { isTakingPart } from "../calls/call-state";
import { type ChooseDevice, chooseMicrophone, chooseSpeaker } from "../calls/chosen-devices";
import { listAudioDevices } from "../calls/devices";
import { toggleDeafen, toggleMicrophone } from "../calls/own-media";
import { SILENCED } from "../calls/ui/call-texts";
import "./voice-controls.css";

/** One that only rings has nothing to mute yet: what is chosen then holds when it is answered. */
function useIsTalking(): boolean {
  return useAppState(isTakingPart);
}

export function MuteControl() {
  const engine = useEngine();
  const { joinMuted, joinDeafened } = usePreferences();
  const isListener = useAppState(({ call }) => call.listenOnly);
  const isTalking = useIsTalking() && !isListener;
  const isOn = useAppState(({ call }) => call.micOn);
  const isSilenced = useAppState(({ call }) => call.silenced);
  const isMuted = isTalking ? !isOn : joinMuted || joinDeafened;
  const toggle = () => {
    if (isTalking) void toggleMicrophone(engine);
    else if (joinDeafened) updatePreferences({ joinDeafened: false, joinMuted: false });
    else updatePreferences({ joinMuted: !joinMuted });
  };
  const later = isMuted ? "You'll join calls muted. Click to join unmuted" : "Join calls muted";
  return (
    <Split
      menu={<DeviceMenuButton kind="audioinput" label="Input device" choose={chooseMicrophone} />}
      label={isMuted ? "Unmute" : "Mute"}
      title={isTalking ? (isSilenced ? SILENCED : undefined) : later}
      isOff={isMuted}
      onToggle={toggle}
    >
      {isMuted ? <MicOff size={18} aria-hidden /> : <Mic size={18} aria-hidden />}
    </Split>
  );
}

export function DeafenControl() {
  const engine = useEngine();
  const { joinDeafened } = usePreferences();
  const isTalking = useIsTalking();
  const isCallDeafened = useAppState(({ call }) => call.deafened);
  const isDeafened = isTalking ? isCallDeafened : joinDeafened;
  const toggle = () => {
    if (isTalking) void toggleDeafen(engine);
    else updatePreferences({ joinDeafened: !joinDeafened });
  };
  const later = isDeafened ? "You'll join calls deafened. Click to hear again" : "Join calls deafened";
  return (
    <Split
      menu={<DeviceMenuButton kind="audiooutput" label="Output device" choose={chooseSpeaker} />}
      label={isDeafened ? "Undeafen" : "Deafen"}
      title={isTalking ? undefined : later}
      isOff={isDeafened}
      onToggle={toggle}
    >
      {isDeafened ? <HeadphoneOff size={18} aria-hidden /> : <Headphones size={18} aria-hidden />}
    </Split>
  );
}

interface SplitProps {
  label: string;
  title: string | undefined;
  isOff: boolean;
  onToggle: () => void;
  children: ReactNode;
  menu: ReactNode;
}

/** A switch and the choice of its device, as one control in two parts. */
function Split({ label, title, isOff, onToggle, children, menu }: SplitProps) {
  return (
    <div className="voice-controls-split">
      <button
        type="button"
        className="icon-button"
        aria-label={label}
        aria-pressed={isOff}
        title={title}
        onClick={onToggle}
      >
        {children}
      </button>
      {menu}
    </div>
  );
}

interface DeviceMenuButtonProps {
  kind: "audioinput" | "audiooutput";
  label: string;
  choose: ChooseDevice;
}

function DeviceMenuButton({ kind, label, choose }: DeviceMenuButtonProps) {
  const engine = useEngine();
  const menu = useMenuAnchor();
  const [entries, setEntries] = useState<MenuGroup>([]);
  /** Devices come and go, so that they are looked up each time. */
  const open = async (button: HTMLElement) => {
    const devices = await listAudioDevices(kind);
    const { microphoneId, speakerId } = getPreferences();
    const chosen = kind === "audioinput" ? microphoneId : speakerId;
    const names = new Map([
      [null, "System default"],
      ...devices.map(({ deviceId, label: name }) => [deviceId, name] as const),
    ]);
    setEntries([
      { heading: label },
      menuChoices(
        [...names.keys()],
        chosen,
        (id) => names.get(id) ?? "",
        (id) => choose(engine, id),
      ),
      devices.length === 0 && {
        heading: "Allow the microphone once (Voice & Audio › Mic test) to see device names.",
      },
      "separator",
      {
        label: "Voice & Audio settings",
        icon: Settings2,
        onSelect: () => navigateTo({ section: "settings", settingsPage: "calls" }),
      },
    ]);
    menu.open(button);
  };
  return (
    <>
      <button
        type="button"
        className="icon-button"
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={menu.anchor !== null}
        onClick={({ currentTarget }) => void open(currentTarget)}
      >
        <ChevronDown size={16} aria-hidden />
      </button>
      <AnchoredMenu menu={menu} align="end" label={label} entries={entries} />
    </>
  );
}
