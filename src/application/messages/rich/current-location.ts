/** Asks the browser, and through it the user, where this device is. */
import type { SharedLocation } from "../../../../contract/messages/message-payload";
import { ReadableError } from "../../readable-error";

/** By the codes of the browser's own errors: refused, and too slow. */
const FAILURES: Record<number, string> = {
  1: "Vantro isn't allowed to use your location.",
  3: "Your location took too long to find. Try again.",
};

/** Whether asking could lead to anything: the desktop app tells no page where it is. */
export async function isLocationPossible(): Promise<boolean> {
  if (!navigator.geolocation) return false;
  const permission = await navigator.permissions?.query({ name: "geolocation" }).catch(() => null);
  return permission?.state !== "denied";
}

export function requestCurrentLocation(timeout = 15_000): Promise<SharedLocation> {
  const { geolocation } = navigator;
  if (!geolocation) return Promise.reject(new ReadableError("This computer can't share a location."));
  return new Promise((resolve, reject) => {
    geolocation.getCurrentPosition(
      ({ coords }) => resolve({ lat: coords.latitude, lon: coords.longitude, accuracyM: coords.accuracy }),
      ({ code }) => reject(new ReadableError(FAILURES[code] ?? "Your location couldn't be found.")),
      { enableHighAccuracy: true, timeout, maximumAge: 0 },
    );
  });
}
