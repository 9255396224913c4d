import { createHash, randomBytes } from "node:crypto";
import { mkdtemp, readdir, rm } from "node:fs/promises";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, openDirect, say } from "../testing/talk";

vi.mock("./limits", () => ({ ATTACHMENT_MAX_BYTES: 5000, PART_BYTES: 1000 }));

const DAY = 24 * 60 * 60_000;

const folder = await mkdtemp(join(tmpdir(), "vantro-files-"));
vi.stubEnv("TMPDIR", folder);
afterAll(() => rm(folder, { recursive: true }));
const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");
const eve = await newPerson(service, "Eve");
const conversationId = await openDirect(service, ada, ben);

/** The names of all that the service keeps of files, complete or not. */
async function filesOnDisk(): Promise<string[]> {
  const [data = ""] = await readdir(folder);
  const entries = await readdir(join(folder, data, "files"), { recursive: true, withFileTypes: true });
  return entries.filter((entry) => entry.isFile()).map(({ name }) => name);
}

const hashOf = (bytes: Buffer) => createHash("sha256").update(bytes).digest("base64");

async function start(bytes: Buffer, into = conversationId) {
  const body = { conversationId: into, size: bytes.length, sha256: hashOf(bytes) };
  return ask(service, ada, "POST /v1/attachments/uploads", body);
}

async function put(url: string, bytes: Buffer): Promise<number> {
  return (await fetch(url, { method: "PUT", body: new Uint8Array(bytes) })).status;
}

async function putPart(uploadId: string, bytes: Buffer, n: number): Promise<number> {
  const part = bytes.subarray((n - 1) * 1000, n * 1000);
  const asked = { parts: [{ n, size: part.length, sha256: hashOf(part) }] };
  const { parts } = await ask(service, ada, `POST /v1/attachments/uploads/${uploadId}/parts`, asked);
  return put(parts[0].upload.url, part);
}

const complete = (uploadId: string) =>
  request(service.origin, `POST /v1/attachments/uploads/${uploadId}/complete`, {}, ada.token);

async function read(id: string, { token }: Person, range?: string) {
  const headers: HeadersInit = { authorization: `Bearer ${token}`, ...(range && { range }) };
  const response = await fetch(`${service.origin}/v1/attachments/${id}`, { headers });
  const bytes = Buffer.from(await response.arrayBuffer());
  return { status: response.status, range: response.headers.get("content-range"), bytes };
}

test("a file in parts goes on after the service was killed, and arrives whole and in ranges", async () => {
  const bytes = randomBytes(2500);
  const { uploadId, mode, partSize, partCount } = await start(bytes);
  expect([mode, partSize, partCount]).toEqual(["multipart", 1000, 3]);
  expect(await putPart(uploadId, bytes, 2)).toBe(200);
  await breakOff(uploadId, bytes);
  await service.restart();
  expect(await filesOnDisk()).toEqual(["2"]);

  const { parts } = await ask(service, ada, `GET /v1/attachments/uploads/${uploadId}/parts`);
  expect(parts).toMatchObject([{ n: 2, size: 1000, sha256: hashOf(bytes.subarray(1000, 2000)) }]);
  expect(await complete(uploadId)).toMatchObject({ status: 409, code: "upload_incomplete" });
  for (const n of [1, 3]) await putPart(uploadId, bytes, n);
  const { body } = await complete(uploadId);
  expect(body).toMatchObject({ id: expect.any(String), size: 2500 });
  expect((await complete(uploadId)).body.id).toBe(body.id);

  expect((await read(body.id, ben)).bytes).toEqual(bytes);
  const rest = await read(body.id, ben, "bytes=999-");
  expect([rest.status, rest.range, rest.bytes]).toEqual([206, "bytes 999-2499/2500", bytes.subarray(999)]);
});

/** Sends half of a part, so that the service is in the middle of it. */
async function breakOff(uploadId: string, bytes: Buffer): Promise<void> {
  const part = bytes.subarray(0, 1000);
  const asked = { parts: [{ n: 1, size: 1000, sha256: hashOf(part) }] };
  const signed = await ask(service, ada, `POST /v1/attachments/uploads/${uploadId}/parts`, asked);
  const { pathname, search, port } = new URL(signed.parts[0].upload.url);
  const socket = connect(Number(port), "127.0.0.1").on("error", () => {});
  socket.write(`PUT ${pathname}${search} HTTP/1.1\r\nHost: 127.0.0.1\r\nContent-Length: 1000\r\n\r\n`);
  socket.write(part.subarray(0, 500));
  await vi.waitFor(async () => expect(await filesOnDisk()).toHaveLength(2));
}

test("only members read a file, and only its sender has the upload in hand", async () => {
  const bytes = randomBytes(800);
  const { uploadId, mode, upload } = await start(bytes);
  expect(mode).toBe("single");
  expect(await complete(uploadId)).toMatchObject({ status: 409, code: "not_uploaded" });
  expect(await put(upload.url, bytes)).toBe(200);
  for (const route of ["GET parts", "POST url", "POST complete", "DELETE "]) {
    const [method, step] = route.split(" ");
    const address = `${method} /v1/attachments/uploads/${uploadId}${step && `/${step}`}`;
    const refused = await request(service.origin, address, method === "POST" ? {} : null, ben.token);
    expect(refused.status, route).toBe(404);
  }
  expect((await read(uploadId, ada)).status).toBe(404);
  const { id } = (await complete(uploadId)).body;
  expect((await read(id, ben)).bytes).toEqual(bytes);
  expect((await read(id, eve)).status).toBe(404);
  const own = { conversationId, size: 10, sha256: hashOf(bytes) };
  const stranger = await request(service.origin, "POST /v1/attachments/uploads", own, eve.token);
  expect(stranger.status).toBe(404);
});

test("a signed address takes the bytes that it was made for, and nothing for ever", async () => {
  const bytes = randomBytes(700);
  const { upload, uploadId } = await start(bytes);
  const forged = new URL(upload.url);
  forged.searchParams.set("ticket", upload.url.slice(-80));
  const before = await filesOnDisk();
  expect(await put(forged.href, bytes)).toBe(403);
  expect(await put(upload.url, randomBytes(700))).toBe(403);
  expect(await put(upload.url, randomBytes(701))).toBe(413);
  await passTime(service, 2 * 60 * 60_000, ada, ben);
  expect(await put(upload.url, bytes)).toBe(403);
  expect(await filesOnDisk()).toEqual(before);
  const fresh = await ask(service, ada, `POST /v1/attachments/uploads/${uploadId}/url`, {});
  expect(await put(fresh.upload.url, bytes)).toBe(200);
  await ask(service, ada, `DELETE /v1/attachments/uploads/${uploadId}`);
  expect(await filesOnDisk()).toEqual(before);
});

async function send(bytes: Buffer, into = conversationId): Promise<Response> {
  const headers = { authorization: `Bearer ${ada.token}` };
  const address = `${service.origin}/v1/attachments?conversationId=${into}`;
  return fetch(address, { method: "POST", headers, body: new Uint8Array(bytes) });
}

test("a file stays with its message; what no message has goes", async () => {
  const bytes = randomBytes(3000);
  const ids: string[] = [];
  for (let count = 0; count < 4; count++) ids.push((await (await send(bytes)).json()).id);
  const [sent = "", preview = "", saved = "", unused = ""] = ids;
  const file = { name: "a", mime: "image/png", size: 9, key: "k", nonce: "n", sha256: "s" };
  const attachments = [{ ...file, id: sent, thumbnail: { ...file, id: preview } }];
  await say(service, ada, conversationId, { type: "text", attachments });
  await ask(service, ben, `POST /v1/attachments/${saved}/keep`, {});
  const left = await start(bytes);

  for (const days of [8, 30]) {
    await passTime(service, days * DAY, ada, ben);
    await send(bytes);
  }
  const statuses = await Promise.all([sent, preview, saved, unused].map((id) => read(id, ben)));
  expect(statuses.map(({ status }) => status)).toEqual([200, 200, 200, 404]);
  expect((await complete(left.uploadId)).status).toBe(404);
});

test("a file over the limit is refused in either way, and leaves nothing", async () => {
  const before = await filesOnDisk();
  const bytes = randomBytes(5001);
  const body = { conversationId, size: bytes.length, sha256: hashOf(bytes) };
  const refused = await request(service.origin, "POST /v1/attachments/uploads", body, ada.token);
  expect([refused.status, refused.code]).toEqual([413, "too_large"]);
  expect((await send(bytes)).status).toBe(413);
  expect(await filesOnDisk()).toEqual(before);
});
