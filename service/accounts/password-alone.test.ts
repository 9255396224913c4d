/** Whoever has found out a password, and has neither the person's mails nor a device of theirs. */
import { once } from "node:events";
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { WebSocket } from "ws";
import { request } from "../testing/client";
import { expectOk, newPerson, signIn } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { newCommunity, post } from "../testing/talk";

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
