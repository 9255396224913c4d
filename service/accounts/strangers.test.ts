/** Whoever knows nothing of a person but the address, and tries what they can while she comes in. */
import { expect, test } from "vitest";
import { DAY_MS, MINUTE_MS } from "../../contract/time/durations";
import { type Reply, request } from "../testing/client";
import { expectOk, mailedCode, newPerson, type Person, signIn, signUp } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { totpCode } from "./two-step";

const service = await serviceForFile();

const post = (path: string, body: object, token?: string) =>
  request(service.origin, `POST ${path}`, body, token);
const newPassword = "a brand new secret";
const resetWith = (email: string, code: string, password = newPassword) =>
  post("/v2/auth/password/reset", { email, code, newPassword: password });

async function reset({ email }: Pick<Person, "email">): Promise<Reply> {
  await expectOk(post("/v2/auth/password/forgot", { email }));
  return resetWith(email, mailedCode(service, email));
}

/** Gives how many of them were answered. */
async function guessPasswords(person: Pick<Person, "name" | "email">): Promise<number> {
  const statuses: number[] = [];
  for (let count = 0; count < 15; count++)
    statuses.push((await signIn(service, { ...person, password: "a stranger's guess" })).status);
  return statuses.filter((status) => status === 401).length;
}

test("a code in her mailbox lets her in, however many others are asked for, and whatever is guessed", async () => {
  const lisa = await signUp(service, "Lisa");
  const { email } = lisa;
  for (let minute = 0; minute < 39; minute++) {
    await guessPasswords(lisa);
    await expectOk(post("/v2/auth/password/forgot", { email }));
    await resetWith(email, "123456");
    await service.pass(MINUTE_MS);
  }
  expect((await signIn(service, lisa)).code).toBe("rate_limited");
  expect(service.mails.filter(({ to }) => to === email).length).toBeLessThan(30);
  await expectOk(resetWith(email, mailedCode(service, email)));
  expect((await signIn(service, { ...lisa, password: newPassword })).status).toBe(200);
});

test("a new password brings strangers no more guesses than they always have", async () => {
  const olga = await newPerson(service, "Olga");
  const { password: currentPassword, token } = olga;
  expect(await guessPasswords(olga)).toBe(10);
  await expectOk(post("/v2/account/password", { currentPassword, newPassword }, token));
  expect(await guessPasswords(olga)).toBe(10);
  await expectOk(reset(olga));
  expect(await guessPasswords(olga)).toBe(10);
});

test("whoever reads her mails gets no more tries for her second step with each new password", async () => {
  const tess = await newPerson(service, "Tess");
  const { secret } = await expectOk(post("/v2/account/totp/setup", tess, tess.token));
  await expectOk(post("/v2/account/totp/enable", { code: totpCode(secret, service.now()) }, tess.token));
  await service.pass(15 * DAY_MS);
  const guesses: (string | null)[] = [];
  for (let count = 0; count < 12; count++) {
    if (count % 4 === 0) await expectOk(reset(tess));
    guesses.push((await signIn(service, { ...tess, password: newPassword }, { totpCode: "000000" })).code);
  }
  expect(guesses.filter((refusal) => refusal === "totp_invalid")).toHaveLength(10);
});

test("nobody guesses the digits that confirm an address, and its owner gets it by a reset", async () => {
  const vera = { name: "Vera", email: "vera@example.test", password: "Vera likes long walks" };
  const stranger = { ...vera, password: "a stranger's own one" };
  await expectOk(post("/v2/auth/register", stranger));
  const refusals: (string | null)[] = [];
  for (let count = 0; count < 11; count++) {
    await expectOk(post("/v2/auth/email/resend", vera));
    refusals.push((await post("/v2/auth/email/verify", { ...stranger, code: "no code" })).code);
  }
  expect([refusals[9], refusals[10]]).toEqual(["invalid_code", "rate_limited"]);
  await expectOk(reset(vera));
  expect((await signIn(service, { ...vera, password: newPassword })).status).toBe(200);
  expect((await signIn(service, stranger)).status).toBe(401);
});

test("whoever sets the password again that she had forgotten keeps the key backup", async () => {
  const { email, name, password, token, identityKey } = await newPerson(service, "Kaya");
  const sealed = { salt: "c2FsdA==", nonce: "bm9uY2U=", ciphertext: "c2VlZA==" };
  const backup = { version: 1, iterations: 600_000, ...sealed, identityKey };
  await expectOk(request(service.origin, "PUT /v2/account/key-backup", { password, backup }, token));
  await expectOk(post("/v2/auth/password/forgot", { email }));
  await expectOk(resetWith(email, mailedCode(service, email), password));
  const { accessToken } = await expectOk(signIn(service, { name, email, password }));
  const kept = await expectOk(request(service.origin, "GET /v2/account/key-backup", null, accessToken));
  expect(kept).toMatchObject({ exists: true });
});
