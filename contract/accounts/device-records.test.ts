/*
 * Shows that the status alone picks the form of a pairing: an approved one needs its sealed
 * members, the same object marked pending loses them, and an unlisted status is refused.
 */
import * as v from "valibot";
import { expect, it } from "vitest";
import { PairingStatus } from "./device-records";

it("reads a pairing by its status", () => {
  const approved = {
    status: "approved",
    username: "ada",
    identityKey: "i",
    certificate: "c",
    sealedIdentity: "s",
    sealedEnc: "e",
  };
  expect(v.parse(PairingStatus, approved)).toStrictEqual(approved);
  expect(v.is(PairingStatus, { ...approved, sealedEnc: undefined })).toBe(false);
  expect(v.parse(PairingStatus, { ...approved, status: "pending" })).toStrictEqual({ status: "pending" });
  expect(v.is(PairingStatus, { status: "refused" })).toBe(false);
});
