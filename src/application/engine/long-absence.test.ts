/** Who has slept for longer than the service remembers what it had to tell sees nothing that was changed or deleted meanwhile. */
import { expect, onTestFinished, test, vi } from "vitest";
import { DAY_MS } from "../../../contract/time/durations";
import { liveAccount } from "../../testing/two-people";
import { servePage } from "../account/testing/served-page";
import { findMessage, findMessages } from "../history/backup-copies";
import { searchMessages } from "../lists/message-search";
import type { LocalMessage } from "../messages/local-message";
import { openDirectConversation } from "./conversations";
import type { Engine } from "./engine";
import { sendText } from "./messages/compose";
import { outboxSettled } from "./messages/outbox";
import { deleteForEveryone, editMessage, setPinned } from "./messages/own-changes";
import { threadActivity } from "./messages/threads";
import { openConversation } from "./messages/windows";
import { watchLines } from "./testing/lines";

const page = servePage();

const soon = <Value>(check: () => Value) => vi.waitFor(check, { timeout: 100_000, interval: 10 });
const shownIn = ({ state }: Engine, id: string) => state.get().messages[id]?.items ?? [];
const wordsOf = (messages: readonly (LocalMessage | null | undefined)[]) =>
  messages.flatMap((message) => message?.text || []);

type Ids = Record<"conversation" | "changed" | "deleted", string>;

const ROADS: [string, (engine: Engine, ids: Ids) => Promise<unknown>, unknown][] = [
  ["searching", async (engine) => wordsOf((await searchMessages(engine, "plan")).messages), ["a plan"]],
  [
    "searching without words",
    async (engine) => wordsOf((await searchMessages(engine, "from:Ada")).messages),
    ["another idea", "a plan"],
  ],
  [
    "what is saved for later",
    async (engine, { changed, deleted }) =>
      wordsOf([await findMessage(engine, changed), await findMessage(engine, deleted)]),
    ["another idea"],
  ],
  ["what is pinned", async (engine) => wordsOf(await findMessages(engine, ({ pinned }) => pinned, 9)), []],
  [
    "the threads",
    async (engine) => wordsOf((await threadActivity(engine)).map(({ root }) => root)),
    ["another idea"],
  ],
  [
    "the conversation, from the first moment on",
    async (engine, { conversation }) => {
      const opening = openConversation(engine, conversation);
      const first = wordsOf(shownIn(engine, conversation));
      await opening;
      return [first, wordsOf(shownIn(engine, conversation))];
    },
    [[], ["a plan", "another idea", "indeed"]],
  ],
  [
    "the list of conversations",
    (engine, { conversation }) =>
      soon(() => {
        const { lastPreview } = engine.state.get().local[conversation] ?? {};
        expect(lastPreview).toBeTruthy();
        return lastPreview;
      }),
    "another idea",
  ],
  [
    "the next start",
    async (engine) => {
      await engine.snapshots.flush();
      return JSON.stringify(await engine.snapshots.restore()).match(/(another|the last) plan/g);
    },
    null,
  ],
];

test.each(ROADS.map((road, index) => [...road, index] as const))("%s", async (_, look, expected, index) => {
  const lines = watchLines();
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const ada = await liveAccount(page.service, `Ada${index}`);
  const ben = await liveAccount(page.service, `Ben${index}`);
  const id = await openDirectConversation(ada.engine, ben.userId);
  for (const { engine } of [ada, ben]) await openConversation(engine, id);
  for (const text of ["a plan", "another plan", "the last plan"]) await sendText(ada.engine, id, text);
  await outboxSettled(ada.engine);
  const [, changed, deleted] = shownIn(ada.engine, id);
  if (!changed || !deleted) return expect.unreachable("Ada has written three messages");
  await setPinned(ada.engine, deleted, true);
  await soon(() => expect(shownIn(ben.engine, id)[2]).toMatchObject({ pinned: true }));
  await sendText(ben.engine, id, "indeed", { threadRoot: changed.id });
  await outboxSettled(ben.engine);
  await openConversation(ben.engine, null);

  lines[1]?.fallSilent();
  await editMessage(ada.engine, changed, "another idea");
  await deleteForEveryone(ada.engine, deleted);
  await outboxSettled(ada.engine);
  const connections = lines.length;
  vi.setSystemTime(Date.now() + 40 * DAY_MS);
  vi.advanceTimersByTime(25_000);
  await soon(() => expect(lines.length).toBeGreaterThan(connections));
  await soon(() => expect(ben.engine.socket.awayMs).toBeGreaterThan(DAY_MS));
  await ben.engine.socket.idle();
  expect(await look(ben.engine, { conversation: id, changed: changed.id, deleted: deleted.id })).toEqual(
    expected,
  );
});
