/** Thousands come and go piece by piece. What they may see doesn't wait for that, and it survives any stop in between. */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { UserRecord } from "../accounts/records";
import { orgTables, placeTables } from "../rights/tables";
import type { Service } from "../service";
import { Store } from "../store/store";
import { request } from "../testing/client";
import { newPerson, type Person, passTime } from "../testing/people";
import { editRecords } from "../testing/records";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, newRole, openDirect, post, say } from "../testing/talk";
import { joinOrg } from "./membership";

/** With the usual channels, too many to look at all at once; and so in a single one. */
const CROWD = 2100;
const DAY = 24 * 60 * 60_000;

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const { orgId, channels, members } = await newCommunity(service, ada, "Ben", "Cleo");
const [ben = ada, cleo = ada] = members;
const general = channels.general ?? "";
const direct = await openDirect(service, ada, ben);
const org = `/v1/orgs/${orgId}`;
const { everyone } = await ask(service, ada, `GET ${org}/roles`);

const counted = (look: (tables: ReturnType<typeof allTables>) => number): number => {
  let count = 0;
  editRecords(service.data, (store) => {
    count = look(allTables(store));
  });
  return count;
};
const allTables = (store: Store) => ({ places: placeTables({ store }), orgs: orgTables({ store }) });

/** As if the service were stopped before it comes to what others don't wait for. */
const hold = () => vi.spyOn(Store.prototype, "inPieces").mockResolvedValue();

/** Stopped in between, and started again, it does the rest. */
async function goOn(): Promise<void> {
  vi.restoreAllMocks();
  await service.restart();
}

const setView = (isOpen: boolean) => {
  const others = everyone.permissions.filter((key: string) => key !== "channels.view");
  const permissions = isOpen ? [...others, "channels.view"] : others;
  return ask(service, ada, `PUT ${org}/roles/everyone`, { permissions });
};
const statusOf = async (person: Person, route: string) =>
  (await request(service.origin, route, null, person.token)).status;
const listed = async (person: Person, route: string) => {
  const { conversations } = await ask(service, person, route);
  return conversations.map((one: { id?: string; conversationId?: string }) => one.id ?? one.conversationId);
};
/** As the list of its people shows it, which doesn't wait for anything. */
const shownIn = async () =>
  (await ask(service, ada, `GET /v1/conversations/${general}/members`)).members.length;
const memberCount = async () =>
  (await ask(service, ada, `GET /v1/conversations/${general}`)).conversation.memberCount;

beforeEach(() =>
  service.restart(() =>
    editRecords(service.data, (store) =>
      store.together(() => {
        const users = store.table<UserRecord>("users");
        const others = { store, users, areas: [] as readonly object[], now: Date.now } as Service;
        const record = orgTables(others).orgs.get(orgId);
        for (let number = 0; record && number < CROWD; number++) {
          const id = `usr_crowd${number}`;
          if (users.get(id)) continue;
          const names = { username: `crowd${number}`, displayName: `Crowd ${number}` };
          users.put({ ...names, id, avatarColor: 1, identityKey: "", createdAt: 1 });
          joinOrg(others, record, { userId: id });
        }
      }),
    ),
  ),
);
afterEach(() => vi.restoreAllMocks());

test("whoever loses the right to see channels loses it at once, on all roads", async () => {
  const page = await listen(service, ben);
  await page.drain();
  const waiting = await say(service, ada, general, "For Cleo, who is away");
  hold();
  await setView(false);

  const said = await say(service, ada, general, "Among those who are left");
  const fence = await say(service, ada, direct, "To Ben alone");
  const items = () => page.heard("queue").flatMap((frame) => frame.items);
  await expect.poll(() => items().map(({ messageId }) => messageId)).toContain(fence);
  expect(items().map(({ messageId }) => messageId)).not.toContain(said);
  await page.close();
  const later = await listen(service, cleo);
  expect((await later.drain()).map(({ messageId }) => messageId)).not.toContain(waiting);
  await later.close();
  for (const road of [`/v1/conversations/${general}`, `/v2/conversations/${general}/messages`]) {
    expect([road, await statusOf(ben, `GET ${road}`)]).toEqual([road, 404]);
  }
  for (const road of ["/v1/conversations", "/v2/messages/summary"]) {
    expect(await listed(ben, `GET ${road}`)).not.toContain(general);
  }
  expect((await post(service, ben, general, "Am I still here?")).status).toBe(404);
  expect(await shownIn()).toBe(1);

  await goOn();
  await expect.poll(memberCount, { timeout: 20_000 }).toBe(1);
});

test("whoever gets it takes part at once, and hears what is said from then on", async () => {
  hold();
  await setView(true);
  const page = await listen(service, cleo);
  await page.drain();
  const said = await say(service, ada, general, "Welcome back");
  expect(await page.next("queue")).toMatchObject({ items: [{ messageId: said }] });
  await page.close();
  expect(await statusOf(ben, `GET /v1/conversations/${general}`)).toBe(200);
  await say(service, ben, general, "Thanks");
  expect(await shownIn()).toBe(CROWD + 3);

  await goOn();
  await expect.poll(memberCount, { timeout: 20_000 }).toBe(CROWD + 3);
});

test.each([
  ["everybody loses something else", "messages.react", [2, 0, true]],
  ["they get a role", null, [2, 0, true]],
  ["everybody loses the past", "messages.history", [0, 0, false]],
])("what is said before people's turn comes is unread, also when %s meanwhile", async (_, taken, ofBen) => {
  const community = { orgId, owner: ada, members, channels };
  const called = await newRole(service, community, "Called", [], cleo);
  const other = await newRole(service, community, "Other", []);
  await setView(false);
  await expect.poll(memberCount, { timeout: 20_000 }).toBe(1);
  // Once the clock was ahead, everything comes behind that in the order.
  await passTime(service, DAY, ada);
  await say(service, ada, general, "From tomorrow");
  await passTime(service, -DAY, ada, ...members);
  hold();
  // What is still under way would go on with the next change, too.
  await service.restart();
  await setView(true);
  await say(service, ada, general, { type: "text", text: "@Cleo", mentions: [cleo.userId] });
  await say(service, ada, general, { type: "text", text: "@Called", roleMentions: [called.id] });
  const rule = { subject: "everyone", allow: [], deny: [taken] };
  if (taken) await ask(service, ada, `PUT /v1/conversations/${general}/overwrites`, rule);
  else {
    for (const { userId } of members) {
      await ask(service, ada, `PUT /v1/roles/${other.id}/members/${userId}`, {});
    }
  }
  await goOn();
  await expect.poll(memberCount, { timeout: 20_000 }).toBe(CROWD + 3);
  const news = async (person: Person) => {
    const { conversations } = await ask(service, person, "GET /v2/messages/summary");
    const isMeant = ({ conversationId }: { conversationId: string }) => conversationId === general;
    const { unread, mentions, last } = conversations.find(isMeant);
    return [unread, mentions, last !== null];
  };
  // Whoever is called is let in first.
  expect([await news(cleo), await news(ben)]).toEqual([[2, 2, true], ofBen]);
});

test("whoever closes a place to thousands hears how many have lost it", async () => {
  const { category } = await ask(service, ada, `POST ${org}/categories`, { name: "Staff" });
  const [channelPlace, categoryPlace] = [`/v1/conversations/${general}`, `/v1/categories/${category.id}`];
  const deny = async (place: string, ...denied: string[]) =>
    (await ask(service, ada, `PUT ${place}/overwrites`, { subject: "everyone", allow: [], deny: denied }))
      .removed;
  const close = (place: string) => deny(place, "channels.view");
  const inside = (count: number) => expect.poll(memberCount, { timeout: 20_000 }).toBe(count);
  const openAgain = async (place: string) => {
    await inside(1);
    expect(await deny(place)).toBe(0);
    await inside(CROWD + 3);
  };
  await inside(CROWD + 3);

  expect(await close(channelPlace)).toBe(CROWD + 2);
  await openAgain(channelPlace);

  expect(await close(categoryPlace)).toBe(0);
  const places = [general, channels.Lounge].map((id, position) => {
    return { id, categoryId: category.id, position };
  });
  // Who loses two channels is one person.
  expect((await ask(service, ada, `PUT ${org}/layout`, { channels: places })).removed).toBe(CROWD + 2);
  await openAgain(categoryPlace);
  expect(await close(categoryPlace)).toBe(CROWD + 2);
  await openAgain(categoryPlace);
});

test("a role for all reaches everybody, whatever comes in between", async () => {
  const role = await newRole(service, { orgId, owner: ada, members, channels }, "Friends", []);
  hold();
  const give = (mode: string) =>
    ask(service, ada, `PUT /v1/roles/${role.id}/extras`, { autoAssign: { mode, before: null } });
  await give("everyone");
  await give("none");
  await goOn();
  const holders = async () =>
    (await ask(service, ada, `GET ${org}/roles`)).roles.find(({ id }: { id: string }) => id === role.id)
      .memberCount;
  await expect.poll(holders, { timeout: 20_000 }).toBe(CROWD + 3);
});

test("nobody hands a community to an account that has ended, as long as it hasn't left", async () => {
  const eve = await newPerson(service, "Eve");
  const orgIds: string[] = [];
  // Too many to leave them all at once.
  while (orgIds.length < 12) {
    const joined = (await newCommunity(service, ada)).orgId;
    await ask(service, ada, `POST /v1/orgs/${joined}/members`, { userIds: [eve.userId] });
    orgIds.push(joined);
  }
  hold();
  await ask(service, eve, "DELETE /v2/account", { password: eve.password, confirmEmail: eve.email });
  const place = `/v1/orgs/${orgIds.at(-1)}`;
  for (const [route, body] of [
    [`POST ${place}/ownership`, { userId: eve.userId, confirmName: "Makers" }],
    [`PATCH ${place}/members/${eve.userId}`, { role: "OWNER" }],
  ] as const) {
    expect([route, (await request(service.origin, route, body, ada.token)).status]).toEqual([route, 409]);
  }
  await goOn();
  expect((await ask(service, ada, `GET ${place}`)).org.myRole).toBe("OWNER");
});

test("a deleted community is gone at once, with all that people were to each other by it", async () => {
  await ask(service, ben, "PATCH /v1/users/me", { aboutMe: "I grow beans" });
  await ask(service, ben, "PUT /v1/users/me/privacy", { bio: "contacts" });
  const about = async () => (await ask(service, cleo, `GET /v1/users/${ben.userId}`)).user.aboutMe;
  const seen = await about();
  await say(service, ada, general, "The last word");
  hold();
  const body = { confirmName: "Makers", requestId: "the-end-of-it" };
  await ask(service, ada, `DELETE ${org}`, body);
  expect((await ask(service, ben, "GET /v1/orgs")).orgs).toEqual([]);
  for (const road of ["/v1/conversations", "/v2/messages/summary"]) {
    expect(await listed(ben, `GET ${road}`)).not.toContain(general);
  }
  const page = await listen(service, cleo);
  expect(await page.drain()).toEqual([]);
  await page.close();
  expect([seen, await about()]).toEqual(["I grow beans", null]);

  await goOn();
  const left = () =>
    counted(
      ({ places, orgs }) =>
        places.membersOf.count({ conversationId: general }) + orgs.membersOf.count({ orgId }),
    );
  await expect
    .poll(
      async () => {
        let count = 0;
        await service.restart(() => {
          count = left();
        });
        return count;
      },
      { timeout: 20_000, interval: 300 },
    )
    .toBe(0);
});
