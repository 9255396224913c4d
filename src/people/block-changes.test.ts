import { expect, test, vi } from "vitest";
import { newPerson } from "../../service/testing/people";
import { ask, newCommunity, type post, say } from "../../service/testing/talk";
import { servePage } from "../application/account/testing/served-page";
import type { Engine } from "../application/engine/engine";
import { loadOlder, openConversation } from "../application/engine/messages/windows";
import { liveAccount } from "../testing/two-people";
import { blockUser, unblockUser } from "./privacy";

const page = servePage();

const soon = <Value>(check: () => Value) => vi.waitFor(check, { timeout: 100_000, interval: 10 });
const shown = ({ state }: Engine, id: string) =>
  state.get().messages[id]?.items.map(({ text, reactions }) => [text, ...Object.keys(reactions)].join(" "));

test("on all devices, what a blocked person says in shared places goes at once, and comes back after the block", async () => {
  const { service } = page;
  const [eve, cem] = [await newPerson(service, "Eve"), await newPerson(service, "Cem")];
  const { engine: phone, userId, secondDevice } = await liveAccount(service, "Ada");
  const { engine: laptop } = await secondDevice();
  const { orgId, channels } = await newCommunity(service, eve);
  await ask(service, eve, `POST /v1/orgs/${orgId}/members`, { userIds: [userId, cem.userId] });
  const { general = "" } = channels;
  const speak = (person: typeof eve, said: Parameters<typeof post>[3]) => say(service, person, general, said);

  await speak(eve, "First!");
  const target = await speak(cem, "Good morning");
  await speak(eve, { type: "reaction", target, emoji: "🙄" });
  await speak(eve, "Nobody asked you");
  await speak(eve, "And nobody will");
  const all = ["First!", "Good morning 🙄", "Nobody asked you", "And nobody will"];
  const summary = () => laptop.state.get().local[general];
  await soon(() => expect(phone.state.get().conversations[general]).toBeDefined());
  await openConversation(phone, general);
  expect(shown(phone, general)).toEqual(all);
  await soon(() => expect(summary()).toMatchObject({ unread: 4, lastPreview: "And nobody will" }));

  await blockUser(laptop, eve.userId);
  await soon(() => expect(shown(phone, general)).toEqual(["Good morning"]));
  await soon(() => expect(summary()).toMatchObject({ unread: 1, lastPreview: "Good morning" }));
  await speak(eve, "Still here");

  await unblockUser(laptop, eve.userId);
  await soon(() => expect(shown(phone, general)).toEqual([...all, "Still here"]));
  await soon(() => expect(summary()).toMatchObject({ unread: 5, lastPreview: "Still here" }));
});

test("a channel in which nobody else speaks is empty after the block, and can be read from the start after it", async () => {
  const { service } = page;
  const max = await newPerson(service, "Max");
  const { engine, userId } = await liveAccount(service, "Lou");
  const { orgId, channels } = await newCommunity(service, max);
  await ask(service, max, `POST /v1/orgs/${orgId}/members`, { userIds: [userId] });
  const { general = "" } = channels;
  const all = Array.from({ length: 70 }, (_, number) => `${number}`);
  for (const text of all) await say(service, max, general, text);
  await soon(() => expect(engine.state.get().conversations[general]).toBeDefined());
  await openConversation(engine, general);
  await loadOlder(engine, general);
  expect(shown(engine, general)).toEqual(all);

  await blockUser(engine, max.userId);
  await soon(() => expect(shown(engine, general)).toEqual([]));
  await openConversation(engine, general);
  await unblockUser(engine, max.userId);
  await soon(() => expect(shown(engine, general)).toHaveLength(60));
  await loadOlder(engine, general);
  expect(shown(engine, general)).toEqual(all);
});

test("somebody who is blocked calls nobody any more, also not in a thread", async () => {
  const { service } = page;
  const gus = await newPerson(service, "Gus");
  const { engine, userId } = await liveAccount(service, "Ivy");
  const { orgId, channels } = await newCommunity(service, gus);
  await ask(service, gus, `POST /v1/orgs/${orgId}/members`, { userIds: [userId] });
  const { general = "" } = channels;
  await soon(() => expect(engine.state.get().conversations[general]).toBeDefined());
  const threadRoot = await say(service, gus, general, "Who drives?");
  await say(service, gus, general, { type: "text", text: "You?", mentions: [userId], threadRoot });
  const summary = () => engine.state.get().local[general];
  await soon(() => expect(summary()?.mentions).toBe(1));
  await blockUser(engine, gus.userId);
  await soon(() => expect(summary()).toMatchObject({ unread: 0, mentions: 0 }));
});
