/** Starting and joining calls, as a conversation offers it. */
import type { Engine } from "../application/engine/engine";

interface CallControls {
  /** Whether this browser can encrypt what a call carries. */
  supported(): boolean;
  start(engine: Engine, conversationId: string, video: boolean): void;
  join(engine: Engine, conversationId: string, callId: string, video: boolean): void;
}

/** The area of calls puts its own here. */
export const callControls = null as CallControls | null;
