/*
 * Has each `Database.run` throw as SQLite does on a full disk, and checks what still works.
 * Reading and renewing a session have to succeed, while an upload and a message are refused with
 * 507. Then the disk gets room again and the service has to recover, even over a restart.
 */
import { expect, test, vi } from "vitest";
import { Database } from "./store/database";
import { request } from "./testing/client";
import { expectOk, newPerson, type Person } from "./testing/people";
import { serviceForFile } from "./testing/running";
import { ask, openDirect, post, say } from "./testing/talk";

const service = await serviceForFile();

const fillDisk = () =>
  vi.spyOn(Database.prototype, "run").mockImplementation(() => {
    throw Object.assign(new Error("database or disk is full"), { code: "SQLITE_FULL" });
  });

test("on a full disk everybody goes on reading, and who wants to keep something hears why that fails", async () => {
  const [ada, ben] = [await newPerson(service, "Ada"), await newPerson(service, "Ben")];
  const id = await openDirect(service, ada, ben);
  await say(service, ada, id, "Hello");
  const read = (person: Person) => ask(service, person, `GET /v2/conversations/${id}/messages`);
  // The accounts, the conversation and its message have to be written before this.
  const run = fillDisk();
  // By then each request would note that the session is in use, and the access token has expired.
  await service.pass(20 * 60_000);
  // The renewal itself runs on the full disk, and its new token serves for all that follows.
  const renewed = request(service.origin, "POST /v2/auth/refresh", { refreshToken: ben.refreshToken });
  const reader = { ...ben, token: (await expectOk(renewed)).accessToken };
  expect((await read(reader)).messages).toMatchObject([{ payload: { text: "Hello" } }]);
  // Of much that they look for there is nothing yet.
  for (const road of ["v2/messages/summary", "v1/conversations", "v1/orgs"]) {
    await ask(service, reader, `GET /${road}`);
  }

  // Shaped like a real digest: 32 bytes make 43 base64 characters and one `=`.
  const upload = { conversationId: id, size: 5, sha256: `${"a".repeat(43)}=` };
  const refused = await request(service.origin, "POST /v1/attachments/uploads", upload, reader.token);
  for (const reply of [refused, await post(service, reader, id, "Hi")]) {
    expect([reply.status, reply.code]).toEqual([507, "storage_full"]);
  }

  run.mockRestore();
  await service.pass(2 * 60_000);
  await ask(service, reader, "GET /v1/users/me");
  // The same token has to hold after the restart.
  await service.restart();
  await say(service, reader, id, "There is room again");
});
