/** Whoever knows nothing of a person but the address, and never stops trying. */
import { expect, test } from "vitest";
import { type Reply, request } from "../testing/client";
import { expectOk, mailedCode, newPerson, type Person, proof, signIn } from "../testing/people";
import { serviceForFile } from "../testing/running";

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
  await expectOk(post("/v2/auth/password/reset", { email, code, newPassword }));
  // Nobody types a password before the next guesses come.
  await besiege(email);
  return signIn(service, { name: "Hers", email, password: newPassword });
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
      await expectOk(post("/v2/auth/recover/complete", { ticket, code, newPassword }));
      await besiege(newEmail);
      return signIn(service, { name, email: newEmail, password: newPassword });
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

test("an address can be registered by its owner, whoever else does so all the time", async () => {
  const vera = { name: "Vera", email: "vera@example.test", password: "Vera likes long walks" };
  await expectOk(post("/v2/auth/register", vera));
  const digits = mailedCode(service, vera.email);
  await besiege(vera.email);
  await expectOk(post("/v2/auth/email/verify", { ...vera, code: digits }));
  await besiege(vera.email);
  expect((await signIn(service, vera)).status).toBe(200);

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
