import { once } from "node:events";
import { request as httpRequest } from "node:http";
import { expect, test } from "vitest";
import { WebSocket } from "ws";
import { request } from "../testing/client";
import { expectOk, mailedCode, newPerson, proof, signIn, signUp } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { secondDevice } from "../testing/talk";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

const service = await serviceForFile();

const post = (path: string, body: object, token?: string) =>
  request(service.origin, `POST ${path}`, body, token);
const get = (path: string, token?: string) => request(service.origin, `GET ${path}`, null, token);

function connect(token: string): WebSocket {
  const socket = new WebSocket(`${service.origin.replace("http", "ws")}/v1/ws`);
  socket.on("open", () => socket.send(JSON.stringify({ t: "auth", token })));
  return socket;
}

const nextFrame = (socket: WebSocket) =>
  new Promise((resolve) => socket.once("message", (data) => resolve(JSON.parse(String(data)))));

test("an account signs in only once its address is confirmed", async () => {
  const ida = { name: "Ida", email: "ida@example.test", password: "a quiet morning" };
  await expectOk(post("/v2/auth/register", ida));
  expect((await signIn(service, ida)).code).toBe("email_unverified");

  const code = mailedCode(service, ida.email);
  const wrong = code === "000000" ? "000001" : "000000";
  expect((await post("/v2/auth/email/verify", { ...ida, code: wrong })).code).toBe("invalid_code");
  await service.pass(16 * MINUTE);
  expect((await post("/v2/auth/email/verify", { ...ida, code })).code).toBe("invalid_code");

  await expectOk(post("/v2/auth/email/resend", { email: ida.email }));
  const verified = await post("/v2/auth/email/verify", { ...ida, code: mailedCode(service, ida.email) });
  expect(verified.body).toMatchObject({ verified: true });
  const grant = await expectOk(signIn(service, { ...ida, email: " IDA@Example.test " }));
  expect(grant.account).toMatchObject({ email: ida.email, name: "Ida", identity: null });
  expect(grant.session.deviceId).toBeNull();
});

test("a confirmation whose answer was lost can be repeated, and asking for another code says what to do", async () => {
  const ina = { name: "Ina", email: "ina@example.test", password: "a quiet morning" };
  await expectOk(post("/v2/auth/register", ina));
  const confirm = () => post("/v2/auth/email/verify", { ...ina, code });
  const code = mailedCode(service, ina.email);
  service.trouble({ kind: "cut", path: "/v2/auth/email/verify" });
  await expect(confirm()).rejects.toThrow();
  expect((await confirm()).body).toMatchObject({ verified: true });

  await expectOk(post("/v2/auth/email/resend", { email: ina.email }));
  expect(service.mails.at(-1)).toMatchObject({ to: ina.email, code: null });
});

test("registering a taken address tells the owner, not the caller", async () => {
  const owner = await signUp(service, "Owen");
  const again = await post("/v2/auth/register", { ...owner, password: "somebody else's" });
  expect(again.body).toEqual({ ok: true });
  expect(service.mails.at(-1)).toMatchObject({ to: owner.email, code: null });
  expect((await signIn(service, owner)).status).toBe(200);
});

test("an address isn't confirmed with the password of somebody who registers it at that moment", async () => {
  const owner = { name: "Olli", email: "olli@example.test", password: "the owner's password" };
  const thief = { ...owner, password: "the thief's own one" };
  await expectOk(post("/v2/auth/register", owner));
  const code = mailedCode(service, owner.email);
  await Promise.all([post("/v2/auth/register", thief), post("/v2/auth/email/verify", { ...owner, code })]);
  expect((await signIn(service, thief)).status).not.toBe(200);
});

test("an account that waits for its address gets a code with each sign-in, and all of them are good", async () => {
  const person = { name: "Mo", email: "mo@example.test", password: "a quiet morning" };
  const mails = () => service.mails.filter(({ to }) => to === person.email);
  await expectOk(post("/v2/auth/register", person));
  for (let count = 0; count < 6; count++) await signIn(service, person);
  expect(mails()).toHaveLength(5);
  await expectOk(post("/v2/auth/email/verify", { ...person, code: mails()[0]?.code }));
  expect((await signIn(service, person)).status).toBe(200);
});

test("tokens rotate: once the new ones are used, spent ones are refused, and so are expired ones", async () => {
  const { grant: first } = await newPerson(service, "Rita");
  const second = await expectOk(post("/v2/auth/refresh", { refreshToken: first.refreshToken }));
  expect(second.session.id).toBe(first.session.id);
  expect((await get("/v2/account", second.accessToken)).status).toBe(200);

  const spent = await post("/v2/auth/refresh", { refreshToken: first.refreshToken });
  expect([spent.status, spent.code]).toEqual([401, "session_ended"]);
  expect((await get("/v2/account", first.accessToken)).status).toBe(401);
  expect((await get("/v2/account", second.refreshToken)).status).toBe(401);

  await service.pass(16 * MINUTE);
  expect((await get("/v2/account", second.accessToken)).status).toBe(401);
  expect((await post("/v2/auth/refresh", { refreshToken: second.refreshToken })).status).toBe(200);
});

test("a refresh whose answers are lost can be repeated until one arrives", async () => {
  const { refreshToken } = await newPerson(service, "Lars");
  service.trouble({ kind: "cut", path: "/v2/auth/refresh", times: 2 });
  for (const _ of [1, 2]) await expect(post("/v2/auth/refresh", { refreshToken })).rejects.toThrow();
  const arrived = await expectOk(post("/v2/auth/refresh", { refreshToken }));
  const next = await expectOk(post("/v2/auth/refresh", { refreshToken: arrived.refreshToken }));
  expect((await post("/v2/auth/refresh", { refreshToken })).code).toBe("session_ended");
  expect((await get("/v2/account", next.accessToken)).status).toBe(200);
});

test("a request that was begun before the sign-out does nothing after it", async () => {
  const { token, ...person } = await newPerson(service, "Sloane");
  const { port } = new URL(service.origin);
  const type = { "content-type": "application/json" };
  const headers = { ...type, authorization: `Bearer ${token}`, expect: "100-continue" };
  const slow = httpRequest({ port, method: "PATCH", path: "/v2/account", headers });
  slow.flushHeaders();
  await once(slow, "continue");
  await expectOk(post("/v2/auth/logout", {}, token));
  slow.end('{"name":"Somebody else"}');
  const [answer] = await once(slow, "response");
  answer.resume();
  expect(answer.statusCode).toBe(401);
  expect((await expectOk(signIn(service, person))).account.name).toBe("Sloane");
});

test("nobody ends or sees somebody else's session", async () => {
  const [mia, noah] = [await newPerson(service, "Mia"), await newPerson(service, "Noah")];
  const [hers, his] = [mia.grant, noah.grant];
  const path = `/v2/account/sessions/${hers.session.id}`;
  expect((await request(service.origin, `DELETE ${path}`, null, his.accessToken)).status).toBe(404);
  const { sessions } = await expectOk(get("/v2/account/sessions", his.accessToken));
  expect(sessions).toMatchObject([{ id: his.session.id, current: true }]);

  const elsewhere = await secondDevice(service, mia);
  await expectOk(request(service.origin, `DELETE ${path}`, null, elsewhere.token));
  expect((await get("/v2/account", hers.accessToken)).status).toBe(401);
});

test("guessing is held back with a waiting time, also when the guesses come at once", async () => {
  const person = await signUp(service, "Gus");
  const guess = () => signIn(service, { ...person, password: "wrong wrong wrong" });
  const codes = (await Promise.all(Array.from({ length: 12 }, guess))).map(({ code }) => code);
  expect(codes.filter((code) => code === "invalid_credentials")).toHaveLength(10);
  const held = await signIn(service, person);
  expect([held.status, held.code]).toEqual([429, "rate_limited"]);
  expect(held.retryAfter).toBeGreaterThan(590);
  await service.pass(10 * MINUTE);
  expect((await signIn(service, person)).status).toBe(200);
});

test("a device signs its account in again, and only its own account", async () => {
  const person = await newPerson(service, "Dora");
  const { deviceId, keys } = person;
  const device = { deviceId, ...(await proof(service, "login", keys)) };
  const grant = await expectOk(signIn(service, person, { device }));
  expect(grant.session.deviceId).toBe(deviceId);

  expect((await signIn(service, person, { device })).code).toBe("invalid_nonce");
  const other = await signUp(service, "Otto");
  const borrowed = { deviceId, ...(await proof(service, "login", keys)) };
  expect((await signIn(service, other, { device: borrowed })).code).toBe("other_account");
  const forged = { ...borrowed, ...(await proof(service, "register", keys)) };
  expect((await signIn(service, person, { device: forged })).code).toBe("invalid_proof");
});

test("the socket welcomes a valid token, answers pings and closes when the session ends", async () => {
  const person = await newPerson(service, "Sana");
  const socket = connect(person.token);
  expect(await nextFrame(socket)).toEqual({ t: "hello" });
  socket.send('{"t":"ping"}');
  expect(await nextFrame(socket)).toEqual({ t: "pong" });
  const me = await expectOk(get("/v1/users/me", person.token));
  expect(me.user).toMatchObject({ id: person.userId, displayName: "Sana", online: true });

  const closed = new Promise((resolve) => socket.once("close", resolve));
  await expectOk(post("/v2/auth/logout", {}, person.token));
  expect(await closed).toBe(4401);
});

test("a new password signs out everywhere else, and deleting the account ends all of it", async () => {
  const person = await newPerson(service, "Nils");
  const { email, password, token } = person;
  const elsewhere = await expectOk(signIn(service, person));
  const change = { currentPassword: password, newPassword: "eleven grey geese" };
  expect((await post("/v2/account/password", { ...change, currentPassword: "guess" }, token)).status).toBe(
    403,
  );
  await expectOk(post("/v2/account/password", change, token));
  expect((await get("/v2/account", elsewhere.accessToken)).status).toBe(401);
  expect((await get("/v2/account", token)).status).toBe(200);

  const end = (body: object) => request(service.origin, "DELETE /v2/account", body, token);
  const goodbye = { password: change.newPassword, confirmEmail: email };
  expect((await end({ ...goodbye, confirmEmail: "else@example.test" })).code).toBe("confirm_mismatch");
  expect((await end({ ...goodbye, password })).code).toBe("invalid_credentials");
  expect((await expectOk(end(goodbye))).deleted).toBe(true);
  expect((await get("/v1/users/me", token)).status).toBe(401);
  expect((await signIn(service, { ...person, password: change.newPassword })).status).toBe(401);
});

test("accounts and sessions outlive a restart", async () => {
  const person = await newPerson(service, "Rosa");
  await service.restart();
  const { account } = await expectOk(get("/v2/account", person.token));
  expect(account.identity).toMatchObject({ userId: person.userId, identityKey: person.identityKey });
  expect((await signIn(service, person)).status).toBe(200);
});

test("a session that nobody uses for two months ends", async () => {
  const { refreshToken } = await newPerson(service, "Zoe");
  await service.pass(61 * DAY);
  expect((await post("/v2/auth/refresh", { refreshToken })).code).toBe("session_ended");
});
