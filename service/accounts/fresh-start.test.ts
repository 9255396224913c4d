/** Somebody has none of the account's keys any more, and begins afresh under the same account. */
import { expect, test, vi } from "vitest";
import { DAY_MS, HOUR_MS } from "../../contract/time/durations";
import { digest } from "../secrets";
import { Authenticator } from "../testing/authenticator";
import { request } from "../testing/client";
import { askToBeginAfresh, beginAfresh, resetPassword } from "../testing/fresh-start";
import {
  expectOk,
  firstDevice,
  mailedCode,
  newPerson,
  nextDevice,
  type Person,
  passTime,
  proof,
  signIn,
} from "../testing/people";
import { visitProvider } from "../testing/provider";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, openDirect, say, secondDevice } from "../testing/talk";
import { totpCode } from "./two-step";

const ORIGIN = "http://localhost:4173";

const service = await serviceForFile({ webOrigins: [ORIGIN] });

const post = (path: string, body: object, token?: string) =>
  request(service.origin, `POST ${path}`, body, token);

const reset = (person: Person) => resetPassword(service, person);
const begin = (person: Person, token: string) => askToBeginAfresh(service, person, token);
const signInHere = async (person: Person) => (await expectOk(signIn(service, person))).accessToken as string;
const signOut = (person: Person) => ask(service, person, `DELETE /v1/devices/${person.deviceId}`);
const deviceOf = async ({ deviceId, keys }: Person) => ({
  device: { deviceId, ...(await proof(service, "login", keys)) },
});

test.each<[string, string, (person: Person) => Promise<unknown>]>([
  ["was signed out", "granted", signOut],
  ["is there", "waits", async () => {}],
  ["was used two months ago", "waits", () => service.pass(59 * DAY_MS)],
  ["wasn't used for longer", "granted", () => service.pass(61 * DAY_MS)],
])("whether somebody waits whose other device %s: %s", async (_, state, happens) => {
  const person = await newPerson(service, `Pia${Math.random().toString(36).slice(2, 8)}`);
  await happens(person);
  const answer = await begin(person, await reset(person));
  expect(answer.state).toBe(state);
  if (state === "waits") expect(answer.devices).toEqual(["Browser"]);
});

test("a stolen computer can't keep its owner out without the new password", async () => {
  const person = await newPerson(service, "Rolf");
  const { password } = person;
  const { from } = await begin(person, await reset(person));
  expect((await signIn(service, { ...person, password }, await deviceOf(person))).status).toBe(401);
  await service.pass(DAY_MS - HOUR_MS);
  expect(await begin(person, await signInHere(person))).toMatchObject({ state: "waits", from });
  await service.pass(HOUR_MS);
  const token = await signInHere(person);
  expect(await begin(person, token)).toEqual({ state: "granted" });
  await firstDevice(service, token);
  expect((await signIn(service, person, await deviceOf(person))).code).toBe("keys_replaced");
});

test("whoever has read a mailbox for a minute can't keep the account from its owner", async () => {
  const person = await newPerson(service, "Nina");
  const { email } = person;
  await signOut(person);
  const thief = await beginAfresh(service, person);
  const subject = expect.stringMatching(/began afresh.*I forgot my password/);
  expect(service.mails.at(-1)).toEqual({ to: email, subject, code: null });

  const { password } = thief;
  const newEmail = "thief@example.test";
  const signInByPasskey = await newPasskey(thief.token);
  await connectProvider(thief.token, newEmail);
  const { codes } = await ask(service, thief, "POST /v2/account/recovery-codes", { password });
  const moveByCode = () => post("/v2/auth/recover/start", { email, code: codes[0], newEmail });
  const refused = await post("/v2/account/email", { password, newEmail }, thief.token);
  expect([refused.code, (await moveByCode()).code]).toEqual(["address_stays", "address_stays"]);
  const { secret } = await ask(service, thief, "POST /v2/account/totp/setup", { password });
  await ask(service, thief, "POST /v2/account/totp/enable", { code: totpCode(secret, service.now()) });

  await service.pass(7 * DAY_MS - HOUR_MS);
  expect((await begin(person, await reset(person))).state).toBe("waits");
  await expect(signInByPasskey()).rejects.toThrow("unknown_passkey");
  await service.pass(DAY_MS);
  expect((await moveByCode()).code).toBe("invalid_recovery_code");
  const token = await signInHere(person);
  expect(await begin(person, token)).toEqual({ state: "granted" });
  const owner = { ...person, token, ...(await firstDevice(service, token)) };
  expect(owner.userId).toBe(person.userId);
  expect((await ask(service, owner, "GET /v2/account/identities")).identities).toEqual([]);

  const { emailStaysUntil } = (await ask(service, owner, "GET /v2/account")).account;
  await passTime(service, emailStaysUntil - service.now(), owner);
  await ask(service, owner, "POST /v2/account/email", {
    password: owner.password,
    newEmail: "nina@new.test",
  });
});

test("recovery codes from before somebody began afresh move the account at once", async () => {
  const person = await newPerson(service, "Yara");
  const { email, password } = person;
  const { codes } = await ask(service, person, "POST /v2/account/recovery-codes", { password });
  await signOut(person);
  await beginAfresh(service, person);
  const newEmail = "yara@new.test";
  const { ticket } = await expectOk(post("/v2/auth/recover/start", { email, code: codes[0], newEmail }));
  const complete = { ticket, code: mailedCode(service, newEmail), newPassword: "a brand new secret" };
  expect(await expectOk(post("/v2/auth/recover/complete", complete))).toEqual({
    email: newEmail,
    remainingCodes: codes.length - 1,
  });
});

test("a thief gets no further by beginning afresh twice", async () => {
  const person = await newPerson(service, "Vera");
  const { email } = person;
  await signOut(person);
  const thief = await beginAfresh(service, person);
  const { password } = thief;
  const { codes } = await ask(service, thief, "POST /v2/account/recovery-codes", { password });
  await signOut(thief);
  const token = await signInHere(thief);
  await begin(thief, token);
  await firstDevice(service, token);
  const move = { email, code: codes[0], newEmail: "thief@example.test" };
  expect((await post("/v2/auth/recover/start", move)).code).toBe("invalid_recovery_code");
});

test("a thief's passkey opens nothing once the owner has begun afresh", async () => {
  const person = await newPerson(service, "Quentin");
  await signOut(person);
  const thief = await beginAfresh(service, person);
  const signInByPasskey = await newPasskey(thief.token);
  // By now a new password doesn't take it along.
  await service.pass(8 * DAY_MS);

  expect((await begin(person, await reset(person))).state).toBe("waits");
  await nextDevice(service, await signInByPasskey(), thief.seed);
  await service.pass(DAY_MS);
  const token = await signInHere(person);
  expect(await begin(person, token)).toEqual({ state: "granted" });
  await firstDevice(service, token);
  await expect(nextDevice(service, await signInByPasskey(), thief.seed)).rejects.toThrow(
    "invalid_certificate",
  );
});

async function connectProvider(token: string, email: string): Promise<void> {
  const verifier = "v".repeat(43);
  const order = { provider: "google", challenge: digest(verifier), platform: "android", mode: "link" };
  const { id, authorizeUrl } = await expectOk(post("/v2/auth/social/start", order, token));
  const { hash } = await visitProvider(authorizeUrl, { email, name: "Thief" });
  const receipt = new URLSearchParams(hash.slice(1)).get("receipt");
  await expectOk(post("/v2/auth/social/complete", { id, verifier, receipt, deviceName: "Browser" }, token));
}

/** Gives what signs in with it. */
async function newPasskey(token: string): Promise<() => Promise<string>> {
  const where = { rpId: "localhost", origin: ORIGIN };
  const authenticator = new Authenticator();
  const making = await expectOk(post("/v2/account/passkeys/options", { rpId: where.rpId }, token));
  const created = authenticator.create({ challenge: making.options.challenge, ...where });
  const passkey = { challengeId: making.challengeId, response: created, name: "Key" };
  await expectOk(post("/v2/account/passkeys", passkey, token));
  return async () => {
    const { challengeId, options } = await expectOk(post("/v2/auth/passkey/options", { rpId: where.rpId }));
    const response = authenticator.get({ challenge: options.challenge, ...where });
    const body = { challengeId, response, deviceName: "Laptop" };
    return (await expectOk(post("/v2/auth/passkey/login", body))).accessToken;
  };
}

test("whoever has the mailbox for a minute waits for a day, and a new password shuts them out", async () => {
  const person = await newPerson(service, "Greta");
  const thief = await signInHere(person);
  const socket = await listen(service, person);
  const { from } = await begin(person, thief);
  await vi.waitUntil(() => socket.heard("user.updated").length > 0);
  const warnedOf = async () => (await ask(service, person, "GET /v1/users/me")).user.freshStartFrom;
  expect(await warnedOf()).toBe(from);
  expect(service.mails.at(-1)).toMatchObject({
    to: person.email,
    subject: expect.stringMatching(/new one$/),
  });

  const change = { currentPassword: person.password, newPassword: "nobody else knows this" };
  await ask(service, person, "POST /v2/account/password", change);
  expect(await warnedOf()).toBeNull();
  expect((await post("/v2/account/fresh-start/code", {}, thief)).status).toBe(401);
  await socket.close();
});

test.each<[string, (person: Person) => Promise<unknown>]>([
  [
    "signs in on a device that has the keys",
    async (person) => signIn(service, person, await deviceOf(person)),
  ],
  ["sets another password", reset],
])("who asks after somebody %s waits for a day again", async (way, happens) => {
  const person = await newPerson(service, `Olaf${way.length}`);
  await begin(person, await reset(person));
  await service.pass(DAY_MS);
  const token = await signInHere(person);
  expect(await begin(person, token)).toEqual({ state: "granted" });
  await happens(person);
  await expect(firstDevice(service, token)).rejects.toThrow();
  expect((await begin(person, await signInHere(person))).state).toBe("waits");
});

test("until the new keys are there, nothing has ended; after them, the old ones open nothing", async () => {
  const person = await newPerson(service, "Nele");
  const laptop = await secondDevice(service, person);
  await begin(person, await signInHere(person));
  await service.pass(DAY_MS);
  const token = await signInHere(person);
  expect(await begin(person, token)).toEqual({ state: "granted" });
  const { refreshToken } = person;
  const { accessToken } = await expectOk(post("/v2/auth/refresh", { refreshToken }));
  await ask(service, { token: accessToken }, "GET /v1/users/me");

  // The answer is lost, and the page begins again with other keys.
  service.trouble({ kind: "cut", path: "/v2/account/devices" });
  await expect(firstDevice(service, token)).rejects.toThrow();
  const fresh = await firstDevice(service, token);
  expect([fresh.userId, fresh.username]).toEqual([person.userId, person.username]);
  await expect(firstDevice(service, token)).rejects.toThrow("identity_exists");

  expect((await request(service.origin, "GET /v1/users/me", null, accessToken)).status).toBe(401);
  expect((await signIn(service, person, await deviceOf(laptop))).code).toBe("keys_replaced");
  expect(service.mails.findLast(({ to }) => to === person.email)?.subject).toContain("began afresh");
  expect((await begin(person, await signInHere(person))).state).toBe("waits");
});

test("whoever has the password alone gets nowhere", async () => {
  const person = await newPerson(service, "Mara");
  await signOut(person);
  const { accessToken: thief } = await expectOk(signIn(service, person));
  const { accessToken: token } = await expectOk(signIn(service, person));
  await expect(firstDevice(service, thief)).rejects.toThrow("identity_exists");
  await expectOk(post("/v2/account/fresh-start/code", {}, thief));
  expect((await post("/v2/account/fresh-start", { code: "000000" }, thief)).code).toBe("invalid_code");
  await expectOk(post("/v2/account/fresh-start/code", {}, token));
  const code = mailedCode(service, person.email);
  // Nobody else uses up her codes, or her tries.
  for (let count = 0; count < 6; count++) {
    await post("/v2/account/fresh-start/code", {}, thief);
    await post("/v2/account/fresh-start", { code: "000000" }, thief);
  }
  expect((await post("/v2/account/fresh-start", { code }, thief)).code).toBe("invalid_code");
  // What the owner is given is hers, also when she goes away before anybody has used the new keys.
  expect(await expectOk(post("/v2/account/fresh-start", { code }, token))).toEqual({ state: "granted" });
  expect(await begin(person, token)).toEqual({ state: "granted" });
  await expect(firstDevice(service, thief)).rejects.toThrow("identity_exists");
  service.trouble({ kind: "cut", path: "/v2/account/devices" });
  await expect(firstDevice(service, token)).rejects.toThrow();
  const again = await expectOk(signIn(service, person));
  expect(again.account.identity.userId).toBe(person.userId);
  await expect(firstDevice(service, again.accessToken)).rejects.toThrow("identity_exists");
});

test("a lost answer to the code is given again", async () => {
  const person = await newPerson(service, "Lars");
  await signOut(person);
  const token = await reset(person);
  await expectOk(post("/v2/account/fresh-start/code", {}, token));
  const code = mailedCode(service, person.email);
  service.trouble({ kind: "cut", path: "/v2/account/fresh-start" });
  await expect(post("/v2/account/fresh-start", { code }, token)).rejects.toThrow();
  expect(await expectOk(post("/v2/account/fresh-start", { code }, token))).toEqual({ state: "granted" });
});

test("older messages stay closed on every road, and what newcomers read stays open", async () => {
  const [ada, ben] = [await newPerson(service, "Ada"), await newPerson(service, "Ben")];
  const { orgId, channels, members } = await newCommunity(service, ben, "Cleo");
  const [cleo = ben] = members;
  await ask(service, ben, `POST /v1/orgs/${orgId}/members`, { userIds: [ada.userId] });
  const { channel: backstage } = await ask(service, ben, `POST /v1/orgs/${orgId}/channels`, {
    name: "backstage",
    kind: "PRIVATE",
  });
  await ask(service, ben, `PUT /v1/conversations/${backstage.id}/members/${ada.userId}`, {});
  const direct = await openDirect(service, ada, ben);
  await say(service, ada, direct, "Hello Ben");
  const { conversation: group } = await ask(service, ada, "POST /v1/conversations/group", {
    name: "Us",
    memberIds: [ben.userId, cleo.userId],
  });
  const general = channels.general ?? "";
  const places = { direct, group: group.id, backstage: backstage.id, general };
  const said = new Map<string, string>();
  for (const id of Object.values(places)) {
    const root = await say(service, ben, id, "The old quince");
    said.set(id, root);
    await say(service, ben, id, { type: "text", text: "Another old quince", threadRoot: root });
    await say(service, ben, id, { type: "pin", target: root, pinned: true });
  }
  await ask(service, ada, "POST /v1/reminders", {
    id: `later_${"a".repeat(32)}`,
    sealed: "A".repeat(60),
    dueAt: Date.now() + 100 * DAY_MS,
    timeZone: "UTC",
  });
  const tag = "a".repeat(43);
  const items = [{ tag, conv: tag, ts: 1, body: "c2VhbGVk" }];
  await ask(service, ada, "PUT /v1/history/items", { items });

  await signOut(ada);
  const fresh = await beginAfresh(service, ada);
  const socket = await listen(service, fresh);
  // An edit brings the whole text along.
  for (const [id, target] of said) {
    await say(service, ben, id, { type: "edit", target, text: "The edited old quince" });
  }
  const openTo = async ({ token }: Pick<Person, "token">, id: string) => {
    const collection = `GET /v2/conversations/${id}/message-collections?kind=`;
    const roads = {
      page: `GET /v2/conversations/${id}/messages`,
      around: `GET /v2/conversations/${id}/messages?around=${said.get(id)}`,
      main: `${collection}main`,
      pins: `${collection}pins`,
      thread: `${collection}thread&root=${said.get(id)}`,
      threads: `${collection}threads`,
      search: `GET /v2/messages/search?q=quince&conversationId=${id}`,
      "search everywhere": "GET /v2/messages/search?q=quince",
      summary: "GET /v2/messages/summary",
    };
    const open: string[] = [];
    for (const [name, road] of Object.entries(roads)) {
      const { body } = await request(service.origin, road, null, token);
      const told = [...(body.conversations ?? body.messages ?? []), ...(body.context ?? [])];
      const here = told.filter(({ conversationId }) => conversationId === id);
      if (JSON.stringify(here).includes("quince")) open.push(name);
    }
    return open;
  };
  const everyRoad = await openTo(ben, direct);
  expect(everyRoad).toHaveLength(9);
  const closed = [direct, group.id, backstage.id];
  for (const id of closed) expect(await openTo(fresh, id)).toEqual([]);
  expect(await openTo(fresh, general)).toEqual(everyRoad);
  expect((await ask(service, fresh, "GET /v1/reminders")).reminders).toEqual([]);
  expect((await ask(service, fresh, "GET /v1/history/items")).items).toEqual([]);

  // Of what came over the socket, only the edit in the open channel has the words.
  await say(service, ben, direct, "A new day");
  await vi.waitUntil(() => JSON.stringify(socket.heard("queue")).includes("A new day"));
  const heard = (await socket.drain()).filter((item) => JSON.stringify(item).includes("quince"));
  expect(heard.map(({ conversationId }) => conversationId)).toEqual([general]);
  await socket.close();
  const { conversations } = await ask(service, fresh, "GET /v2/messages/summary");
  type Place = { conversationId: string; unread: number };
  const unreadIn = (id: string) => conversations.find((place: Place) => place.conversationId === id)?.unread;
  expect(closed.map(unreadIn)).toEqual([1, 0, 0]);

  // Nor by leaving and coming back, nor by letting in a second account of one's own.
  const eve = await newPerson(service, "Eve");
  await ask(service, fresh, `PUT /v1/conversations/${group.id}/members/${eve.userId}`, {});
  expect(await openTo(eve, group.id)).toEqual([]);
  await ask(service, fresh, `DELETE /v1/conversations/${backstage.id}/members/${ada.userId}`);
  await ask(service, ben, `PUT /v1/conversations/${backstage.id}/members/${ada.userId}`, {});
  expect(await openTo(fresh, backstage.id)).toEqual([]);
});
