/*
 * Asks a running service for usage, limits, request counts and health, as its administrator, as
 * owners and members, and as people who must be refused. All tests share one service and one
 * administrator, so what a test leaves behind is still there for the next. Each therefore makes
 * people or a community of its own, or compares with figures taken beforehand. Refusals are read
 * from the status or code that send gives back, while ask is for requests that should succeed and
 * yields their content.
 */
import { createHash } from "node:crypto";
import * as v from "valibot";
import { expect, test } from "vitest";
import { ServiceHealth } from "../../contract/service-health";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, newRole, say, secondDevice } from "../testing/talk";

/**
 * The capital letter and the space at the end are deliberate: Ada has to be recognised as
 * administrator all the same.
 */
const service = await serviceForFile({ administrators: ["Ada@example.test "] });
const ada = await newPerson(service, "Ada");

const send = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);

test("only who runs the service sets limits, which refuse more and take nothing away", async () => {
  const community = await newCommunity(service, await newPerson(service, "Zoe"), "Abe");
  const { orgId, owner, channels } = community;
  const place = `PUT /v1/admin/orgs/${orgId}/limits`;
  // The community already has two people, so the limit of one lies below what is in use.
  const limits = { members: 1, "storage.bytes": 100, "roles.custom": 0 };
  // Owning the community isn't enough to set its limits.
  expect((await send(owner, place, { limits })).status).toBe(403);
  expect(await ask(service, owner, "GET /v1/platform/me")).toEqual({ platformAdmin: false });
  await ask(service, ada, place, { limits });

  const role = { name: "One more" };
  const body = { conversationId: channels.general, sha256: createHash("sha256").digest("base64") };
  const upload = (size: number) => send(owner, "POST /v1/attachments/uploads", { ...body, size });
  const { userId } = await newPerson(service, "Bea");
  // Only the size is announced and no bytes follow, yet these 80 count as used from here on.
  expect((await upload(80)).status).toBe(200);
  // Each attempt meets a limit of its own: 80 and 21 make 101 bytes of 100, the first role is over
  // zero, and a third person is over one.
  for (const refused of [
    await upload(21),
    await send(owner, `POST /v1/orgs/${orgId}/roles`, role),
    await send(owner, `POST /v1/orgs/${orgId}/members`, { userIds: [userId] }),
  ]) {
    expect(refused.code).toBe("limit_reached");
  }
  const { capabilities } = await ask(service, owner, `GET /v1/orgs/${orgId}/plan`);
  // Two members of one allowed: nobody was removed. The objects may hold more than is listed, but
  // the list must have exactly these four entries in this order.
  expect(capabilities).toMatchObject([
    { key: "members", limit: 1, used: 2, available: false, source: "workspace" },
    { key: "storage.bytes", limit: 100, used: 80, available: true },
    { key: "roles.custom", limit: 0, used: 0, available: false },
    { key: "integrations.webhooks", used: 0, available: true },
  ]);
  // Null lifts a limit, and storage, which isn't named, keeps its own.
  expect(await ask(service, ada, place, { limits: { members: null, "roles.custom": null } })).toEqual({
    limits: [{ key: "storage.bytes", limit: 100 }],
  });
  // The same role that was refused above now goes through, and the usage below counts it.
  await ask(service, owner, `POST /v1/orgs/${orgId}/roles`, role);
  const { workspaces } = await ask(service, ada, "GET /v1/admin/usage?days=7");
  expect(workspaces.find(({ id }: { id: string }) => id === orgId).usage).toMatchObject({
    members: 2,
    "storage.bytes": 80,
    "roles.custom": 1,
  });
});

test("a community's requests are counted by the day, also when the service stops in between", async () => {
  const { orgId, members } = await newCommunity(service, ada, "Wim");
  const [wim] = members as [Person];
  const stranger = await newPerson(service, "Vic");
  // Counts wait in memory before they reach the records, so the service gets a turn before the
  // figures are read. The question itself goes to an administrator's address and doesn't raise the
  // community's number.
  const counted = async () => {
    const page = await listen(service, ada);
    await service.pass(0);
    await page.close();
    const { workspaces } = await ask(service, ada, "GET /v1/admin/usage?days=7");
    return workspaces.find(({ id }: { id: string }) => id === orgId).usage["api.requests"];
  };
  // Setting up the community may have made requests of its own, so only the difference counts.
  const before = await counted();
  // Three requests, of which two count: the stranger is refused.
  for (const person of [wim, wim, stranger]) await send(person, `GET /v1/orgs/${orgId}/members`);
  expect(await counted()).toBe(before + 2);
  await send(wim, `GET /v1/orgs/${orgId}/members`);
  // Follows the request at once, so its count has to be saved by the stopping service.
  await service.restart();
  expect(await counted()).toBe(before + 3);
});

test("a community's figures count what is there, by the days on which it came", async () => {
  const community = await newCommunity(service, ada, "Yara");
  const [yara] = community.members as [Person];
  const { orgId, channels } = community;
  // Being a member doesn't include the right to see usage.
  expect((await send(yara, `GET /v1/orgs/${orgId}/usage`)).status).toBe(403);
  await newRole(service, community, "Crew", []);
  await say(service, yara, channels.general ?? "", "Yesterday");
  // Moves the service a whole day on, so that the messages fall on two different days.
  await service.pass(24 * 60 * 60_000);
  const later = await secondDevice(service, ada);
  for (const text of ["Today", "Still today"]) await say(service, later, channels.general ?? "", text);
  const usage = await ask(service, later, `GET /v1/orgs/${orgId}/usage`);
  expect(usage).toMatchObject({
    members: { total: 2, owners: 1, members: 1 },
    files: { count: 0, bytes: 0 },
    roles: { custom: 1 },
  });
  const messages = usage.metered.metrics.find(({ metric }: { metric: string }) => metric === "messages.sent");
  expect(messages).toMatchObject({ kind: "counter", total: 3 });
  // Thirty days, the oldest first. Days without messages are there as 0, then comes the one from
  // yesterday and the two of today.
  expect(messages.daily.map(({ value }: { value: number }) => value)).toEqual([...Array(28).fill(0), 1, 2]);
});

test("the service's health is for who runs it, and counts what goes wrong", async () => {
  const mo = await newPerson(service, "Mo");
  const staff = await secondDevice(service, ada);
  expect((await send(mo, "GET /v1/admin/health")).status).toBe(403);
  // This open connection is the one online device expected below.
  const page = await listen(service, mo);
  // Parsing by the contract makes the test fail as soon as the answer no longer has the agreed
  // form.
  const look = async () => v.parse(ServiceHealth, (await ask(service, staff, "GET /v1/admin/health")).health);
  const before = await look();
  expect(before.realtime.onlineDevices).toBe(1);
  expect(before.checks).toMatchObject({ database: { ok: true }, storage: { reachable: true } });
  for (const _ of [1, 2]) await send(mo, "GET /v1/users/nobody");
  await page.close();
  // The service may notice the closed connection a little later, so this asks until the number is
  // right.
  await expect.poll(async () => (await look()).realtime.onlineDevices).toBe(0);
  const { metrics } = await look();
  // The first look finished only after its own figures were taken, so it is new here. With the two
  // requests and at least one look while polling, that makes four or more.
  expect(metrics.window.requests).toBeGreaterThan(before.metrics.window.requests + 2);
  // The route carries no "nobody", as names and ids are cut off, and an unknown person isn't a
  // failure of the service.
  expect(metrics.routes).toContainEqual(expect.objectContaining({ route: "GET /v1/users", serverErrors: 0 }));
});
