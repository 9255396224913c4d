/*
 * Stubs the global navigator in each test, so that the test itself decides what the browser
 * answers. The helper supplies just the geolocation part; the last table builds its own stub
 * because it needs permissions as well. The stubs are undone after each test, so none carries
 * over.
 */
import { afterEach, expect, test, vi } from "vitest";
import { isLocationPossible, requestCurrentLocation } from "./current-location";

function answerWith(getCurrentPosition: Geolocation["getCurrentPosition"] | null) {
  // Null passes through `&&` unchanged and ends up as the geolocation itself, which plays a
  // browser without the feature.
  vi.stubGlobal("navigator", { geolocation: getCurrentPosition && { getCurrentPosition } });
}

afterEach(() => vi.unstubAllGlobals());

test("asks for the exact place as it is now", async () => {
  const coords = { latitude: 52.5, longitude: 13.4, accuracy: 8 } as GeolocationCoordinates;
  answerWith((succeed, _, options) => {
    // Runs inside the promise's executor, so a mismatch throws there and rejects the request.
    expect(options).toEqual({ enableHighAccuracy: true, timeout: 15_000, maximumAge: 0 });
    succeed({ coords } as GeolocationPosition);
  });
  expect(await requestCurrentLocation()).toEqual({ lat: 52.5, lon: 13.4, accuracyM: 8 });
});

test.each([
  [1, "Vantro isn't allowed"],
  [2, "Your location couldn't be found."],
  [3, "Your location took too long to find."],
])("the browser's error %i reads %s", async (code, text) => {
  answerWith((_, fail) => fail?.({ code } as GeolocationPositionError));
  // A string given to toThrow has to be only a part of the message, so the first row can stop
  // early.
  await expect(requestCurrentLocation()).rejects.toThrow(text);
});

test("says when the browser knows no places", async () => {
  answerWith(null);
  await expect(requestCurrentLocation()).rejects.toThrow("This computer can't share a location.");
});

test.each([
  ["denied", false],
  ["prompt", true],
])("where the answer is %s, sharing a place is offered: %s", async (state, isPossible) => {
  vi.stubGlobal("navigator", { geolocation: {}, permissions: { query: async () => ({ state }) } });
  expect(await isLocationPossible()).toBe(isPossible);
});
