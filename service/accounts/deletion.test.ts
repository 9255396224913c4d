/** An account with thousands of everything ends at once, and leaves nothing, whenever the service is stopped. */
import { expect, test, vi } from "vitest";
import { keepMessage } from "../conversations/messages/keep-message";
import type { MessageRecord, QueueRecord } from "../conversations/records";
import { conversationTables } from "../conversations/tables";
import { historyTables } from "../history/history-records";
import type { Service } from "../service";
import { Store } from "../store/store";
import { newPerson } from "../testing/people";
import { editRecords } from "../testing/records";
import { serviceForFile } from "../testing/running";
import { ask, openDirect, say } from "../testing/talk";

const COUNT = 300;

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");
const direct = await openDirect(service, ada, ben);
const kept = await say(service, ada, direct, "Keep this");

const message: Omit<MessageRecord, "id" | "serverTs"> = {
  conversationId: direct,
  senderUserId: ada.userId,
  senderDeviceId: null,
  cls: "message",
  payload: { type: "text", text: "unheard" },
  sentAt: 1,
  mentionAll: false,
  importedBy: null,
  onlyFor: ada.userId,
  deleted: false,
  deliveredTo: [],
};

function fill(store: Store): void {
  const others = { store, areas: [] as readonly object[] } as Service;
  const { items } = historyTables(others);
  const { queue } = conversationTables(others);
  for (let number = 1; number <= COUNT; number++) {
    keepMessage(others, { ...message, id: `own-${number}`, serverTs: number });
    const { userId, deviceId } = ada;
    items.put({ id: `${userId}:${number}`, userId, tag: "", conv: "", seq: number, ts: 1, body: "c2VhbGVk" });
    const waiting = { deviceId, number: 1e6 + number, kind: "message", messageId: kept } as const;
    const item: QueueRecord = {
      ...waiting,
      id: `${deviceId}:${waiting.number}`,
      senderUserId: "",
      createdAt: 1,
    };
    queue.put(item);
  }
}

function left(store: Store): number[] {
  const others = { store } as Service;
  const { history, queueOf } = conversationTables(others);
  return [
    historyTables(others).itemsOf.count({ userId: ada.userId }),
    queueOf.count({ deviceId: ada.deviceId }),
    history.count({ conversationId: direct, onlyFor: ada.userId }),
  ];
}

test("what is left of an account goes after it, also after a stop", async () => {
  await service.restart(() => editRecords(service.data, (store) => store.together(() => fill(store))));
  vi.spyOn(Store.prototype, "inPieces").mockResolvedValue();
  const { password, email: confirmEmail } = ada;
  await ask(service, ada, "DELETE /v2/account", { password, confirmEmail });
  const { user } = await ask(service, ben, `GET /v1/users/${ada.userId}`);
  expect(user.displayName).toBe("Deleted account");
  vi.restoreAllMocks();

  let counts: number[] = [];
  const look = async () => {
    await service.restart(() =>
      editRecords(service.data, (store) => {
        counts = left(store);
      }),
    );
    return counts;
  };
  expect(Math.min(...(await look()))).toBeGreaterThan(0);
  await expect.poll(look, { timeout: 20_000, interval: 300 }).toEqual([0, 0, 0]);
  const { messages } = await ask(service, ben, `GET /v2/conversations/${direct}/messages`);
  expect(JSON.stringify(messages)).toContain("Keep this");
});
