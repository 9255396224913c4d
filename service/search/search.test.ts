import { expect, test, vi } from "vitest";
import { keepMessage } from "../conversations/messages/keep-message";
import { placeOf, type Spot } from "../conversations/messages/words";
import { conversationTables } from "../conversations/tables";
import type { Service } from "../service";
import { newPerson } from "../testing/people";
import { editRecords } from "../testing/records";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, say } from "../testing/talk";

/** What others do once the messages are found, and before they are answered. */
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
const { orgId, channels, members } = await newCommunity(service, ada, "Ben");
const [ben = ada] = members;
const { general = "" } = channels;

async function foundTexts(words: string): Promise<string[]> {
  const query = new URLSearchParams({ q: words });
  const { messages } = await ask(service, ada, `GET /v2/messages/search?${query}`);
  return messages.map(({ payload }: { payload: { text: string } }) => payload.text);
}

test("messages are found without the accents of their words, and with them", async () => {
  const text = "Die Übersicht von José";
  const target = await say(service, ada, general, text);
  await say(service, ada, general, "Something else");
  for (const words of ["ubersicht", "ÜBERSICHT v", "jose", "U\u0308bers"]) {
    expect(await foundTexts(words), words).toEqual([text]);
  }
  await say(service, ada, general, { type: "edit", target, text: "Nothing" });
  expect(await foundTexts("jose")).toEqual([]);
});

test.each<[string, (conversationId: string, target: string) => Promise<unknown>, string[]]>([
  ["nothing", async () => {}, ["marzipan"]],
  ["a deletion", (id, target) => say(service, ada, id, { type: "delete", target }), []],
  ["an edit", (id, target) => say(service, ada, id, { type: "edit", target, text: "nougat" }), []],
  [
    "the end of the right to read",
    (id) => ask(service, ada, `DELETE /v1/conversations/${id}/members/${ben.userId}`),
    [],
  ],
])("%s during a search counts", async (_, happens, texts) => {
  const group = { name: "Sweets", memberIds: [ben.userId] };
  const { conversation } = await ask(service, ada, "POST /v1/conversations/group", group);
  const target = await say(service, ada, conversation.id, "marzipan");
  // The newest one is answered first.
  const newest = await say(service, ada, general, "marzipan bread");
  meanwhile.happens = () => {
    meanwhile.happens = async () => {};
    return happens(conversation.id, target).then(() => {});
  };
  const { messages } = await ask(service, ben, "GET /v2/messages/search?q=marzipan");
  expect(messages.map(({ payload }: { payload: { text: string } }) => payload.text)).toEqual([
    "marzipan bread",
    ...texts,
  ]);
  await say(service, ada, conversation.id, { type: "delete", target });
  await say(service, ada, general, { type: "delete", target: newest });
});

test("older messages are found while the words of thousands of newer ones are still due", async () => {
  const text = "An heirloom tomato";
  const target = await say(service, ada, general, text);
  await service.restart(() =>
    editRecords(service.data, (store) =>
      store.together(() => {
        const said = conversationTables({ store }).messages.get(target);
        if (!said) throw new Error("Nothing was said");
        const place = placeOf(said);
        const due = store.table<Spot & { id: string; before: string }>("due_words");
        for (let number = 1; number <= 3500; number++) {
          const serverTs = said.serverTs + number;
          const id = `imported-${number}`;
          keepMessage({ store } as Service, {
            ...said,
            id,
            serverTs,
            payload: { type: "text", text: "Peas" },
          });
          due.put({ id, place, serverTs, before: "" });
        }
      }),
    ),
  );
  expect(await foundTexts("heirloom")).toEqual([text]);
  expect(await foundTexts("peas")).toHaveLength(100);
});

test("people, communities and channels are found however their names are written", async () => {
  await ask(service, ada, `POST /v1/orgs/${orgId}/channels`, { name: "café", kind: "PUBLIC" });
  await ask(service, ada, `PATCH /v1/orgs/${orgId}`, { name: "Gärtner" });
  await ask(service, ben, "PATCH /v1/users/me", { displayName: "José Müller" });
  const find = async (words: string) => (await ask(service, ada, `GET /v1/search?q=${words}`)).results;
  expect((await find("CAFE")).channels.items).toMatchObject([{ name: "café" }]);
  expect((await find("gartner")).workspaces.items).toMatchObject([{ name: "Gärtner" }]);
  expect((await find("@muller")).people.items).toMatchObject([{ displayName: "José Müller" }]);
  const found = await ask(service, ada, `GET /v1/orgs/${orgId}/members?q=jose%20mu`);
  expect(found.members).toMatchObject([{ displayName: "José Müller" }]);
});

test("people are found by their nicknames where the searcher may look through the members", async () => {
  const org = `/v1/orgs/${orgId}`;
  const [finn, gil, stranger] = await Promise.all(
    ["Finn", "Gil", "Hana"].map((name) => newPerson(service, name)),
  );
  const userIds = [finn, gil].map((person) => person?.userId);
  await ask(service, ada, `POST ${org}/members`, { userIds });
  await ask(service, ada, `PUT ${org}/members/${ben.userId}/nickname`, { nickname: "Teapot" });
  const found = async (person = ada) => {
    const { results } = await ask(service, person, "GET /v1/search?q=teapot&types=people");
    return results.people.items.map(({ id, nickname }: { id: string; nickname: string }) => [id, nickname]);
  };
  const teapot = [[ben.userId, "Teapot"]];
  expect([await found(finn), await found(stranger)]).toEqual([teapot, []]);
  await ask(service, ben, "POST /v1/blocks", { userId: finn?.userId });
  expect([await found(finn), await found(gil)]).toEqual([[], teapot]);
  await ask(service, ada, `PUT ${org}/roles/everyone`, { permissions: ["channels.view"] });
  expect([await found(gil), await found(ada)]).toEqual([[], teapot]);
});
