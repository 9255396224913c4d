import { expect, test, vi } from "vitest";
import { liveAccount } from "../../testing/two-people";
import { servePage } from "../account/testing/served-page";
import { sendText } from "./compose";
import { openDirectConversation } from "./conversations";
import type { Engine } from "./engine";
import { react } from "./own-changes";
import { setReadingLatest } from "./reading";
import { openConversation } from "./windows";

const page = servePage();

const textsIn = ({ state }: Engine, id: string) => state.get().messages[id]?.items.map(({ text }) => text);
const soon = <Value>(check: () => Value) => vi.waitFor(check, { timeout: 10_000, interval: 20 });

test("two people write to each other, and each sees how far the other is", async () => {
  const ada = await liveAccount(page.service, "Ada");
  const ben = await liveAccount(page.service, "Ben");
  const id = await openDirectConversation(ada.engine, ben.userId);
  await openConversation(ada.engine, id);
  await sendText(ada.engine, id, "Lunch?");
  expect(textsIn(ada.engine, id)).toEqual(["Lunch?"]);

  await soon(() => expect(ben.engine.state.get().local[id]).toMatchObject({ unread: 1, lastPreview: "Lunch?" }));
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
