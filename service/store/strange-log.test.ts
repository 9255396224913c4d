/** What a start makes of the log that it finds, with files as a crash and people leave them. */
import { copyFileSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { mkdir, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { Database } from "./database";

let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "vantro-logs-"));
  await makeCopies();
});
afterAll(() => rm(folder, { recursive: true }));

const at = (...path: string[]) => join(folder, ...path);

/** A life of the records, of which copies are made while it goes on: those of the log's file end with "-wal". */
async function makeCopies(): Promise<void> {
  await mkdir(at("life"));
  writeFileSync(at("empty"), "");
  const file = at("life/service.db");
  let database = Database.open(at("life"));
  const say = async (word: string) => {
    database.run("INSERT INTO words VALUES (?, ?)", word, "");
    await database.kept();
  };
  const copy = (name: string) => {
    copyFileSync(file, at(name));
    copyFileSync(`${file}-wal`, at(`${name}-wal`));
  };
  database.run("CREATE TABLE words (word TEXT, rest TEXT)");
  await say("one");
  database.close();
  copyFileSync(file, at("closed"));

  database = Database.open(at("life"));
  await say("two");
  copy("early");
  // The database empties its log into the file by itself, and begins it anew.
  for (let part = 0; part < 20; part++) {
    database.run("INSERT INTO words VALUES (?, ?)", "", "much ".repeat(100_000));
    database.run("DELETE FROM words WHERE word = ''");
  }
  await say("three");
  copy("middle");
  database.settle();
  await say("four");
  copy("late");
  database.close();
}

interface Case {
  /** What lies in the folder before the start. */
  file: string;
  log: string | null;
  words: string[];
  isStrange?: boolean;
}

test.each<Case>([
  // After a crash, and what somebody has kept of one.
  { file: "early", log: "early-wal", words: ["one", "two"] },
  { file: "middle", log: "middle-wal", words: ["one", "two", "three"] },
  { file: "late", log: "late-wal", words: ["one", "two", "three", "four"] },
  // The file had taken up all but the newest changes.
  { file: "late", log: null, words: ["one", "two", "three"] },
  { file: "late", log: "empty", words: ["one", "two", "three"] },
  { file: "closed", log: null, words: ["one"] },
  { file: "closed", log: "empty", words: ["one"] },
  // An older copy beside what the crash has left.
  { file: "closed", log: "early-wal", words: ["one"], isStrange: true },
  { file: "closed", log: "late-wal", words: ["one"], isStrange: true },
  { file: "early", log: "middle-wal", words: ["one"], isStrange: true },
  { file: "early", log: "late-wal", words: ["one"], isStrange: true },
  { file: "middle", log: "late-wal", words: ["one", "two"], isStrange: true },
  // And a newer one.
  { file: "late", log: "early-wal", words: ["one", "two", "three"], isStrange: true },
])("$file beside $log holds $words", async ({ file, log, words, isStrange = false }) => {
  const told = vi.spyOn(console, "error").mockReturnValue();
  const data = await mkdtemp(at("start-"));
  copyFileSync(at(file), join(data, "service.db"));
  if (log) copyFileSync(at(log), join(data, "service.db-wal"));
  // The second start finds the records as the first has left them.
  for (let start = 0; start < 2; start++) {
    const database = Database.open(data);
    expect(database.read("SELECT word FROM words WHERE word != ''")).toEqual(words);
    expect(database.read("PRAGMA integrity_check")).toEqual(["ok"]);
    database.close();
  }
  const [aside, ...others] = readdirSync(data).filter((name) => !/^service\.(db|lock)$/.test(name));
  expect([aside !== undefined, others]).toEqual([isStrange, []]);
  expect(told.mock.calls).toEqual(aside ? [[expect.stringContaining(join(data, aside))]] : []);
  if (aside && log) expect(readFileSync(join(data, aside)).equals(readFileSync(at(log)))).toBe(true);
  told.mockRestore();
});

test.each([null, "empty"])("a log without its records (%s) is left to them", async (file) => {
  const data = await mkdtemp(at("start-"));
  if (file) copyFileSync(at(file), join(data, "service.db"));
  copyFileSync(at("late-wal"), join(data, "service.db-wal"));
  expect(() => Database.open(data)).toThrow(/service\.db are missing.*Put back a copy/);
  copyFileSync(at("late"), join(data, "service.db"));
  const database = Database.open(data);
  expect(database.read("SELECT word FROM words WHERE word = 'four'")).toEqual(["four"]);
  database.close();
});
