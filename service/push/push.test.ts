/*
 * Registers and removes a push token over HTTP and checks who is turned away: a request without a
 * session, an empty token, and a session that has no device yet.
 */
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { expectOk, newPerson, signIn } from "../testing/people";
import { serviceForFile } from "../testing/running";

const service = await serviceForFile();

test("only a device that belongs to the account is registered for push messages", async () => {
  const person = await newPerson(service, "Ada");
  const put = (session: string | undefined, pushToken: string) =>
    request(service.origin, "PUT /v1/devices/current/fcm", { token: pushToken }, session);
  expect((await put(person.token, "push-token")).status).toBe(200);
  expect((await put(person.token, "")).status).toBe(400);
  expect((await put(undefined, "push-token")).status).toBe(401);
  // Signing in again gives a token whose session isn't tied to a device, and a registration is
  // kept under the device's id.
  const unfinished = await expectOk(signIn(service, person));
  const refused = await put(unfinished.accessToken, "push-token");
  expect([refused.status, refused.body.error.code]).toEqual([403, "device_required"]);
  const taken = await request(service.origin, "DELETE /v1/devices/current/fcm", undefined, person.token);
  expect(taken.status).toBe(200);
});
