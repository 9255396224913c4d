import { expect, test } from "vitest";
import { request } from "../testing/client";
import { expectOk, mailedCode, newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, openDirect, post, say } from "../testing/talk";

const DAY = 24 * 60 * 60_000;

const service = await serviceForFile({ administrators: ["staff@example.test"] });
const staff = await newPerson(service, "Staff");
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");
const community = await newCommunity(service, ben, "Carl");
const talk = await openDirect(service, ada, ben);
await say(service, ada, talk, "Hello");

const codeOf = async (route: string, body: object) =>
  (await request(service.origin, route, body, ada.token)).code;

test("only the staff warns people and answers reports", async () => {
  const warning = { username: "staff", reason: "Revenge", days: 1 };
  expect(await codeOf("POST /v1/admin/warnings", warning)).toBe("forbidden");
  expect(await codeOf("PATCH /v1/admin/bug-reports/any", { status: "fixed" })).toBe("forbidden");
});

test("the staff stay who they are, whoever has their address later", async () => {
  const newEmail = "moved@example.test";
  await ask(service, staff, "POST /v2/account/email", { password: staff.password, newEmail });
  await ask(service, staff, "POST /v2/account/email/confirm", { code: mailedCode(service, newEmail) });
  const next = await newPerson(service, "Staff");
  const isStaff = async (person: Person) => (await ask(service, person, "GET /v1/platform/me")).platformAdmin;
  expect([await isStaff(staff), await isStaff(next)]).toEqual([true, false]);
});

test("a report that is sent twice is there once, and a confirmed one earns the badge", async () => {
  const report = {
    summary: " The window is too small ",
    details: "Open the settings on a small screen.",
    page: "/settings/account",
    client: "Vantro Web",
  };
  const wear = () =>
    request(service.origin, "PUT /v1/users/me/profile-style", { shownBadge: "bug-hunter" }, ada.token);
  expect((await wear()).status).toBe(403);
  const { report: sent } = await ask(service, ada, "POST /v1/bug-reports", report);
  await ask(service, ada, "POST /v1/bug-reports", report);
  const listed = await ask(service, ada, "GET /v1/bug-reports");
  expect(listed).toMatchObject({
    reports: [{ id: sent.id, summary: report.summary.trim() }],
    bugHunter: false,
  });
  expect(await ask(service, staff, "GET /v1/bug-reports")).toEqual({ reports: [], bugHunter: false });

  const answer = { status: "confirmed", staffNote: "Well found" };
  await ask(service, staff, `PATCH /v1/admin/bug-reports/${sent.id}`, answer);
  expect(await ask(service, ada, "GET /v1/bug-reports")).toMatchObject({
    reports: [answer],
    bugHunter: true,
  });
  await expectOk(wear());
  expect((await ask(service, staff, `GET /v1/users/${ada.userId}`)).user).toMatchObject({
    badges: ["bug-hunter"],
    pins: [{ id: "bug-hunter", kind: "vantro" }],
  });
});

test("each running warning takes more away, and with its end all of it comes back", async () => {
  const { owner, orgId, members } = community;
  const { invite: open } = await ask(service, owner, `POST /v1/orgs/${orgId}/invites/standard`, {});
  const userId = members[0]?.userId;
  const own = await newCommunity(service, ada);
  const start = () => codeOf("POST /v1/orgs", { name: "Quinces", requestId: "quinces-quinces" });
  const invite = () => codeOf(`POST /v1/orgs/${own.orgId}/members`, { userIds: [userId] });
  const meet = async () => [
    await codeOf("POST /v1/conversations/dm", { userId }),
    await codeOf("POST /v1/conversations/group", { name: "Us", memberIds: [userId] }),
    await codeOf("POST /v1/invites/accept", { code: open.code }),
  ];
  const speak = async () => (await post(service, ada, talk, "Still here")).code;
  const ring = () => codeOf("POST /v1/calls", { conversationId: talk });
  const standing = () => ask(service, ada, "GET /v2/account/standing");
  const warn = (days: number) =>
    ask(service, staff, "POST /v1/admin/warnings", { username: ada.username, reason: "Spam", days });
  const no = "account_limited";

  await warn(30);
  expect([await start(), await invite(), await speak(), await ring()]).toEqual([no, no, null, null]);
  await warn(2);
  expect([await start(), ...(await meet()), await speak()]).toEqual([no, no, no, no, null]);
  await warn(1);
  expect([await speak(), await ring()]).toEqual([no, no]);
  const { level, warnings } = await standing();
  expect([level, warnings.length]).toEqual(["suspended", 3]);
  await ask(service, ada, `GET /v2/conversations/${talk}/messages?limit=60`);

  await passTime(service, 3 * DAY, ada);
  expect((await standing()).level).toBe("limited");
  expect([await start(), ...(await meet()), await speak()]).toEqual([no, null, null, null, null]);
});
