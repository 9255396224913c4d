/** Whoever has found out a password, and has neither the person's mails nor a device of theirs. */
import { once } from "node:events";
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { WebSocket } from "ws";
import { MINUTE_MS } from "../../contract/time/durations";
import { request } from "../testing/client";
import { expectOk, mailedCode, newPerson, signIn } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, post } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const { channels } = await newCommunity(service, ada);
const { accessToken } = await expectOk(signIn(service, ada));

/** All that is asked for without a body, which would be looked at first. */
function readableRoutes(): string[] {
  const folder = join(import.meta.dirname, "..");
  const files = readdirSync(folder, { recursive: true, encoding: "utf8" });
  const sources = files.filter((file) => /(?<!\.test)\.ts$/.test(file) && !file.startsWith("testing"));
  const texts = sources.map((file) => readFileSync(join(folder, file), "utf8"));
  const names = texts.flatMap((text) => text.match(/(?<=^ +")(?:GET|DELETE) \/v[^"]+(?=": )/gm) ?? []);
  return names.filter((name) => !name.startsWith("GET /v2/bot/"));
}

test("nothing of the account, its messages or its communities can be read or removed", async () => {
  const routes = readableRoutes();
  expect(routes.length).toBeGreaterThan(150);
  const open: string[] = [];
  for (const route of routes) {
    const path = route.replaceAll(/:\w+/g, "x");
    const [stranger, thief] = [
      await request(service.origin, path).catch(() => null),
      await request(service.origin, path, null, accessToken).catch(() => null),
    ];
    if (stranger?.code === "unauthorized" && thief?.code !== "device_required") open.push(route);
  }
  expect(open).toEqual(["GET /v2/account/key-backup"]);
});

test("nothing is written or heard", async () => {
  const thief = { ...ada, token: accessToken };
  expect((await post(service, thief, channels.general ?? "", "It's me")).code).toBe("device_required");
  const socket = new WebSocket(`${service.origin.replace("http", "ws")}/v1/ws`);
  socket.on("open", () => socket.send(JSON.stringify({ t: "auth", token: accessToken })));
  const [reason] = await once(socket, "close");
  expect(reason).toBe(4401);
});

test("the owner opens her messages on a new device, however often others ask for codes and guess", async () => {
  const sealed = { salt: "c2FsdA==", nonce: "bm9uY2U=", ciphertext: "c2VlZA==" };
  const backup = { version: 1, iterations: 600_000, ...sealed, identityKey: ada.identityKey };
  await ask(service, ada, "PUT /v2/account/key-backup", { password: ada.password, backup });
  const start = "POST /v2/account/key-backup/unlock/start";
  const unlock = "POST /v2/account/key-backup/unlock";
  const newSession = async () => ({ token: (await expectOk(signIn(service, ada))).accessToken });
  const own = await newSession();
  await ask(service, own, start, {});
  const code = mailedCode(service, ada.email);

  // Six digits can be guessed in the end, so there is one for all sessions, too.
  let sent = 1;
  for (let session = 0; session < 45; session++) {
    const { token } = await newSession();
    for (let count = 0; count < 6; count++) {
      const { status } = await request(service.origin, start, {}, token);
      if (status === 200) sent++;
      await request(service.origin, unlock, { code: "no code" }, token);
    }
  }
  expect(sent).toBe(10);
  expect(await ask(service, own, unlock, { code })).toEqual(backup);
  await service.pass(15 * MINUTE_MS);
  await ask(service, await newSession(), start, {});
});
