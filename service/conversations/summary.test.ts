import { expect, test, vi } from "vitest";
import type { Service } from "../service";
import { newPerson } from "../testing/people";
import { editRecords } from "../testing/records";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, say } from "../testing/talk";
import { keepMessage } from "./messages/keep-message";
import { conversationTables } from "./tables";

/** What others do while a long list is being answered. */
const meanwhile = vi.hoisted(() => ({ happens: async () => {} }));
vi.mock("../long-answer", async (load) => {
  const { answerList } = await load<typeof import("../long-answer")>();
  return {
    answerList: (...[service, call, name, describeAll]: Parameters<typeof answerList>) =>
      answerList(service, call, name, async function* (userId) {
        for await (const described of describeAll(userId)) {
          yield described;
          await meanwhile.happens();
        }
      }),
  };
});

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const { channels, members } = await newCommunity(service, ada, "Ben", "Eve");
const [ben = ada, eve = ada] = members;
const id = channels.general ?? "";

test("whatever moderators have removed and blocked people have said, the last words before it still count", async () => {
  const called = { type: "text", text: "Ben?", mentions: [ben.userId] };
  const messageId = await say(service, ada, id, called);
  await ask(service, ben, "POST /v1/blocks", { userId: eve.userId });
  await service.restart(() =>
    editRecords(service.data, (store) =>
      store.together(() => {
        const said = conversationTables({ store }).messages.get(messageId);
        if (!said) throw new Error("Nothing was said");
        for (let number = 1; number <= 500; number++) {
          const spam = { ...said, id: `spam-${number}`, senderUserId: eve.userId, deleted: number > 250 };
          keepMessage({ store } as Service, { ...spam, serverTs: said.serverTs + number });
        }
      }),
    ),
  );
  const { conversations } = await ask(service, ben, "GET /v2/messages/summary");
  const summary = conversations.find((other: { conversationId: string }) => other.conversationId === id);
  expect(summary).toMatchObject({ last: { id: messageId }, unread: 1, mentions: 1 });
});

test("what somebody has said themselves is no news to them, however much it is", async () => {
  const owner = await newPerson(service, "Olga");
  const community = await newCommunity(service, owner, "Paul");
  const news = community.channels.general ?? "";
  const ids: string[] = [];
  for (let number = 1; number <= 51; number++) ids.push(await say(service, owner, news, `News ${number}`));
  const unread = async () => {
    const { conversations } = await ask(service, owner, "GET /v2/messages/summary");
    return conversations.find((other: { conversationId: string }) => other.conversationId === news).unread;
  };
  expect(await unread()).toBe(0);
  // Of an answer among them, a deleted one hides nothing.
  await say(service, community.members[0] ?? owner, news, "Thanks!");
  await say(service, owner, news, { type: "delete", target: ids[50] });
  expect(await unread()).toBe(1);
});

test("whoever has seen a thread hasn't read what was said beside it", async () => {
  const group = { name: "Lunch", memberIds: [ben.userId] };
  const { conversation } = await ask(service, ada, "POST /v1/conversations/group", group);
  const threadRoot = await say(service, ada, conversation.id, "Who drives?");
  await say(service, ben, conversation.id, { type: "read", threadRoot, upTo: Date.now() });
  const { conversations } = await ask(service, ben, "GET /v2/messages/summary");
  expect(conversations).toContainEqual(
    expect.objectContaining({ conversationId: conversation.id, unread: 1 }),
  );
});

test.each([
  ["the last words", "GET /v2/messages/summary", "conversationId"],
  ["the conversations", "GET /v1/conversations", "id"],
])("whoever is taken out while %s are listed learns nothing from then on", async (_, route, key) => {
  const group = { name: "Party", memberIds: [ben.userId, eve.userId] };
  const { conversation } = await ask(service, ada, "POST /v1/conversations/group", group);
  const listed = async () => {
    const { conversations } = await ask(service, ben, route);
    return conversations.some((other: Record<string, string>) => other[key] === conversation.id);
  };
  expect(await listed()).toBe(true);
  meanwhile.happens = async () => {
    meanwhile.happens = async () => {};
    await ask(service, ada, `DELETE /v1/conversations/${conversation.id}/members/${ben.userId}`);
    await say(service, ada, conversation.id, "A surprise for Ben");
  };
  expect(await listed()).toBe(false);
});
