/** Who is still in a channel once it isn't for everybody any more, and what it takes to open it again. */
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, post, say } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada, "Ben", "Cleo");
const [ben, cleo] = community.members as [Person, Person];
const org = `/v1/orgs/${community.orgId}`;

async function newChannel(given: object): Promise<string> {
  const body = { name: "plans", kind: "PUBLIC", autoJoin: true, ...given };
  return `/v1/conversations/${(await ask(service, ada, `POST ${org}/channels`, body)).channel.id}`;
}

const namesIn = async (list: string) =>
  (await ask(service, ada, `GET ${list}`)).members.map(({ id }: { id: string }) => id).sort();
const sees = async (person: Person, channel: string) =>
  (await request(service.origin, `GET ${channel}`, null, person.token)).status === 200;

test.each([
  ["text channel", {}],
  ["voice room", { voice: true }],
  ["forum", { format: "forum" }],
])("who was only put into a %s goes when it becomes private, and who was added stays", async (_, given) => {
  const channel = await newChannel(given);
  await ask(service, ada, `PUT ${channel}/members/${ben.userId}`, {});
  expect(await namesIn(`${channel}/members`)).toEqual([ada, ben, cleo].map(({ userId }) => userId).sort());
  const promised = await namesIn(`${channel}/staying`);
  await ask(service, ada, `PATCH ${channel}`, { kind: "PRIVATE" });
  expect(promised).toEqual([ada, ben].map(({ userId }) => userId).sort());
  expect(await namesIn(`${channel}/members`)).toEqual(promised);
  expect([await sees(ben, channel), await sees(cleo, channel)]).toEqual([true, false]);
});

test("whoever has come by themselves stays, also after it was for everybody for a while", async () => {
  const channel = await newChannel({ autoJoin: false });
  await ask(service, ben, `POST ${channel}/join`);
  await ask(service, ada, `PATCH ${channel}`, { kind: "ANNOUNCEMENT" });
  expect(await sees(cleo, channel)).toBe(true);
  await ask(service, ada, `PATCH ${channel}`, { kind: "PRIVATE" });
  expect([await sees(ben, channel), await sees(cleo, channel)]).toEqual([true, false]);
});

const CLOSING = { subject: "everyone", allow: [], deny: ["channels.view"] };

test.each(["its own rules", "its category's rules"])(
  "a channel that %s close says so, and opens in one step",
  async (whose) => {
    const { category } = await ask(service, ada, `POST ${org}/categories`, { name: `Staff ${whose}` });
    const channel = await newChannel({ categoryId: category.id });
    const closed = async () => (await ask(service, ada, `GET ${channel}`)).conversation.closed;
    expect(await closed()).toBe(false);
    const place = whose === "its own rules" ? channel : `/v1/categories/${category.id}`;
    await ask(service, ada, `PUT ${place}/overwrites`, CLOSING);
    expect([await closed(), await sees(ben, channel)]).toEqual([true, false]);
    await ask(service, ada, `PATCH ${channel}`, { kind: "PUBLIC" });
    expect(await closed()).toBe(true);
    await ask(service, ada, `PATCH ${channel}`, { kind: "PUBLIC", closed: false });
    expect([await closed(), await sees(ben, channel)]).toEqual([false, true]);
    await say(service, ben, channel.split("/").at(-1) ?? "", "Here I am");
  },
);

test("only who decides who sees a channel learns who would stay, and opens it", async () => {
  const channel = await newChannel({});
  const refused = async (route: string, body: object | null) =>
    (await request(service.origin, route, body, ben.token)).status;
  expect([
    await refused(`GET ${channel}/staying`, null),
    await refused(`PATCH ${channel}`, { closed: false }),
  ]).toEqual([403, 403]);
  expect((await post(service, ben, channel.split("/").at(-1) ?? "", "Fine")).status).toBe(200);
});
