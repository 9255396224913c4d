/** The media of calls comes with a large library, which is loaded for the first call. */
import type { CallSession, SessionEvents } from "../call-session";
import { CallSessionProxy } from "./call-session-proxy";

export function createCallMedia(events: SessionEvents): CallSession {
  return new CallSessionProxy(
    import("./livekit-session").then(({ LiveKitSession }) => new LiveKitSession(events)),
  );
}
