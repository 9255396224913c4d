/** How calls fail, and what the user reads of it. */
import { ApiError } from "../application/api/api";
import { ReadableError } from "../application/readable-error";
import { refusedDeviceText } from "../application/refused-device";
import type { DeviceIssue } from "./call-state";

/** Ends the call, which shows the message. */
export class CallFailedError extends ReadableError {
  override readonly name = "CallFailedError";
}

/** What was under way belongs to a call that is over, and nobody waits for it any more. */
export class CallSupersededError extends Error {
  override readonly name = "CallSupersededError";
}

export class DeviceError extends Error {
  override readonly name = "DeviceError";

  constructor(
    readonly device: "microphone" | "camera" | "screen",
    readonly issue: DeviceIssue,
  ) {
    super(`${device} ${issue}`);
  }
}

export class ScreenShareUnavailable extends ReadableError {
  override readonly name = "ScreenShareUnavailable";
}

export const CALL_ERROR_TEXTS = {
  NO_KEY: "Couldn't get this call's encryption key, so the call wasn't joined. Ask the caller to try again.",
  KEY_NOT_SENT: "Couldn't send the call's encryption key, so the other person can't join. Try calling again.",
  UNSUPPORTED: "This computer can't encrypt call media end to end. Update Vantro, or answer on your phone.",
  KEY_CHANGED: "Someone's security key in this conversation changed. Review it before calling.",
  forApi: apiText,
  forConnect: connectText,
  device: deviceText,
} as const;

function apiText(error: unknown): string {
  if (!(error instanceof ApiError)) return "Something went wrong starting the call. Try again.";
  const { status, code } = error;
  if (status === 410) return "This call has already ended.";
  if (status === 404) return "This call no longer exists.";
  if (status === 401 || status === 403) return "You're not allowed to join this call.";
  if (code === "media_unavailable" || status === 503) return "Calling isn't set up on this server.";
  if (code === "federated_calls_unavailable") {
    return "Calls with people on other servers aren't available yet.";
  }
  if (error.isUnreachable) return "Couldn't reach the server. Check your connection and try again.";
  return error.message;
}

/** The media server's failures are told apart by their words alone. */
function connectText(error: unknown): string {
  const words = error instanceof Error ? `${error.name} ${error.message}` : String(error);
  if (/timeout|timed out/i.test(words)) {
    return "The call's media server didn't answer in time. The network may block it; try another network.";
  }
  if (/401|unauthori[sz]ed|permission|token/i.test(words)) {
    return "The call server refused this computer's call pass. Try calling again.";
  }
  return "Couldn't connect to the call's media server. Check your connection and try again.";
}

function deviceText(kind: "microphone" | "camera", issue: DeviceIssue): string {
  switch (issue) {
    case "denied":
      return refusedDeviceText(kind);
    case "missing":
      return `No ${kind} was found. Connect one, then try again.`;
    case "busy":
      return `Your ${kind} is in use by another app. Close it there, then try again.`;
    default:
      return `Couldn't start your ${kind}. Try again.`;
  }
}
