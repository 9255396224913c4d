/** Whoever knows nothing of a person but the address, and never stops trying. */
import { expect, test } from "vitest";
import { DAY_MS } from "../../contract/time/durations";
import { type Reply, request } from "../testing/client";
import { expectOk, mailedCode, newPerson, type Person, proof, signIn } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { totpCode } from "./two-step";

const MINUTE = 60_000;
const service = await serviceForFile();
const mallory = await newPerson(service, "Mallory");

const post = (path: string, body: object, token?: string) =>
  request(service.origin, `POST ${path}`, body, token);
const mailsTo = (address: string) => service.mails.filter(({ to }) => to === address);

/** More of everything than is let through, and in less time than she needs to type. */
async function besiege(email: string): Promise<void> {
  const [password, newPassword] = ["a stranger's guess", "a stranger's own one"];
  const proofOfOther = { deviceId: mallory.deviceId, ...(await proof(service, "login", mallory.keys)) };
  await signIn(service, { name: "X", email, password }, { device: proofOfOther });
  for (let count = 0; count < 25; count++) {
    await signIn(service, { name: "X", email, password: "not even registered" });
    await post("/v2/auth/password/forgot", { email });
    await post("/v2/auth/password/reset", { email, code: "123456", newPassword });
    await post("/v2/auth/recover/start", { email, code: "AAAA-AAAA-AAAA", newEmail: "x@example.test" });
    await post("/v2/auth/register", { name: "X", email, password });
    await post("/v2/auth/email/resend", { email });
    await post("/v2/auth/email/verify", { email, password, code: "123456" });
    await post("/v2/account/email", { password: mallory.password, newEmail: email }, mallory.token);
  }
}

async function reset(email: string, code: string, newPassword: string): Promise<Reply> {
  const { ownerProof } = await expectOk(post("/v2/auth/password/reset", { email, code, newPassword }));
  // Nobody types a password before the next guesses come.
  await besiege(email);
  return signIn(service, { name: "Hers", email, password: newPassword }, { ownerProof });
}

const ROADS: readonly [
  string,
  (person: Person, earlier: { code: string; recovery: string }) => Promise<Reply>,
][] = [
  [
    "Dora comes in with her password on a device of hers",
    async (person) => {
      const device = { deviceId: person.deviceId, ...(await proof(service, "login", person.keys)) };
      return signIn(service, person, { device });
    },
  ],
  [
    "Nina comes in with a code that was mailed before",
    ({ email }, { code }) => reset(email, code, "a brand new secret"),
  ],
  [
    "Lisa comes in with a code that she asks for now",
    async ({ email }) => {
      await expectOk(post("/v2/auth/password/forgot", { email }));
      return reset(email, mailedCode(service, email), "a brand new secret");
    },
  ],
  [
    "Rhea comes in with a recovery code",
    async ({ email, name }, { recovery }) => {
      const [newEmail, newPassword] = ["rhea@elsewhere.test", "a brand new secret"];
      const { ticket } = await expectOk(post("/v2/auth/recover/start", { email, code: recovery, newEmail }));
      await besiege(newEmail);
      const code = mailsTo(newEmail).find(({ subject }) => subject.includes("new address"))?.code;
      const { ownerProof } = await expectOk(post("/v2/auth/recover/complete", { ticket, code, newPassword }));
      await besiege(newEmail);
      return signIn(service, { name, email: newEmail, password: newPassword }, { ownerProof });
    },
  ],
];

test.each(ROADS)("%s, whatever strangers try", async (title, comeIn) => {
  const person = await newPerson(service, title.split(" ")[0] ?? "");
  const { email, password, token } = person;
  const { codes } = await expectOk(post("/v2/account/recovery-codes", { password }, token));
  await expectOk(post("/v2/auth/password/forgot", { email }));
  const earlier = { code: mailedCode(service, email), recovery: codes[0] };
  const before = mailsTo(email).length;
  for (let round = 0; round < 3; round++) {
    await besiege(email);
    await service.pass(4 * MINUTE);
  }
  expect(mailsTo(email).length - before).toBeLessThan(20);
  expect((await comeIn(person, earlier)).status).toBe(200);
});

test("Tess comes in with a reset and her authenticator, whoever else knows the password", async () => {
  const tess = await newPerson(service, "Tess");
  const { email, password, token } = tess;
  const { secret } = await expectOk(post("/v2/account/totp/setup", { password }, token));
  await expectOk(post("/v2/account/totp/enable", { code: totpCode(secret, service.now()) }, token));
  await service.pass(15 * DAY_MS);
  const newPassword = "a brand new secret";
  await expectOk(post("/v2/auth/password/forgot", { email }));
  for (let count = 0; count < 11; count++) await signIn(service, tess, { totpCode: "000000" });
  const body = { email, code: mailedCode(service, email), newPassword };
  const { ownerProof } = await expectOk(post("/v2/auth/password/reset", body));
  const comeIn = (more: object) =>
    signIn(service, { ...tess, password: newPassword }, { ownerProof, ...more });
  await besiege(email);
  expect((await comeIn({})).code).toBe("totp_required");
  await besiege(email);
  const code = totpCode(secret, service.now());
  expect((await comeIn({ totpCode: code })).status).toBe(200);
  // The proof brings no more guesses than others have, and a new one brings no new ones.
  const guesses: (string | null)[] = [];
  for (let count = 0; count < 12; count++) {
    const again = await expectOk(post("/v2/auth/password/reset", body));
    guesses.push((await comeIn({ ownerProof: again.ownerProof, totpCode: "000000" })).code);
  }
  expect(guesses.filter((refusal) => refusal === "totp_invalid")).toHaveLength(10);
});

test("a new password brings strangers no more guesses than they always have", async () => {
  const [owner, other] = [await newPerson(service, "Olga"), await newPerson(service, "Oskar")];
  const { email, password: currentPassword, token } = owner;
  const newPassword = "a brand new secret";
  const resetOf = async (person: Person) => {
    await expectOk(post("/v2/auth/password/forgot", person));
    const code = mailedCode(service, person.email);
    return expectOk(post("/v2/auth/password/reset", { email: person.email, code, newPassword }));
  };
  const { ownerProof: foreign } = await resetOf(other);
  const roads: [string, () => Promise<unknown>][] = [
    ["changed", () => expectOk(post("/v2/account/password", { currentPassword, newPassword }, token))],
    ["reset", () => resetOf(owner)],
  ];
  for (const [road, renew] of roads) {
    await besiege(email);
    await renew();
    const statuses: number[] = [];
    for (const ownerProof of [undefined, "made up", foreign]) {
      const guess = { ...owner, password: "a stranger's guess" };
      for (let count = 0; count < 15; count++)
        statuses.push((await signIn(service, guess, { ownerProof })).status);
    }
    expect([road, statuses.filter((status) => status === 401).length]).toEqual([road, 10]);
  }
});

test("an address can be registered by its owner, whoever else does so all the time", async () => {
  const vera = { name: "Vera", email: "vera@example.test", password: "Vera likes long walks" };
  await expectOk(post("/v2/auth/register", vera));
  const digits = mailedCode(service, vera.email);
  await besiege(vera.email);
  const { ownerProof } = await expectOk(post("/v2/auth/email/verify", { ...vera, code: digits }));
  await besiege(vera.email);
  expect((await signIn(service, vera, { ownerProof })).status).toBe(200);
  // The answer may have been lost.
  expect((await signIn(service, vera, { ownerProof })).status).toBe(200);
  await service.pass(2 * MINUTE);
  expect((await signIn(service, vera, { ownerProof })).code).toBe("rate_limited");

  const late = { ...vera, email: "late@example.test" };
  await besiege(late.email);
  await expectOk(post("/v2/auth/register", late));
  const code = mailedCode(service, late.email);
  expect((await reset(late.email, code, "a brand new secret")).status).toBe(200);
  expect((await signIn(service, { ...late, password: "a stranger's guess" })).status).not.toBe(200);
});

test("whoever knows the password keeps the key backup when only strangers made her reset it", async () => {
  const { email, password, token, identityKey } = await newPerson(service, "Kaya");
  const sealed = { salt: "c2FsdA==", nonce: "bm9uY2U=", ciphertext: "c2VlZA==" };
  const backup = { version: 1, iterations: 600_000, ...sealed, identityKey };
  await expectOk(request(service.origin, "PUT /v2/account/key-backup", { password, backup }, token));
  await besiege(email);
  const { body } = await reset(email, mailedCode(service, email), password);
  const kept = await expectOk(request(service.origin, "GET /v2/account/key-backup", null, body.accessToken));
  expect(kept).toMatchObject({ exists: true });
});
