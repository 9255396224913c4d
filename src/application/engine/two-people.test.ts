import { expect, test, vi } from "vitest";
import { liveAccount } from "../../testing/two-people";
import { servePage } from "../account/testing/served-page";
import { openDirectConversation } from "./conversations";
import { saveDraft } from "./drafts";
import type { Engine } from "./engine";
import { sendText } from "./messages/compose";
import { outboxSettled } from "./messages/outbox";
import { react } from "./messages/own-changes";
import { openConversation } from "./messages/windows";
import { setArchivedLocally } from "./reading/conversation-summaries";
import { setReadingLatest } from "./reading/reading";

const page = servePage();

const textsIn = ({ state }: Engine, id: string) => state.get().messages[id]?.items.map(({ text }) => text);
const soon = <Value>(check: () => Value) => vi.waitFor(check, { timeout: 100_000, interval: 20 });

test("two people write to each other, and each sees how far the other is", async () => {
  const ada = await liveAccount(page.service, "Ada");
  const ben = await liveAccount(page.service, "Ben");
  const id = await openDirectConversation(ada.engine, ben.userId);
  await openConversation(ada.engine, id);
  await sendText(ada.engine, id, "Lunch?");
  expect(textsIn(ada.engine, id)).toEqual(["Lunch?"]);

  await soon(() =>
    expect(ben.engine.state.get().local[id]).toMatchObject({ unread: 1, lastPreview: "Lunch?" }),
  );
  await soon(() => expect(ada.engine.state.get().messages[id]?.items[0]?.status).toBe("DELIVERED"));
  await openConversation(ben.engine, id);
  expect(textsIn(ben.engine, id)).toEqual(["Lunch?"]);
  setReadingLatest(ben.engine, id, true);
  await soon(() => expect(ada.engine.state.get().messages[id]?.items[0]?.status).toBe("READ"));
  expect(ben.engine.state.get().local[id]?.unread).toBe(0);

  const [lunch] = ben.engine.state.get().messages[id]?.items ?? [];
  if (lunch) await react(ben.engine, lunch, "👍");
  await sendText(ben.engine, id, "At noon");
  await soon(() => expect(textsIn(ada.engine, id)).toEqual(["Lunch?", "At noon"]));
  expect(ada.engine.state.get().messages[id]?.items[0]?.reactions).toEqual({ "👍": [ben.userId] });
});

/** Two people who have a conversation open. */
async function talking(one: string, other: string) {
  const people = [await liveAccount(page.service, one), await liveAccount(page.service, other)] as const;
  const id = await openDirectConversation(people[0].engine, people[1].userId);
  for (const { engine } of people) await openConversation(engine, id);
  return { people, id };
}

test("a message whose answer was lost arrives once, and in its place", async () => {
  const { people, id } = await talking("Cleo", "Dan");
  const [cleo, dan] = people;
  page.service.trouble({ kind: "cut", path: "/v2/messages" });
  await sendText(cleo.engine, id, "one");
  await sendText(cleo.engine, id, "two");
  await soon(async () => expect((await cleo.engine.store.outbox())[0]?.lastError).toBeTruthy());
  cleo.engine.socket.reconnectNow();
  await soon(() => expect(textsIn(dan.engine, id)).toEqual(["one", "two"]));
  await soon(() =>
    expect(cleo.engine.state.get().messages[id]?.items.map(({ status }) => status)).toEqual([
      "DELIVERED",
      "DELIVERED",
    ]),
  );
  expect(textsIn(cleo.engine, id)).toEqual(["one", "two"]);
});

test("what was written without a network is sent after a crash; drafts and the archive are still there", async () => {
  const { people, id } = await talking("Eve", "Fay");
  const [eve, fay] = people;
  page.service.trouble({ kind: "refuse", path: "/v2/messages", status: 503, code: "down" });
  await sendText(eve.engine, id, "Are you there?");
  await sendText(eve.engine, id, "Hello?");
  await saveDraft(eve.engine, id, "and one more th");
  await setArchivedLocally(eve.engine, id, true);
  const restarted = await eve.restart();
  await soon(() => expect(textsIn(fay.engine, id)).toEqual(["Are you there?", "Hello?"]));
  const kept = { draft: "and one more th", archivedAt: expect.any(Number) };
  expect(restarted.state.get().local[id]).toMatchObject(kept);
  await openConversation(restarted, id);
  await soon(() => expect(restarted.state.get().messages[id]?.items[0]?.status).toBe("DELIVERED"));
});

test("who was away finds everything once and in order, also when the line breaks in between", async () => {
  const { people, id } = await talking("Gil", "Hal");
  const [gil, hal] = people;
  hal.engine.stop();
  for (let number = 0; number < 230; number++) {
    await sendText(gil.engine, id, `${number}`);
    // Nobody writes that much in a minute.
    if (number % 100 !== 99) continue;
    await outboxSettled(gil.engine);
    await page.service.pass(60_000);
  }
  await soon(async () => expect(await gil.engine.store.outbox()).toEqual([]));
  const back = await hal.restart();
  const cut = setInterval(() => back.socket.reconnectNow(), 15);
  setTimeout(() => clearInterval(cut), 200);
  await openConversation(back, id);
  await soon(async () => {
    const texts = (await back.store.latestMessages(id, 1000)).map(({ text }) => Number(text));
    expect(texts).toEqual(Array.from({ length: 230 }, (_, number) => number));
  });
});
