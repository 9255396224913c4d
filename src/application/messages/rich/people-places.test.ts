/*
 * Takes contact cards, locations and forward origins through their cleaning, and cards and origins
 * on to the form that is sent. The cases sit at the limits: blank names, too many entries, the
 * edge of the globe, ids that come alone. Cleaned values are passed straight to the payload
 * functions, which shows that the two steps fit together.
 */
import { expect, test } from "vitest";
import type { ContactCard } from "../../../../contract/messages/message-payload";
import {
  contactForPayload,
  contactFromUser,
  forwardOriginForPayload,
  locationText,
  mapLinkOf,
  sanitizeContact,
  sanitizeForwardOrigin,
  sanitizeLocation,
} from "./people-places";

/**
 * Trimming leaves one blank, one repeat and six different numbers, so the limit of five has
 * something to cut.
 */
const phones = [" 1 ", "", "1", "2", "3", "4", "5", "6"];

test.each<[Partial<ContactCard>, ContactCard | null]>([
  [{ name: " " }, null],
  [{ phones }, { name: "Ben", phones: ["1", "2", "3", "4", "5"], emails: [] }],
  [
    { phones, userId: " u1 ", username: "ben@other.example" },
    { name: "Ben", phones: [], emails: [], userId: "u1", username: "ben@other.example" },
  ],
  [
    { userId: "u1", username: "b n" },
    { name: "Ben", phones: [], emails: [], userId: "u1" },
  ],
  [
    { userId: "../u1", emails: ["a@b"] },
    { name: "Ben", phones: [], emails: ["a@b"] },
  ],
])("the card %j", (given, contact) => {
  expect(sanitizeContact({ name: "Ben", phones: [], emails: [], ...given })).toEqual(contact);
});

test("a person's card only leads to the account", () => {
  // The display name is blank, so the username has to step in as the name.
  const contact = contactFromUser("u1", " ", "ben");
  expect(contact).toEqual({ name: "ben", phones: [], emails: [], userId: "u1", username: "ben" });
  expect(contact && contactForPayload(contact)).toEqual({ name: "ben", userId: "u1", username: "ben" });
});

test("a place is on the globe, and as exact as it says", () => {
  expect(sanitizeLocation({ lat: 91, lon: 0 })).toBeNull();
  expect(sanitizeLocation({ lat: Number.NaN, lon: 0 })).toBeNull();
  // The pole and the 180th meridian still count as on the globe, while an accuracy of exactly
  // 100,000 m is already dropped.
  expect(sanitizeLocation({ lat: 90, lon: -180, accuracyM: 100_000, label: " Home " })).toEqual({
    lat: 90,
    lon: -180,
    label: "Home",
  });
  // The text shows five decimals and the link six, so the latitude ends in 01 in one and in 007 in
  // the other. The 12.9 m are cut to 12, not rounded to 13.
  const place = { lat: 52.5200066, lon: -13.4, accuracyM: 12.9 };
  expect(locationText(place)).toBe("52.52001, -13.40000 · within 12 m");
  const url = new URL(mapLinkOf(place));
  expect([...url.searchParams]).toEqual([
    ["mlat", "52.520007"],
    ["mlon", "-13.400000"],
  ]);
  expect(url.hash).toBe("#map=16/52.520007/-13.400000");
});

test("a forwarded message names its origin by both ids or none", () => {
  // Still over 140 characters once its spaces are collapsed, so it has to be cut.
  const place = ` The   ${"garden ".repeat(20)}`;
  const origin = sanitizeForwardOrigin({ place, at: 5, conversationId: "c1", messageId: "m1" });
  expect(origin).toMatchObject({ at: 5, conversationId: "c1", messageId: "m1" });
  expect(origin?.place).toHaveLength(60);
  expect(origin && forwardOriginForPayload(origin)).toEqual(origin);

  const halfKnown = sanitizeForwardOrigin({ place: "Here", messageId: "m1" });
  expect(halfKnown).toEqual({ place: "Here", at: null, conversationId: null, messageId: null });
  expect(halfKnown && forwardOriginForPayload(halfKnown)).toEqual({ place: "Here" });
  expect(sanitizeForwardOrigin({ place: " \n" })).toBeNull();
});
