/** The call's bar: what there is to tell stands at its start, what one presses in the middle. */
import { EarOff, PhoneOff } from "lucide-react";
import type { ReactNode } from "react";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { hangUp } from "../../end-call";
import { InviteToVoiceButton } from "../invite-button";
import { CallButton } from "./call-button";
import { CallDeviceMenu } from "./call-device-menu";
import { CameraButton, DeafenButton, isCallLive, MicrophoneButton, ScreenButton } from "./device-buttons";
import { CallStreamsList, ShareQualityPill } from "./shares";
import "./call-controls.css";

interface CallControlsProps {
  /** The buttons that only a voice room has. */
  roomButtons: ReactNode;
}

export function CallControls({ roomButtons }: CallControlsProps) {
  const engine = useEngine();
  const isLive = useAppState(isCallLive);
  const isEnded = useAppState(({ call }) => call.phase === "ended");
  const isListener = useAppState(({ call }) => call.listenOnly);
  return (
    <footer className="call-controls">
      <div className="call-controls-news">
        {isListener && (
          <span className="chip">
            <EarOff size={14} aria-hidden />
            Listen only
          </span>
        )}
        <ShareQualityPill />
        <CallStreamsList />
      </div>
      <div className="call-controls-buttons">
        <MicrophoneButton />
        <DeafenButton />
        <CameraButton />
        <ScreenButton />
        {roomButtons}
        <CallDeviceMenu disabled={!isLive} />
        <CallButton
          icon={PhoneOff}
          label="Hang up"
          className="hang-up"
          disabled={isEnded}
          onClick={() => hangUp(engine)}
        />
      </div>
      <div className="call-controls-more">
        <InviteToVoiceButton />
      </div>
    </footer>
  );
}
