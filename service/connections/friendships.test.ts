import { expect, it } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, openDirect } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");

const connect = (person: Person, target: object) =>
  request(service.origin, "POST /v1/connections", target, person.token);

async function befriend(one: Person, other: Person): Promise<void> {
  await connect(one, { userId: other.userId });
  await ask(service, other, `POST /v1/connections/${one.userId}/accept`);
}

it("tells friends of each other who share nothing else", async () => {
  await befriend(ada, ben);
  const page = await listen(service, ada);
  const bensPage = await listen(service, ben);
  expect(await page.next("presence")).toMatchObject({ userId: ada.userId });
  expect(await page.next("presence")).toMatchObject({ userId: ben.userId, online: true });
  await ask(service, ben, "PATCH /v1/users/me", { statusText: "Baking" });
  expect(await page.next("user.updated")).toMatchObject({ userId: ben.userId });
  const { users } = await ask(service, ada, "GET /v1/users/search?q=be");
  expect(users).toMatchObject([{ id: ben.userId }]);

  // Friends are among "my contacts" for as long as they are friends, and both pages look again when that changes.
  await ask(service, ben, "PUT /v1/users/me/privacy", { lastSeen: "contacts" });
  await ask(service, ben, "PUT /v1/users/me/presence", { mode: "idle" });
  expect(await page.next("presence")).toMatchObject({ userId: ben.userId, presence: "idle" });
  await bensPage.next("presence");
  const before = [page, bensPage].map(({ heard }) => heard("user.updated").length);
  await ask(service, ben, `DELETE /v1/connections/${ada.userId}`);
  await ask(service, ben, "PUT /v1/users/me/presence", { mode: "dnd" });
  await bensPage.next("presence");
  const heard = [page, bensPage].map(({ heard }, index) => heard("user.updated").slice(before[index]));
  expect(heard).toMatchObject([[{ userId: ben.userId }], [{ userId: ada.userId }]]);
  expect(page.heard("presence").at(-1)).toMatchObject({ userId: ben.userId, presence: "idle" });
  await Promise.all([page.close(), bensPage.close()]);
});

it("asks people only who let themselves be asked, and be found", async () => {
  const shy = await newPerson(service, "Shy");
  await ask(service, shy, "PUT /v1/users/me/messaging", { requestPolicy: "nobody" });
  expect((await connect(ada, { username: "shy" })).code).toBe("requests_not_allowed");
  await ask(service, shy, "PUT /v1/users/me/messaging", { requestPolicy: "everyone" });
  await ask(service, shy, "PUT /v1/users/me/privacy", { findByUsername: "nobody" });
  expect((await connect(ada, { username: "shy" })).code).toBe("not_found");
  expect((await connect(ada, { userId: shy.userId })).body).toEqual({ state: "pending" });
});

it("lets friends write to each other who had to ask before", async () => {
  const [cleo, dora] = [await newPerson(service, "Cleo"), await newPerson(service, "Dora")];
  await ask(service, dora, "PUT /v1/users/me/messaging", { dmPolicy: "connections" });
  const id = await openDirect(service, cleo, dora);
  const described = async () => (await ask(service, cleo, `GET /v1/conversations/${id}`)).conversation;
  const page = await listen(service, dora);
  const isOnline = async () => (await ask(service, cleo, `GET /v1/users/${dora.userId}`)).user.online;
  expect(await described()).toMatchObject({ request: { incoming: false } });
  expect(await isOnline()).toBe(false);
  await befriend(cleo, dora);
  expect(await described()).toMatchObject({ request: null, canPost: true });
  expect(await isOnline()).toBe(true);
  await page.close();
});

it("suggests nobody to guests", async () => {
  const { orgId, owner, members } = await newCommunity(
    service,
    await newPerson(service, "Olga"),
    "Gus",
    "Mia",
  );
  const [gus = ada, mia = ada] = members;
  await ask(service, owner, `PATCH /v1/orgs/${orgId}/members/${gus.userId}`, { role: "GUEST" });
  const suggestedTo = async (person: Person) =>
    (await ask(service, person, "GET /v2/people/suggested")).people.map(
      ({ user }: { user: { username: string } }) => user.username,
    );
  expect([await suggestedTo(gus), await suggestedTo(mia)]).toEqual([[], ["olga"]]);
});
