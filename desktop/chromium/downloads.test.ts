import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../testing/files";
import { keep } from "./downloads";

test("a finished download never replaces a file and always gets a name that fits", async () => {
  const unfinished = join(temporaryFolder(), "id");
  const folder = join(temporaryFolder(), "Downloads");
  for (const [content, name] of Object.entries({
    one: "a.tar.gz",
    two: "a.tar.gz",
    three: `${"ü".repeat(300)}.pdf`,
  })) {
    writeFileSync(unfinished, content);
    await keep(unfinished, name, folder);
  }
  const files = Object.fromEntries(
    readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), "utf8")]),
  );
  expect(files).toEqual({ "a.tar.gz": "one", "a.tar (1).gz": "two", [`${"ü".repeat(100)}.pdf`]: "three" });
});
