/*
 * Checks that a number is stripped of spaces, brackets and hyphens before it is sent, and that an
 * empty answer gives null.
 */
import { expect, test } from "vitest";
import { makeEngine } from "../testing/engine";
import { findUserByPhone } from "./privacy";

test("a phone number is asked for without what people type into it", async () => {
  const engine = await makeEngine({ answers: { "GET /v1/users/by-phone": { user: null } } });
  expect(await findUserByPhone(engine, "+49 (30) 123-45")).toBeNull();
  // The plus stays and is encoded as %2B, since a bare one in a query can be read as a space.
  expect(engine.requests[0]?.route).toBe("GET /v1/users/by-phone?phone=%2B493012345");
});
