/** The call above every screen: as a card while it rings, over the whole window, or small in its corner. */
import { useAppState } from "../../application/state/engine-context";
import { usePushToTalkKey } from "../push-to-talk";
import { IncomingCallCard } from "./incoming-call-card";
import { MiniCallWindow } from "./mini-call-window";
import { CallStage } from "./stage/call-stage";

export default function CallOverlay() {
  const phase = useAppState(({ call }) => call.phase);
  const isMinimized = useAppState(({ call }) => call.minimized);
  usePushToTalkKey();
  if (phase === "idle") return null;
  if (phase === "incoming") return <IncomingCallCard />;
  return isMinimized ? <MiniCallWindow /> : <CallStage />;
}
