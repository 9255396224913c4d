import { createHash, randomBytes } from "node:crypto";
import { expect, test } from "vitest";
import { DAY_MS } from "../../contract/time/durations";
import { Authenticator } from "../testing/authenticator";
import { request } from "../testing/client";
import { expectOk, mailedCode, newPerson, type Person, proof, signIn, signUp } from "../testing/people";
import { type ProviderForm, visitProvider } from "../testing/provider";
import { serviceForFile, startTestService } from "../testing/running";
import { totpCode } from "./two-step";

const MINUTE = 60_000;
const ORIGIN = "http://localhost:4173";

const service = await serviceForFile({ webOrigins: [ORIGIN] });

const post = (path: string, body: object, token?: string) =>
  request(service.origin, `POST ${path}`, body, token);
const get = (path: string, token?: string) => request(service.origin, `GET ${path}`, null, token);

const backupOf = ({ identityKey }: Person) => {
  const sealed = { salt: "c2FsdA==", nonce: "bm9uY2U=", ciphertext: "c2VlZA==" };
  return { version: 1, iterations: 600_000, ...sealed, identityKey };
};

function saveBackup(person: Person, change: object = {}, password = person.password) {
  const body = { password, backup: { ...backupOf(person), ...change } };
  return request(service.origin, "PUT /v2/account/key-backup", body, person.token);
}

test("authenticator codes follow the standard's test vectors", () => {
  const secret = "GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ";
  expect(totpCode(secret, 59_000)).toBe("287082");
  expect(totpCode(secret, 1_111_111_109_000)).toBe("081804");
  expect(totpCode(secret, 20_000_000_000_000)).toBe("353130");
});

test("two-step sign-in asks for a code, takes each once, and accepts backup codes", async () => {
  const person = await newPerson(service, "Tova");
  const { password, token } = person;
  expect((await post("/v2/account/totp/setup", { password: "not this one" }, token)).status).toBe(403);
  const { secret, uri } = await expectOk(post("/v2/account/totp/setup", { password }, token));
  expect(uri).toContain(secret);
  expect((await signIn(service, person)).status).toBe(200);

  const start = Date.now();
  const code = totpCode(secret, start);
  const { backupCodes } = await expectOk(post("/v2/account/totp/enable", { code }, token));
  // Whoever else did it would keep the owner out.
  expect(service.mails.at(-1)).toMatchObject({
    to: person.email,
    subject: expect.stringContaining("Two-step"),
  });
  expect((await signIn(service, person)).code).toBe("totp_required");
  expect((await signIn(service, person, { totpCode: code })).code).toBe("totp_invalid");
  await service.pass(MINUTE);
  expect((await signIn(service, person, { totpCode: totpCode(secret, start + MINUTE) })).status).toBe(200);

  const [backupCode] = backupCodes;
  expect((await signIn(service, person, { totpCode: backupCode })).status).toBe(200);
  expect((await signIn(service, person, { totpCode: backupCode })).code).toBe("totp_invalid");
  const status = await expectOk(get("/v2/account/totp", token));
  expect(status).toMatchObject({ enabled: true, backupCodesLeft: backupCodes.length - 1 });

  const off = { password, code: backupCodes[1].toLowerCase() };
  await expectOk(post("/v2/account/totp/disable", off, token));
  expect((await signIn(service, person)).status).toBe(200);
});

test("a reset password ends every session and the key backup, and its code works once", async () => {
  const person = await newPerson(service, "Pavel");
  await expectOk(saveBackup(person));
  const { email } = person;
  await expectOk(post("/v2/auth/password/forgot", { email }));
  const reset = { email, code: mailedCode(service, email), newPassword: "a brand new secret" };
  expect((await post("/v2/auth/password/reset", { ...reset, newPassword: "short" })).code).toBe(
    "weak_password",
  );
  service.trouble({ kind: "cut", path: "/v2/auth/password/reset" });
  await expect(post("/v2/auth/password/reset", reset)).rejects.toThrow();
  await expectOk(post("/v2/auth/password/reset", reset));
  const another = { ...reset, newPassword: "yet another secret" };
  expect((await post("/v2/auth/password/reset", another)).code).toBe("invalid_code");

  expect((await get("/v2/account", person.token)).status).toBe(401);
  expect((await signIn(service, person)).code).toBe("invalid_credentials");
  const grant = await expectOk(signIn(service, { ...person, password: reset.newPassword }));
  expect(await expectOk(get("/v2/account/key-backup", grant.accessToken))).toMatchObject({ exists: false });
});

test("what was begun under the old password comes to nothing once it is reset", async () => {
  const owner = await newPerson(service, "Petra");
  const { email, password: currentPassword, token } = owner;
  await expectOk(post("/v2/auth/password/forgot", { email }));
  const reset = { email, code: mailedCode(service, email), newPassword: "a brand new secret" };
  const theft = { currentPassword, newPassword: "the thief's own one" };
  // All of them are still being checked when the new password is set.
  const [, , ...late] = await Promise.all([
    expectOk(post("/v2/auth/password/reset", reset)),
    post("/v2/account/password", theft, token),
    ...Array.from({ length: 6 }, () => signIn(service, owner)),
  ]);
  for (const { body } of late) expect((await get("/v2/account", body.accessToken)).status).toBe(401);
  expect((await signIn(service, { ...owner, password: theft.newPassword })).status).toBe(401);
  expect((await signIn(service, { ...owner, password: reset.newPassword })).status).toBe(200);
});

test("whoever forgot their password after many wrong ones is let in with the new one", async () => {
  const person = await newPerson(service, "Pia");
  const { email, password, token } = person;
  const newPassword = "a brand new secret";
  const { codes } = await expectOk(post("/v2/account/recovery-codes", { password }, token));
  const roads: [string, () => Promise<unknown>][] = [
    [
      email,
      async () => {
        await expectOk(post("/v2/auth/password/forgot", { email }));
        const code = mailedCode(service, email);
        return expectOk(post("/v2/auth/password/reset", { email, code, newPassword }));
      },
    ],
    [
      "pia@new.test",
      async () => {
        const start = { email, code: codes[0], newEmail: "pia@new.test" };
        const { ticket } = await expectOk(post("/v2/auth/recover/start", start));
        const code = mailedCode(service, "pia@new.test");
        return expectOk(post("/v2/auth/recover/complete", { ticket, code, newPassword }));
      },
    ],
  ];
  for (const [address, renew] of roads) {
    const guess = () => signIn(service, { ...person, email: address, password: "wrong wrong wrong" });
    for (let count = 0; count < 10; count++) await guess();
    expect((await guess()).code).toBe("rate_limited");
    await renew();
    expect((await signIn(service, { ...person, email: address, password: newPassword })).status).toBe(200);
  }
});

const WAYS_BACK: [string, (person: Person, recoveryCode: string) => Promise<string>][] = [
  [
    "a reset",
    async ({ email }) => {
      await expectOk(post("/v2/auth/password/forgot", { email }));
      const reset = { email, code: mailedCode(service, email), newPassword: "a brand new secret" };
      await expectOk(post("/v2/auth/password/reset", reset));
      return email;
    },
  ],
  [
    "a recovery code",
    async ({ email }, code) => {
      const newEmail = `new.${email}`;
      const { ticket } = await expectOk(post("/v2/auth/recover/start", { email, code, newEmail }));
      const complete = { ticket, code: mailedCode(service, newEmail), newPassword: "a brand new secret" };
      await expectOk(post("/v2/auth/recover/complete", complete));
      return newEmail;
    },
  ],
];

test.each(WAYS_BACK)(
  "%s gets past an intruder's second step, but not past an old one",
  async (way, goBack) => {
    for (const days of [13, 15]) {
      const person = await newPerson(service, `Nora${days}${way.length}`);
      const { email, password, token } = person;
      const { codes } = await expectOk(post("/v2/account/recovery-codes", { password }, token));
      const { secret } = await expectOk(post("/v2/account/totp/setup", { password }, token));
      await expectOk(post("/v2/account/totp/enable", { code: totpCode(secret, service.now()) }, token));
      // What to do if it wasn't her.
      expect(service.mails.at(-1)).toMatchObject({ to: email, subject: expect.stringContaining("I forgot") });
      await service.pass(days * DAY_MS);
      const address = await goBack(person, codes[0]);
      const { code } = await signIn(service, { ...person, email: address, password: "a brand new secret" });
      const isOff = service.mails.some(({ to, subject }) => to === address && subject.includes("is off"));
      expect([days, code, isOff]).toEqual([days, days < 14 ? null : "totp_required", days < 14]);
    }
  },
);

test("whoever hears that their password was changed comes back by a reset", async () => {
  const person = await newPerson(service, "Pim");
  const { email, password: currentPassword, token } = person;
  const theft = { currentPassword, newPassword: "the thief's own one" };
  await expectOk(post("/v2/account/password", theft, token));
  const subject = expect.stringMatching(/password .* was changed.*I forgot my password/);
  expect(service.mails.at(-1)).toEqual({ to: email, subject, code: null });
  await WAYS_BACK[0]?.[1](person, "");
  expect((await get("/v2/account", token)).status).toBe(401);
  expect((await signIn(service, { ...person, password: "a brand new secret" })).status).toBe(200);
});

test("with a new password, the other codes that were mailed for one end", async () => {
  const { email } = await signUp(service, "Ines");
  const codes: string[] = [];
  for (let count = 0; count < 2; count++) {
    await expectOk(post("/v2/auth/password/forgot", { email }));
    codes.push(mailedCode(service, email));
  }
  const [seen, used] = codes;
  const newPassword = "a brand new secret";
  await expectOk(post("/v2/auth/password/reset", { email, code: used, newPassword }));
  const theft = { email, code: seen, newPassword: "a thief's own secret" };
  expect((await post("/v2/auth/password/reset", theft)).code).toBe("invalid_code");
});

test("asking for a reset doesn't tell which addresses have an account, also when it is asked often", async () => {
  const { email } = await signUp(service, "Pelle");
  const ask = (address: string) => post("/v2/auth/password/forgot", { email: address });
  for (let count = 0; count < 12; count++) {
    const [known, unknown] = [await ask(email), await ask("nobody@example.test")];
    expect([known.status, known.body]).toEqual([unknown.status, unknown.body]);
  }
  expect(service.mails.some(({ to }) => to === "nobody@example.test")).toBe(false);
});

test("a recovery code moves the account to a new address", async () => {
  const person = await newPerson(service, "Rolf");
  const { email, password, token } = person;
  const { codes } = await expectOk(post("/v2/account/recovery-codes", { password }, token));
  expect(codes[0]).toMatch(/^\w{4}-\w{4}-\w{4}$/);
  expect(service.mails.at(-1)).toMatchObject({ to: email, subject: expect.stringContaining("codes") });

  const taken = (await signUp(service, "Tess")).email;
  const start = { email, code: codes[0].replaceAll("-", " "), newEmail: taken };
  expect((await post("/v2/auth/recover/start", { ...start, code: "AAAA-AAAA-AAAA" })).status).toBe(403);
  expect((await post("/v2/auth/recover/start", start)).code).toBe("email_taken");
  const newEmail = "rolf@elsewhere.test";
  service.trouble({ kind: "cut", path: "/v2/auth/recover/start" });
  await expect(post("/v2/auth/recover/start", { ...start, newEmail })).rejects.toThrow();
  const { ticket } = await expectOk(post("/v2/auth/recover/start", { ...start, newEmail }));
  const elsewhere = { ...start, newEmail: "rolf@nowhere.test" };
  expect((await post("/v2/auth/recover/start", elsewhere)).code).toBe("invalid_recovery_code");

  const complete = { ticket, code: mailedCode(service, newEmail), newPassword: "found my way back" };
  service.trouble({ kind: "cut", path: "/v2/auth/recover/complete" });
  await expect(post("/v2/auth/recover/complete", complete)).rejects.toThrow();
  const moved = await expectOk(post("/v2/auth/recover/complete", complete));
  expect(moved).toMatchObject({ email: newEmail, remainingCodes: codes.length - 1 });
  expect((await signIn(service, person)).status).toBe(401);
  expect((await signIn(service, { ...person, email: newEmail, password: complete.newPassword })).status).toBe(
    200,
  );
});

test("the key backup is released against a mailed code, to its own account", async () => {
  const [kim, eve] = [await newPerson(service, "Kim"), await newPerson(service, "Elke")];
  expect((await saveBackup(kim, {}, "not my password")).code).toBe("invalid_credentials");
  expect((await saveBackup(kim, { identityKey: eve.identityKey })).code).toBe("other_identity");
  await expectOk(saveBackup(kim));

  const start = await expectOk(post("/v2/account/key-backup/unlock/start", {}, kim.token));
  expect(start).toMatchObject({ email: kim.email, delivery: "email" });
  const code = mailedCode(service, kim.email);
  await expectOk(saveBackup(eve));
  expect((await post("/v2/account/key-backup/unlock", { code }, eve.token)).code).toBe("invalid_code");
  expect((await post("/v2/account/key-backup/unlock", {}, kim.token)).code).toBe("invalid_code");
  expect(await expectOk(post("/v2/account/key-backup/unlock", { code }, kim.token))).toEqual(backupOf(kim));
  expect((await post("/v2/account/key-backup/unlock", { code }, kim.token)).code).toBe("invalid_code");
});

test("a passkey signs in; one from another page, another key or an old challenge doesn't", async () => {
  const { token, email } = await newPerson(service, "Paula");
  const rpId = "localhost";
  const authenticator = new Authenticator();
  expect((await post("/v2/account/passkeys/options", { rpId: "evil.test" }, token)).code).toBe(
    "unknown_origin",
  );
  const making = await expectOk(post("/v2/account/passkeys/options", { rpId }, token));
  const created = authenticator.create({ challenge: making.options.challenge, rpId, origin: ORIGIN });
  const add = { challengeId: making.challengeId, response: created, name: "Laptop" };
  const { passkey } = await expectOk(post("/v2/account/passkeys", add, token));
  expect(passkey).toMatchObject({ name: "Laptop", lastUsedAt: null, synced: false });
  expect(service.mails.at(-1)).toEqual({
    to: email,
    subject: expect.stringContaining("passkey"),
    code: null,
  });

  const login = async (signer: Authenticator, origin = ORIGIN, id?: string) => {
    const { challengeId, options } = await expectOk(post("/v2/auth/passkey/options", { rpId }));
    const response = { ...signer.get({ challenge: options.challenge, rpId, origin }), ...(id ? { id } : {}) };
    const body = { challengeId, response, deviceName: "Laptop" };
    return { reply: await post("/v2/auth/passkey/login", body), body };
  };
  const { reply, body } = await login(authenticator);
  expect(reply.body.account.email).toBe(email);
  expect((await post("/v2/auth/passkey/login", body)).code).toBe("challenge_expired");
  expect((await login(authenticator, "http://localhost:9999")).reply.code).toBe("invalid_passkey");
  expect((await login(new Authenticator())).reply.code).toBe("unknown_passkey");
  const { id } = created as { id: string };
  expect((await login(new Authenticator(), ORIGIN, id)).reply.code).toBe("invalid_passkey");

  await expectOk(request(service.origin, `DELETE /v2/account/passkeys/${passkey.id}`, null, token));
  expect((await login(authenticator)).reply.code).toBe("unknown_passkey");
});

const verifier = randomBytes(32).toString("base64url");
const challenge = createHash("sha256").update(verifier).digest("base64url");

async function socialSignIn(form: ProviderForm, start: object = {}, token?: string) {
  const order = { provider: "google", challenge, platform: "android", ...start };
  const { id, authorizeUrl } = await expectOk(post("/v2/auth/social/start", order, token));
  expect(authorizeUrl).toBe(`${service.origin}/v2/auth/social/authorize/${id}`);
  const result = new URLSearchParams((await visitProvider(authorizeUrl, form)).hash.slice(1));
  expect(result.get("id")).toBe(id);
  return { result, body: { id, verifier, receipt: result.get("receipt") ?? "", deviceName: "Browser" } };
}

test("a provider's receipt signs in once, and only with the verifier", async () => {
  const greta = { email: "greta@example.test", name: "Greta" };
  const { body } = await socialSignIn(greta);
  const stolen = { ...body, verifier: randomBytes(32).toString("base64url") };
  expect((await post("/v2/auth/social/complete", stolen)).code).toBe("invalid_receipt");
  const { grant } = await expectOk(post("/v2/auth/social/complete", body));
  expect(grant.account).toMatchObject(greta);
  expect((await post("/v2/auth/social/complete", body)).code).toBe("expired");

  const again = await expectOk(post("/v2/auth/social/complete", (await socialSignIn(greta)).body));
  expect(again.grant.account.id).toBe(grant.account.id);
  const cancelled = await socialSignIn({ ...greta, decision: "cancel" });
  expect(cancelled.result.get("error")).toBe("cancelled");
});

test("a provider opens an existing account only once its owner connected it", async () => {
  const person = await newPerson(service, "Hugo");
  const form = { email: person.email, name: "Hugo" };
  const early = await socialSignIn(form);
  expect((await post("/v2/auth/social/complete", early.body)).code).toBe("email_taken");

  const accessToken = person.token;
  await service.pass(6 * MINUTE);
  const order = { provider: "google", challenge, platform: "android", mode: "link" };
  expect((await post("/v2/auth/social/start", order, accessToken)).code).toBe("invalid_credentials");
  const link = { mode: "link", password: person.password };
  const linking = await socialSignIn(form, link, accessToken);
  expect((await post("/v2/auth/social/complete", linking.body)).status).toBe(401);
  expect(await expectOk(post("/v2/auth/social/complete", linking.body, accessToken))).toEqual({
    linked: true,
  });
  expect(service.mails.at(-1)).toMatchObject({
    to: person.email,
    subject: expect.stringContaining("Google"),
  });
  const { identities } = await expectOk(get("/v2/account/identities", accessToken));
  expect(identities).toMatchObject([{ provider: "google", email: person.email }]);

  const { grant } = await expectOk(post("/v2/auth/social/complete", (await socialSignIn(form)).body));
  expect(grant.account.email).toBe(person.email);
});

test("a browser that comes back to its account with a provider gets no other account instead", async () => {
  const person = await newPerson(service, "Ilse");
  const { body } = await socialSignIn({ email: "ilse@elsewhere.test", name: "Ilse" });
  const device = { deviceId: person.deviceId, ...(await proof(service, "login", person.keys)) };
  const refused = await post("/v2/auth/social/complete", { ...body, device });
  expect([refused.status, refused.code]).toEqual([403, "not_connected"]);
  const { password } = person;
  const move = { password, newEmail: "ilse@elsewhere.test" };
  await expectOk(post("/v2/account/email", move, person.token));
  // It went to an address that is still free.
  mailedCode(service, move.newEmail);
});

test("a service that admits by invitation asks for the code on every road", async () => {
  const invited = await startTestService({ invitation: "WELCOME-1" });
  try {
    const send = (path: string, body: object) => request(invited.origin, `POST ${path}`, body);
    const info = await expectOk(request(invited.origin, "GET /v1/server-info"));
    expect(info.registration).toBe("invite");
    const person = { name: "Ivy", email: "ivy@example.test", password: "ivy on the wall" };
    expect((await send("/v2/auth/register", person)).code).toBe("invite_required");
    const guess = { ...person, inviteCode: "WELCOME-2" };
    expect((await send("/v2/auth/register", guess)).code).toBe("invalid_invite");
    expect((await send("/v2/auth/register", { ...person, inviteCode: "WELCOME-1" })).status).toBe(200);

    const order = { provider: "discord", challenge, platform: "android" };
    const { id, authorizeUrl } = await expectOk(send("/v2/auth/social/start", order));
    const { hash } = await visitProvider(authorizeUrl, { email: "jo@example.test", name: "Jo" });
    const receipt = new URLSearchParams(hash.slice(1)).get("receipt");
    const body = { id, verifier, receipt, deviceName: "Browser" };
    expect((await send("/v2/auth/social/complete", body)).code).toBe("invite_required");
    expect((await send("/v2/auth/social/complete", { ...body, inviteCode: "WELCOME-1" })).status).toBe(200);
  } finally {
    await invited.end();
  }
});
