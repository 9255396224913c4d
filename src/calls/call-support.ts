/** Whether this window can hold a call that is encrypted from end to end. */

/** Names the first thing that is missing. */
function checkCallSupport(): { ok: boolean; missing: string | null } {
  const missing = firstMissing();
  return { ok: missing === null, missing };
}

export function isCallSupported(): boolean {
  return checkCallSupport().ok;
}

function firstMissing(): string | null {
  if (typeof RTCPeerConnection === "undefined") return "WebRTC";
  if (!window.isSecureContext || !navigator.mediaDevices?.getUserMedia) {
    return "a secure connection (HTTPS)";
  }
  if (typeof Worker === "undefined") return "web workers";
  const canTransform =
    typeof RTCRtpScriptTransform !== "undefined" || "createEncodedStreams" in RTCRtpSender.prototype;
  return canTransform ? null : "media frame encryption (RTCRtpScriptTransform)";
}
