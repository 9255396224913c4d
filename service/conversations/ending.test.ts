/*
 * Deletes a channel with thousands of messages and checks both halves of what follows: it is gone
 * for its member at once, and its records are cleared bit by bit. The service, the person and the
 * community are set up once for the file. The long past is written straight into the records
 * during a restart, and the same way of reading them later counts what is left.
 */
import { expect, test } from "vitest";
import type { Service } from "../service";
import { request } from "../testing/client";
import { newPerson } from "../testing/people";
import { editRecords } from "../testing/records";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, say } from "../testing/talk";
import { keepMessage } from "./messages/keep-message";
import type { MessageRecord } from "./records";
import { conversationTables } from "./tables";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const { channels } = await newCommunity(service, ada);
const id = channels.general ?? "";
/**
 * Far more than one step can clear: history goes in pieces of 50, so 3000 messages take about 60
 * of them.
 */
const COUNT = 3000;

const message: MessageRecord = {
  id: "",
  conversationId: id,
  senderUserId: ada.userId,
  senderDeviceId: null,
  cls: "message",
  payload: { type: "text", text: "a long talk" },
  sentAt: 1,
  serverTs: 1,
  mentionAll: false,
  importedBy: null,
  onlyFor: null,
  deleted: false,
  deliveredTo: [],
};

test("a channel with a long past is gone for all at once, and the rest of it also after a restart", async () => {
  await say(service, ada, id, "The last word");
  await service.restart(() =>
    editRecords(service.data, (store) =>
      store.together(() => {
        for (let serverTs = 1; serverTs <= COUNT; serverTs++) {
          // The object has nothing but a store, so this holds only as long as keepMessage needs
          // nothing else of the service for such a message.
          keepMessage({ store } as Service, { ...message, id: `message-${serverTs}`, serverTs });
        }
      }),
    ),
  );
  await ask(service, ada, `DELETE /v1/conversations/${id}`, { confirmName: "general" });
  const { status } = await request(service.origin, `GET /v2/conversations/${id}/messages`, null, ada.token);
  expect(status).toBe(404);
  const { conversations } = await ask(service, ada, "GET /v2/messages/summary");
  expect(conversations.map(({ conversationId }: { conversationId: string }) => conversationId)).not.toContain(
    id,
  );

  const left: number[] = [];
  const count = () =>
    editRecords(service.data, (store) => {
      const { history } = conversationTables({ store });
      // These are the words of the whole service, not of this channel alone. The zero at the end
      // can only be reached while nothing else is said in this file.
      const words = store.largeTable<{ id: string }>("words").index("id");
      left.push(history.count({ conversationId: id }) + words.count({}));
    });
  await service.restart(count);
  // Something must be left here, or the deletion did everything in one go and the continuation
  // wasn't tested.
  expect(left[0]).toBeGreaterThan(0);
  // Each try restarts the service again, so the removal has to get on across several starts.
  await expect.poll(() => service.restart(count).then(() => left.at(-1))).toBe(0);
});
