/** The service's answers, read as the client reads them: whatever the client would drop or refuse shows here. */
import * as v from "valibot";
import { expect, test } from "vitest";
import { Account, AccountSessionInfo, SessionGrant, Workspace } from "../contract/accounts/account-records";
import { AccountDevice, PairingStart, PairingStatus } from "../contract/accounts/device-records";
import { UserProfile } from "../contract/people/people-records";
import { ServerInfo } from "../contract/server-info";
import {
  accountStanding,
  bugReports,
  signInIdentities,
  totpStatus,
} from "../src/settings/account/account-settings-api";
import { request } from "./testing/client";
import { expectOk, newPerson, signIn } from "./testing/people";
import { serviceForFile } from "./testing/running";

const service = await serviceForFile();
const person = await newPerson(service, "Cleo");

test.each([
  ["/v1/server-info", ServerInfo],
  ["/v2/account", v.object({ account: Account })],
  ["/v2/account/sessions", v.object({ sessions: v.array(AccountSessionInfo) })],
  ["/v2/workspaces", v.object({ workspaces: v.array(Workspace) })],
  ["/v1/devices", v.object({ devices: v.array(AccountDevice) })],
  ["/v1/users/me", v.object({ user: UserProfile })],
])("%s answers what the client expects", async (path, schema) => {
  const answer = await expectOk(request(service.origin, `GET ${path}`, null, person.token));
  expect(v.safeParse(schema, answer).issues).toBeUndefined();
});

test.each([accountStanding, bugReports, signInIdentities, totpStatus])("%o reads its answer", async (ask) => {
  const json = async (method: "GET", path: string, schema: v.GenericSchema) =>
    v.parse(schema, await expectOk(request(service.origin, `${method} ${path}`, null, person.token)));
  await ask({ api: { json } } as never);
});

test("a sign-in and a pairing answer what the client expects", async () => {
  const grant = v.parse(SessionGrant, await expectOk(signIn(service, person)));
  expect(grant.account.identity?.identityKey).toBe(person.identityKey);
  const { signingPublic: signingKey, encryptionPublic: encryptionKey } = person.keys;
  const body = { deviceName: "Laptop", signingKey, encryptionKey, transferKey: encryptionKey };
  const { pairingId } = v.parse(
    PairingStart,
    await expectOk(request(service.origin, "POST /v1/pairing", body)),
  );
  const status = await expectOk(request(service.origin, `GET /v1/pairing/${pairingId}`));
  expect(v.parse(PairingStatus, status)).toEqual({ status: "pending" });
});
