/** What somebody brought from an older client is theirs for as long as there are the place and the account. */
import { expect, test } from "vitest";
import { newPerson, type Person } from "../testing/people";
import { editRecords } from "../testing/records";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole } from "../testing/talk";
import { placeOf } from "./messages/words";
import { conversationTables } from "./tables";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada);
const { orgId } = community;
const org = `/v1/orgs/${orgId}`;
const role = await newRole(service, community, "Artists", []);

const rule = (subject: string, isOpen: boolean) => {
  return { subject, allow: isOpen ? ["channels.view"] : [], deny: isOpen ? [] : ["channels.view"] };
};

async function comeWithPast(name: string): Promise<{ person: Person; channelId: string }> {
  const { channel } = await ask(service, ada, `POST ${org}/channels`, {
    name: "studio",
    kind: "PUBLIC",
    autoJoin: true,
  });
  const person = await newPerson(service, name);
  await ask(service, ada, `POST ${org}/members`, { userIds: [person.userId] });
  const items = ["Quincunx", `Quincunx ${"and a long tale ".repeat(50)}`].map((text, number) => ({
    id: `brought-${name}-${number}`,
    conversationId: channel.id,
    senderUserId: ada.userId,
    cls: "message",
    payload: { type: "text", text },
    sentAt: 1000 + number,
    serverTs: 1000 + number,
  }));
  expect(await ask(service, person, "POST /v2/messages/import", { items })).toMatchObject({ added: 2 });
  return { person, channelId: channel.id };
}

const found = async (person: Person, channelId: string) => {
  const { messages } = await ask(service, person, `GET /v2/conversations/${channelId}/messages`);
  const search = await ask(service, person, "GET /v2/messages/search?q=quincunx");
  return [messages.length, search.messages.length];
};

/** How many messages, words and notes the records still have of it. */
const left = ({ userId: onlyFor }: Person, conversationId: string) => {
  let counts: number[] = [];
  editRecords(service.data, (store) => {
    const { history, ownLanesOf } = conversationTables({ store });
    const lane = { conversationId, onlyFor };
    const start = `${placeOf(lane)} `;
    const words = store.largeTable<{ id: string }>("words").index("id");
    const own = words.count({}, { after: { id: start }, before: { id: `${start}~` } });
    counts = [history.count(lane), own, ownLanesOf.count({ userId: onlyFor })];
  });
  return counts;
};

const endAccount = (person: Person) => {
  const { password, email: confirmEmail } = person;
  return ask(service, person, "DELETE /v2/account", { password, confirmEmail });
};

type Step = (person: Person, channelId: string) => Promise<unknown>;

const ROADS: [string, string, Step, Step][] = [
  [
    "Ben",
    "the channel is closed and opened",
    (_, id) => ask(service, ada, `PUT /v1/conversations/${id}/overwrites`, rule("everyone", false)),
    (_, id) => ask(service, ada, `PUT /v1/conversations/${id}/overwrites`, rule("everyone", true)),
  ],
  [
    "Cleo",
    "they leave the community and come again",
    ({ userId }) => ask(service, ada, `DELETE ${org}/members/${userId}`),
    ({ userId }) => ask(service, ada, `POST ${org}/members`, { userIds: [userId] }),
  ],
  [
    "Dan",
    "a role takes them out and is taken",
    async ({ userId }, id) => {
      await ask(service, ada, `PUT /v1/conversations/${id}/overwrites`, rule(role.id, false));
      await ask(service, ada, `PUT /v1/roles/${role.id}/members/${userId}`, {});
    },
    ({ userId }) => ask(service, ada, `DELETE /v1/roles/${role.id}/members/${userId}`),
  ],
];

test.each(ROADS)("%s finds it again when %s", async (name, _, leave, comeBack) => {
  const { person, channelId } = await comeWithPast(name);
  const before = await found(person, channelId);
  await leave(person, channelId);
  expect((await ask(service, person, "GET /v2/messages/search?q=quincunx")).messages).toEqual([]);
  await comeBack(person, channelId);
  expect([before, await found(person, channelId)]).toEqual([
    [2, 2],
    [2, 2],
  ]);
});

test.each<[string, string, Step]>([
  ["Fay", "the account ends", endAccount],
  [
    "Gus",
    "the channel is deleted",
    (_, id) => ask(service, ada, `DELETE /v1/conversations/${id}`, { confirmName: "studio" }),
  ],
])("nothing is left of what %s brought when %s, also after they have left it", async (name, _, end) => {
  const { person, channelId } = await comeWithPast(name);
  await ask(service, ada, `DELETE ${org}/members/${person.userId}`);
  const counts: number[][] = [];
  const count = () => service.restart(() => counts.push(left(person, channelId)));
  await count();
  expect(counts[0]?.slice(0, 2).includes(0)).toBe(false);
  await end(person, channelId);
  await expect.poll(() => count().then(() => counts.at(-1))).toEqual([0, 0, 0]);
});
