import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Libsql from "libsql";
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

test("a small table finds its records by a value that they share, also after changes and after a failure", () => {
  const devices = store.table<{ id: string; userId: string }>("devices");
  devices.put({ id: "phone", userId: "ada" });
  const idsBy = (userId: string) => devices.listBy("userId", userId).map(({ id }) => id);
  expect(idsBy("ada")).toEqual(["phone"]);
  devices.put({ id: "laptop", userId: "ben" });
  devices.update("phone", { userId: "ben" });
  devices.remove("laptop");
  expect([idsBy("ada"), idsBy("ben")]).toEqual([[], ["phone"]]);
  const failing = () =>
    store.together(() => {
      devices.remove("phone");
      throw new Error("too late");
    });
  expect(failing).toThrow("too late");
  expect(idsBy("ben")).toEqual(["phone"]);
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
  expect(byConversation.ids(talk, { limit: 3, descending: true })).toEqual(["m018", "m017", "m016"]);
  expect(byConversation.ids({ conversationId: "nowhere" })).toEqual([]);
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

test("changes made together are kept together, in both kinds of tables and whatever stands around them", () => {
  const names = store.table<{ id: string; name: string }>("names");
  const { messages } = openMessages();
  names.put({ id: "a", name: "Ada" });
  const others = store.table<{ id: string }>("others");
  const other = others.put({ id: "other" });
  fill(1);
  store.together(() => {
    names.put({ id: "b", name: "Bo" });
    const failing = () =>
      store.together(() => {
        names.update("a", { name: "Eve" });
        names.remove("b");
        messages.update("m000", { serverTs: 5 });
        store.largeTable("late").put({ id: "late" });
        throw new Error("no");
      });
    expect(failing).toThrow("no");
    expect(names.filter(() => true).map(({ name }) => name)).toEqual(["Ada", "Bo"]);
  });
  // Whoever is refused again and again mustn't make the service read everything again each time.
  expect(others.get("other")).toBe(other);
  store.largeTable("late").put({ id: "late" });
  expect(() => store.together(async () => {})).toThrow("can't wait");
  reopen();
  expect(store.table("names").filter(() => true)).toEqual([
    { id: "a", name: "Ada" },
    { id: "b", name: "Bo" },
  ]);
  expect(store.largeTable("late").get("late")).toEqual({ id: "late" });
  expect(store.largeTable<Message>("messages").get("m000")?.serverTs).toBe(1000);
});

test("what follows a change waits until it is kept, and doesn't happen when it is taken back", () => {
  const happened: string[] = [];
  const follow = (name: string) => store.afterwards(() => happened.push(name));
  store.together(() => {
    follow("kept");
    const failing = () =>
      store.together(() => {
        follow("taken back");
        throw new Error("no");
      });
    expect(failing).toThrow("no");
    expect(happened).toEqual([]);
  });
  follow("at once");
  expect(happened).toEqual(["kept", "at once"]);
});

test("records are counted by a value and removed some at a time, without a look at all", () => {
  fill(20);
  const { byConversation, byThread } = openMessages();
  const counts = byConversation.countEach("conversationId", {}, { serverTs: 1004 });
  expect([...counts]).toEqual([
    ["other", 1],
    ["talk", 9],
  ]);
  expect(() => byConversation.countEach("serverTs", {}, { id: "m" })).toThrow(/goes by/);
  expect([2, 2, 2].map((limit) => byThread.removeSome({ threadRoot: "m005" }, limit))).toEqual([2, 1, 0]);
  expect(byThread.count({})).toBe(17);
});

test("records, their order and the numbers given out outlive a restart", () => {
  const names = store.table<{ id: string; name: string }>("names");
  for (const id of ["c", "a", "b"]) names.put({ id, name: id });
  names.update("c", { name: "changed" });
  names.remove("a");
  fill(3);
  expect([store.nextNumber("queue"), store.nextNumber("queue"), store.nextNumber("log")]).toEqual([1, 2, 1]);
  reopen();
  expect(store.table("names").filter(() => true)).toEqual([
    { id: "c", name: "changed" },
    { id: "b", name: "b" },
  ]);
  expect(store.nextNumber("queue")).toBe(3);
  // Declared only now, the index knows the earlier records too.
  const byPlace = store.largeTable<Message>("messages").index("serverTs");
  expect(idsOf(byPlace.list({}, { descending: true }))).toBe("m002 m001 m000");
});

test("an index refuses what it isn't made for, so that no condition is passed over", () => {
  const { byPin } = openMessages();
  const misuses = [
    () => byPin.list({ pinned: true }),
    () => byPin.list({ conversationId: undefined }),
    () => byPin.list({ conversationId: "talk" }, { before: { serverTs: 1 } }),
    () => byPin.removeAll({ conversationId: "talk", threadRoot: "m1" } as object),
  ];
  for (const misuse of misuses) expect(misuse).toThrow(/goes by conversationId, pinned, serverTs, id/);
  expect(() => store.largeTable('x"; DROP TABLE messages')).toThrow("can't name");
});

test("data that can't be used is explained in one sentence", () => {
  expect(() => Store.open(folder)).toThrow(/^Another service is already running on .*service\.db\.$/);
  const other = join(folder, "other");
  mkdirSync(other);
  const file = join(other, "service.db");
  writeFileSync(file, "not a database, whatever its name says".repeat(100));
  expect(() => Store.open(other)).toThrow(
    `The records in ${file} are damaged. Move the whole folder away, then put a copy in its place or begin anew.`,
  );
  expect(() => Store.open(file)).toThrow(/^The data folder .* can't be written: .*\. Choose another\.$/);
});

interface Said {
  id: string;
  text: string;
}

/** As a crash leaves them at this moment, or somebody who puts back the records alone. */
function newFolder(name: string, { records, log }: Record<"records" | "log", string>): string {
  const made = join(folder, name);
  mkdirSync(made);
  copyFileSync(join(records, "service.db"), join(made, "service.db"));
  if (log) copyFileSync(join(log, "service.db-wal"), join(made, "service.db-wal"));
  return made;
}

test("what was kept outlives two crashes in a row, also when the log was full at the first one", () => {
  const say = (to: Store, id: string, text = "") => to.table<Said>("said").put({ id, text });
  say(store, "much", "much ".repeat(900_000));
  const first = newFolder("first", { records: folder, log: folder });
  const between = Store.open(first);
  say(between, "more");
  const last = Store.open(newFolder("last", { records: first, log: first }));
  expect(last.table("said").filter(() => true)).toHaveLength(2);
  for (const opened of [between, last]) opened.close();
});

test("an older copy of the records that is put back beside a newer log is told to be damaged", () => {
  fill(10);
  store.close();
  const older = newFolder("older", { records: folder, log: "" });
  store = Store.open(folder);
  fill(500);
  store.settle();
  fill(1000);
  const mixed = newFolder("mixed", { records: older, log: folder });
  expect(() => Store.open(mixed)).toThrow(/damaged\. Move the whole folder away/);
});

test.each<[string, number, RegExp | null]>([
  ["an earlier format", 0, /another version of Vantro.*move the whole folder away/],
  ["a later format", 2, /another version of Vantro/],
  ["a number drawn by lot", 2 ** 30, null],
])("records with %s are refused, or stay open", (_, format, refusal) => {
  store.table("said").put({ id: "hello" });
  store.settle();
  const other = newFolder("other", { records: folder, log: "" });
  const file = new Libsql(join(other, "service.db"));
  file.exec(`PRAGMA user_version = ${format}`);
  file.close();
  if (refusal) return expect(() => Store.open(other)).toThrow(refusal);
  for (let start = 0; start < 2; start++) {
    const opened = Store.open(other);
    expect(opened.table("said").get("hello")).toBeDefined();
    opened.close();
  }
});
