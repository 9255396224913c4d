/** Runs in the worker `lyrax-call-e2ee`. The library must come first, for the audit takes its handlers over. */
import "livekit-client/e2ee-worker";
import { auditFrames } from "./frame-audit";

auditFrames(self);
