/**
 * The chosen microphone as long as it is plugged in; without it the system's default does as well. Whoever opens it has to
 * insist on it: Chromium passes over a mere wish.
 */
export async function presentMicrophone(id: string | null): Promise<string | null> {
  const devices = id ? await navigator.mediaDevices.enumerateDevices().catch(() => []) : [];
  return devices.some(({ kind, deviceId }) => kind === "audioinput" && deviceId === id) ? id : null;
}
