/** The buttons for what one sends into a call and hears of it. They work once the call is there. */
import {
  HeadphoneOff,
  Headphones,
  Mic,
  MicOff,
  ScreenShare,
  ScreenShareOff,
  Video,
  VideoOff,
} from "lucide-react";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { useOwnDialog } from "../../../application/ui/dialogs/own-dialog";
import type { CallState } from "../../call-state";
import { toggleCamera, toggleDeafen, toggleMicrophone } from "../../own-media";
import { toggleScreenShare } from "../../screen-shares";
import { screenShareAvailability } from "../../share-availability";
import { LISTENS_ONLY, SILENCED } from "../call-texts";
import { CallButton } from "./call-button";
import { ShareScreenDialog } from "./share-screen-dialog";

/** The key is the last that a call waits for. */
export function isCallLive({ call }: { call: CallState }): boolean {
  return call.phase !== "ended" && call.phase !== "incoming" && call.verification !== null;
}

export function MicrophoneButton() {
  const engine = useEngine();
  const isLive = useAppState(isCallLive);
  const isOn = useAppState(({ call }) => call.micOn);
  const hasIssue = useAppState(({ call }) => call.devices.microphone !== null);
  const bar = useAppState(({ call }) => (call.listenOnly ? LISTENS_ONLY : call.silenced ? SILENCED : null));
  return (
    <CallButton
      icon={isOn && !bar ? Mic : MicOff}
      label={bar ?? (isOn ? "Mute" : "Unmute")}
      className={hasIssue ? "warning" : undefined}
      disabled={!isLive || bar !== null}
      onClick={() => void toggleMicrophone(engine)}
    />
  );
}

export function DeafenButton() {
  const engine = useEngine();
  const isLive = useAppState(isCallLive);
  const isDeafened = useAppState(({ call }) => call.deafened);
  return (
    <CallButton
      icon={isDeafened ? HeadphoneOff : Headphones}
      label={isDeafened ? "Deafened" : "Deafen"}
      disabled={!isLive}
      onClick={() => void toggleDeafen(engine)}
    />
  );
}

export function CameraButton() {
  const engine = useEngine();
  const isLive = useAppState(isCallLive);
  const isOn = useAppState(({ call }) => call.cameraOn);
  const hasIssue = useAppState(({ call }) => call.devices.camera !== null);
  const isListener = useAppState(({ call }) => call.listenOnly);
  const action = isOn ? "Turn camera off" : "Turn camera on";
  return (
    <CallButton
      icon={isOn ? Video : VideoOff}
      label={isListener ? LISTENS_ONLY : action}
      className={hasIssue ? "warning" : isOn ? "on" : undefined}
      disabled={!isLive || isListener}
      onClick={() => void toggleCamera(engine)}
    />
  );
}

export function ScreenButton() {
  const engine = useEngine();
  const isLive = useAppState(isCallLive);
  const isSharing = useAppState(({ call }) => call.screenSharing);
  const isListener = useAppState(({ call }) => call.listenOnly);
  const dialog = useOwnDialog();
  const offer = screenShareAvailability().ok ? "Share your screen" : "Screen sharing availability";
  const action = isSharing ? "Stop sharing your screen" : offer;
  const press = () => {
    if (isSharing) void toggleScreenShare(engine);
    else dialog.show((onClose) => <ShareScreenDialog onClose={onClose} />);
  };
  return (
    <>
      <CallButton
        icon={isSharing ? ScreenShareOff : ScreenShare}
        label={isListener ? LISTENS_ONLY : action}
        className={isSharing ? "on" : undefined}
        disabled={!isLive || isListener}
        onClick={press}
      />
      {dialog.ui}
    </>
  );
}
