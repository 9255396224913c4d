/** Whatever can't be kept: a change that fails has changed nothing, and can be made again. */
import { expect, test, vi } from "vitest";
import { totpCode } from "../accounts/two-step";
import { digest } from "../secrets";
import { type Reply, request } from "../testing/client";
import { expectOk, mailedCode, newPerson, type Person, signIn } from "../testing/people";
import { visitProvider } from "../testing/provider";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole, post, say, secondDevice } from "../testing/talk";
import { Database } from "./database";

const { run } = Database.prototype;
let database: Database | undefined;
let written = 0;
/** Counted from the beginning of the change; 0 lets everything be kept. */
let failing = 0;
vi.spyOn(Database.prototype, "run").mockImplementation(function (this: Database, sql, ...values) {
  database = this;
  if (/^(INSERT|DELETE)/.test(sql)) written += 1;
  if (failing === 0 || written < failing) return run.call(this, sql, ...values);
  // Only this one.
  failing = 0;
  throw Object.assign(new Error("database or disk is full"), { code: "SQLITE_FULL" });
});

const service = await serviceForFile();

const send = (route: string, body?: object | null, person?: Pick<Person, "token">) =>
  request(service.origin, route, body, person?.token);

/** All that the service has kept. */
function records(): unknown[] {
  const tables = database?.read("SELECT name FROM sqlite_schema WHERE type = 'table'") ?? [];
  return tables.flatMap((name) => database?.read(`SELECT record FROM "${name}" ORDER BY rowid`));
}

/** Lets one write after the other fail, until there is none left. */
async function withEachFailing(change: () => Promise<Reply>): Promise<Reply> {
  for (let place = 1; ; place++) {
    const before = records();
    written = 0;
    failing = place;
    const reply = await change();
    if (written < place) {
      failing = 0;
      return reply;
    }
    expect([place, reply.status]).toEqual([place, 507]);
    expect(records()).toEqual(before);
  }
}

const newPassword = "eleven grey geese";

const CHANGES: Readonly<Record<string, (person: Person) => Promise<() => Promise<Reply>>>> = {
  "removing a device": async (person) => {
    const { deviceId } = await secondDevice(service, person);
    return () => send(`DELETE /v1/devices/${deviceId}`, null, person);
  },
  "resetting the password": async ({ email }) => {
    await expectOk(send("POST /v2/auth/password/forgot", { email }));
    const body = { email, code: mailedCode(service, email), newPassword };
    return () => send("POST /v2/auth/password/reset", body);
  },
  "another address": async (person) => {
    const newEmail = "new.address@example.test";
    await ask(service, person, "POST /v2/account/email", { password: person.password, newEmail });
    const code = mailedCode(service, newEmail);
    return () => send("POST /v2/account/email/confirm", { code }, person);
  },
  "opening the key backup": async (person) => {
    const { password, identityKey, email } = person;
    const backup = {
      version: 1,
      iterations: 1,
      salt: "c2E=",
      nonce: "bm8=",
      ciphertext: "c2U=",
      identityKey,
    };
    await ask(service, person, "PUT /v2/account/key-backup", { password, backup });
    await ask(service, person, "POST /v2/account/key-backup/unlock/start", {});
    const code = mailedCode(service, email);
    return () => send("POST /v2/account/key-backup/unlock", { code }, person);
  },
  "signing in with a backup code": async (person) => {
    const { password } = person;
    const { secret } = await ask(service, person, "POST /v2/account/totp/setup", { password });
    const code = totpCode(secret, Date.now());
    const { backupCodes } = await ask(service, person, "POST /v2/account/totp/enable", { code });
    return () => signIn(service, person, { totpCode: backupCodes[0] });
  },
  "recovering the account": async (person) => {
    const { email, password } = person;
    const { codes } = await ask(service, person, "POST /v2/account/recovery-codes", { password });
    const newEmail = "recovered@example.test";
    const begun = await withEachFailing(() =>
      send("POST /v2/auth/recover/start", { email, code: codes[0], newEmail }),
    );
    const { ticket } = begun.body;
    const body = { ticket, code: mailedCode(service, newEmail), newPassword };
    return () => send("POST /v2/auth/recover/complete", body);
  },
  "joining with a provider": async () => {
    const verifier = "v".repeat(43);
    const start = { provider: "google", challenge: digest(verifier), platform: "android" };
    const { id, authorizeUrl } = await expectOk(send("POST /v2/auth/social/start", start));
    const { hash } = await visitProvider(authorizeUrl, { email: "gus@example.test", name: "Gus" });
    const receipt = new URLSearchParams(hash.slice(1)).get("receipt");
    return () => send("POST /v2/auth/social/complete", { id, verifier, receipt, deviceName: "Browser" });
  },
  "a reaction that gives a role": async (person) => {
    const club = await newCommunity(service, person, "Fan");
    const [fan] = club.members as [Person];
    const { id: roleId } = await newRole(service, club, "Painters", []);
    const general = club.channels.general ?? "";
    const target = await say(service, person, general, "Pick your hobby");
    const place = `/v1/orgs/${club.orgId}/channels/${general}/messages/${target}/reaction-roles`;
    await ask(service, person, `PUT ${place}`, { reactionRoles: [{ emoji: "🎨", roleId }] });
    return () => post(service, fan, general, { type: "reaction", target, emoji: "🎨" });
  },
  "the end of the account": async (person) => {
    const { password, email: confirmEmail } = person;
    return () => send("DELETE /v2/account", { password, confirmEmail }, person);
  },
};

test.for(Object.entries(CHANGES))("%s happens as a whole, or not at all", async ([name, prepare]) => {
  const person = await newPerson(service, `Per${Object.keys(CHANGES).indexOf(name)}`);
  const change = await prepare(person);
  expect((await withEachFailing(change)).status).toBe(200);
});
