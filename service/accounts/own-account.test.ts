/** What signed-in people do with their own account, also when answers get lost and others are at it as well. */
import { expect, test } from "vitest";
import { digest } from "../secrets";
import { request } from "../testing/client";
import {
  expectOk,
  firstDevice,
  mailedCode,
  newPerson,
  type Person,
  proof,
  signIn,
  signUp,
} from "../testing/people";
import { visitProvider } from "../testing/provider";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, openDirect, post, say, secondDevice } from "../testing/talk";
import { totpCode } from "./two-step";

const MINUTE = 60_000;
const STEP = 30_000;

const service = await serviceForFile();

const send = (person: Pick<Person, "token">, route: string, body?: object) =>
  request(service.origin, route, body, person.token);

/** Sends it once in vain: the service does it, and its answer never arrives. */
async function lose(person: Person, route: string, body: object): Promise<void> {
  service.trouble({ kind: "cut", path: route.split(" ")[1] ?? "" });
  await expect(send(person, route, body)).rejects.toThrow();
}

/** The time as the service has it, after all that the tests have let pass. */
let passed = 0;
const pass = (milliseconds: number) => {
  passed += milliseconds;
  return service.pass(milliseconds);
};
const codeOf = (secret: string, ahead = 0) => totpCode(secret, Date.now() + passed + ahead);

async function turnOnTwoStep(person: Person) {
  const { secret } = await ask(service, person, "POST /v2/account/totp/setup", { password: person.password });
  const body = { code: codeOf(secret) };
  const { backupCodes } = await ask(service, person, "POST /v2/account/totp/enable", body);
  return { secret, backupCodes };
}

test("codes can't be guessed, not even while the owner keeps signing in", async () => {
  const person = await newPerson(service, "Tim");
  const { secret, backupCodes } = await turnOnTwoStep(person);
  const guess = async (totpCode: string) => (await signIn(service, person, { totpCode })).code;
  for (let round = 0; round < 5; round++) {
    await pass(STEP);
    expect((await signIn(service, person, { totpCode: codeOf(secret) })).status).toBe(200);
    expect([await guess("AAAA-AAAA"), await guess("000000")]).toEqual(["totp_invalid", "totp_invalid"]);
  }
  expect([await guess("AAAA-AAAB"), await guess(backupCodes[0])]).toEqual(["rate_limited", "rate_limited"]);
});

test("the password can't be guessed on a device of the account", async () => {
  const person = await newPerson(service, "Nora");
  const guess = { currentPassword: "not this one", newPassword: "nor that one here" };
  const codes = [];
  for (let count = 0; count < 11; count++)
    codes.push((await send(person, "POST /v2/account/password", guess)).code);
  expect([codes[9], codes[10]]).toEqual(["invalid_credentials", "rate_limited"]);
});

test("what a thief has begun ends with the password or the codes that they had", async () => {
  const newPassword = "eleven grey geese";
  const defences: [name: string, defend: (person: Person) => Promise<unknown>][] = [
    [
      "Rosa",
      (person) =>
        ask(service, person, "POST /v2/account/password", { currentPassword: person.password, newPassword }),
    ],
    ["Rolf", (person) => ask(service, person, "POST /v2/account/recovery-codes", person)],
    ["Ruth", (person) => ask(service, person, "POST /v2/account/recovery-codes/revoke", person)],
    [
      "Remo",
      async ({ email }) => {
        await expectOk(request(service.origin, "POST /v2/auth/password/forgot", { email }));
        const body = { email, code: mailedCode(service, email), newPassword };
        await expectOk(request(service.origin, "POST /v2/auth/password/reset", body));
      },
    ],
  ];
  for (const [name, defend] of defences) {
    const person = await newPerson(service, name);
    const { email, password } = person;
    const { codes } = await ask(service, person, "POST /v2/account/recovery-codes", { password });
    const newEmail = `thief.of.${email}`;
    const start = { email, code: codes[0], newEmail };
    const { ticket } = await expectOk(request(service.origin, "POST /v2/auth/recover/start", start));
    await defend(person);
    const complete = { ticket, code: mailedCode(service, newEmail), newPassword: "it is all mine now" };
    const { code } = await request(service.origin, "POST /v2/auth/recover/complete", complete);
    expect([name, code]).toEqual([name, "expired"]);
  }

  const person = await newPerson(service, "Rhea");
  const { email, password: currentPassword } = person;
  await expectOk(request(service.origin, "POST /v2/auth/password/forgot", { email }));
  const reset = { email, code: mailedCode(service, email), newPassword: "it is all mine now" };
  await ask(service, person, "POST /v2/account/password", { currentPassword, newPassword });
  expect((await request(service.origin, "POST /v2/auth/password/reset", reset)).code).toBe("invalid_code");
});

test("an account moves to a new address with the code that went there, and the old one hears of it", async () => {
  const person = await newPerson(service, "Emil");
  const { password, email } = person;
  const start = (newEmail: string) => send(person, "POST /v2/account/email", { password, newEmail });
  expect(
    (await send(person, "POST /v2/account/email", { password: "guess", newEmail: "a@b.test" })).status,
  ).toBe(403);
  const newEmail = "emil@new.test";
  const begun = await expectOk(start(` ${newEmail} `));
  expect(begun.email).toBe("e***@new.test");
  expect((await signIn(service, { ...person, email: newEmail })).status).toBe(401);

  const code = mailedCode(service, newEmail);
  const confirm = "POST /v2/account/email/confirm";
  const other = await secondDevice(service, person);
  expect((await send(other, confirm, { code })).code).toBe("invalid_code");
  const typed = { code: `${code.slice(0, 3)} ${code.slice(3)}` };
  await lose(person, confirm, typed);
  expect(await ask(service, person, confirm, typed)).toEqual({ email: newEmail });
  expect(service.mails.at(-1)).toMatchObject({ to: email, code: null });
  expect((await signIn(service, { ...person, email: newEmail })).status).toBe(200);
  expect((await signIn(service, person)).status).toBe(401);
});

test("nobody learns by a change of address who has an account, nor takes an address away", async () => {
  const [person, owner] = [await newPerson(service, "Enid"), await signUp(service, "Otis")];
  const start = (newEmail: string) =>
    ask(service, person, "POST /v2/account/email", { password: person.password, newEmail });
  const [free, taken] = [await start("free@example.test"), await start(owner.email)];
  expect(Object.keys(taken)).toEqual(Object.keys(free));
  expect(service.mails.at(-1)).toMatchObject({ to: owner.email, code: null });
  const late = { code: mailedCode(service, "free@example.test") };
  expect((await send(person, "POST /v2/account/email/confirm", late)).code).toBe("invalid_code");

  // The address was free when the code went out.
  await start("rita@example.test");
  const code = mailedCode(service, "rita@example.test");
  await signUp(service, "Rita");
  expect((await send(person, "POST /v2/account/email/confirm", { code })).code).toBe("email_taken");
});

async function signInWith(
  provider: string,
  email: string,
  mode: object = {},
  token?: string,
  device?: object,
) {
  const verifier = "v".repeat(43);
  const order = { provider, challenge: digest(verifier), platform: "android", ...mode };
  const { id, authorizeUrl } = await expectOk(
    request(service.origin, "POST /v2/auth/social/start", order, token),
  );
  const { hash } = await visitProvider(authorizeUrl, { email, name: "Gus" });
  const receipt = new URLSearchParams(hash.slice(1)).get("receipt");
  const body = { id, verifier, receipt, deviceName: "Browser", device };
  return expectOk(request(service.origin, "POST /v2/auth/social/complete", body, token));
}

test("a provider is disconnected by the owner alone, and never as the last way in", async () => {
  const email = "gus@example.test";
  const { grant } = await signInWith("google", email);
  const person = { token: grant.accessToken };
  await firstDevice(service, person.token);
  const disconnect = (provider: string) => send(person, `DELETE /v2/account/identities/${provider}`, {});
  expect((await disconnect("google")).code).toBe("last_method");

  await signInWith("discord", email, { mode: "link" }, person.token);
  const elsewhere = await signInWith("google", email);
  service.trouble({ kind: "cut", path: "/v2/account/identities/google" });
  await expect(disconnect("google")).rejects.toThrow();
  await pass(6 * MINUTE);
  // The session is no proof any more, but there is nothing left to do either.
  expect((await disconnect("google")).status).toBe(200);
  expect((await send({ token: elsewhere.grant.accessToken }, "GET /v2/account")).status).toBe(401);
  expect((await disconnect("discord")).code).toBe("invalid_credentials");
});

test("a deletion whose answer was lost is confirmed, and the other devices learn what to do", async () => {
  const person = await newPerson(service, "Dele");
  const { password, email: confirmEmail } = person;
  const elsewhere = await expectOk(signIn(service, person));
  await lose(person, "DELETE /v2/account", { password, confirmEmail });
  const again = await ask(service, person, "DELETE /v2/account", { password, confirmEmail });
  expect(again.deleted).toBe(true);
  const { refreshToken } = elsewhere;
  const refused = await request(service.origin, "POST /v2/auth/refresh", { refreshToken });
  expect([refused.status, refused.code]).toEqual([401, "account_disabled"]);
  // Also one whose session had ended before, and that comes back with the password.
  const device = { deviceId: person.deviceId, ...(await proof(service, "login", person.keys)) };
  const back = await signIn(service, person, { device });
  expect([back.status, back.code]).toEqual([401, "account_disabled"]);
  // The address is free again, and its next owner has nothing of the last one.
  const next = await newPerson(service, "Dele");
  expect(next.userId).not.toBe(person.userId);
});

test("an account without a password is deleted by whoever has just signed in", async () => {
  const { grant } = await signInWith("google", "hilda@example.test");
  const { deviceId, keys } = await firstDevice(service, grant.accessToken);
  const end = (token: string) =>
    send({ token }, "DELETE /v2/account", { password: "", confirmEmail: "hilda@example.test" });
  await pass(6 * MINUTE);
  expect((await end(grant.accessToken)).code).toBe("sign_in_again");
  const device = { deviceId, ...(await proof(service, "login", keys)) };
  const again = await signInWith("google", "hilda@example.test", {}, undefined, device);
  expect((await end(again.grant.accessToken)).body.deleted).toBe(true);
});

test("who owns a community alone is told which, and nothing is deleted", async () => {
  const ada = await newPerson(service, "Ada");
  await newCommunity(service, ada, "Bo");
  const body = { password: ada.password, confirmEmail: ada.email };
  const refused = await send(ada, "DELETE /v2/account", body);
  expect(refused.code).toBe("owns_workspaces");
  expect(refused.body.error.details).toEqual({ workspaces: [{ name: "Makers" }] });
  await ask(service, ada, "GET /v1/users/me");
});

test("others keep what they were told, by an account that is no more", async () => {
  const [ben, ada] = [await newPerson(service, "Ben"), await newPerson(service, "Alba")];
  const talk = await openDirect(service, ada, ben);
  await say(service, ada, talk, "Goodbye");
  await ask(service, ada, "DELETE /v2/account", { password: ada.password, confirmEmail: ada.email });

  const { conversation } = await ask(service, ben, `GET /v1/conversations/${talk}`);
  const gone = { id: ada.userId, displayName: "Deleted account" };
  expect(conversation).toMatchObject({ canPost: false, members: [{ id: ben.userId }, gone] });
  expect((await ask(service, ben, `GET /v1/users/${ada.userId}`)).user).toMatchObject(gone);
  const { messages } = await ask(service, ben, `GET /v2/conversations/${talk}/messages?limit=60`);
  expect(messages).toMatchObject([{ senderUserId: ada.userId, payload: { text: "Goodbye" } }]);
  expect((await post(service, ben, talk, "Are you there?")).status).toBe(403);

  // With the last of the two goes the talk.
  await ask(service, ben, "DELETE /v2/account", { password: ben.password, confirmEmail: ben.email });
});
