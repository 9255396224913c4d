import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { Store } from "./store";

interface Message {
  id: string;
  conversationId: string;
  serverTs: number;
  pinned: boolean;
  threadRoot: string | null;
}

let folder: string;
let store: Store;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "vantro-store-"));
  store = Store.open(folder);
});
afterEach(() => {
  store.close();
  rmSync(folder, { recursive: true });
});

function reopen(): void {
  store.close();
  store = Store.open(folder);
}

function openMessages() {
  const messages = store.largeTable<Message>("messages");
  return {
    messages,
    byConversation: messages.index("conversationId", "serverTs"),
    byThread: messages.index("threadRoot", "serverTs"),
    byPin: messages.index("conversationId", "pinned", "serverTs"),
  };
}

/** Two messages a moment, so that only the id tells them apart. */
function fill(count: number): void {
  const { messages } = openMessages();
  for (let number = 0; number < count; number++) {
    const id = `m${String(number).padStart(3, "0")}`;
    const place = {
      conversationId: number % 10 === 9 ? "other" : "talk",
      serverTs: 1000 + Math.floor(number / 2),
    };
    messages.put({
      id,
      ...place,
      pinned: number === 4,
      threadRoot: number > 5 && number < 9 ? "m005" : null,
    });
  }
}

const idsOf = (records: readonly { id: string }[]) => records.map(({ id }) => id).join(" ");

test("an index reads pages on both sides of a place, also among records of the same moment", () => {
  fill(20);
  const { messages, byConversation, byThread, byPin } = openMessages();
  const talk = { conversationId: "talk" };
  expect(idsOf(byConversation.list(talk, { limit: 3, descending: true }))).toBe("m018 m017 m016");
  const place = messages.get("m011");
  expect(idsOf(byConversation.list(talk, { before: place, limit: 3, descending: true }))).toBe(
    "m010 m008 m007",
  );
  expect(idsOf(byConversation.list(talk, { after: place, limit: 2 }))).toBe("m012 m013");
  expect(idsOf(byConversation.list(talk, { after: { serverTs: 1003 }, before: { serverTs: 1005 } }))).toBe(
    "m008",
  );
  expect(byConversation.count(talk, { after: place })).toBe(7);
  expect(idsOf(byThread.list({ threadRoot: "m005" }))).toBe("m006 m007 m008");
  expect(byThread.count({ threadRoot: null })).toBe(17);
  expect(idsOf(byPin.list({ ...talk, pinned: true }))).toBe("m004");

  byConversation.removeAll(talk, { before: place });
  expect(idsOf(byConversation.list({}))).toBe("m009 m019 m011 m012 m013 m014 m015 m016 m017 m018");
});
