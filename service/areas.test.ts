/** What holds for all areas together, also for those that are still to come. */
import { readdirSync, readFileSync } from "node:fs";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join, relative, resolve } from "node:path";
import Libsql from "libsql";
import { expect, test } from "vitest";
import { EMPTY_WORKSPACE_PREFS } from "../src/application/preferences/workspace-prefs";
import { DISCORD_IMPORT_DEFAULTS } from "../src/discovery/import/import-records";
import { startService } from "./server";
import { turnOnBot } from "./testing/bots";
import { connectDiscord } from "./testing/discord";
import { newPerson, type Person } from "./testing/people";
import { ask, newCommunity, newRole, say } from "./testing/talk";

/** The folders whose files a folder's own files import. */
function importedFolders(): Map<string, Set<string>> {
  const folders = new Map<string, Set<string>>();
  for (const entry of readdirSync(import.meta.dirname, { recursive: true, withFileTypes: true })) {
    const folder = relative(import.meta.dirname, entry.parentPath).split("/")[0] ?? "";
    const isMeant = /(?<!\.test)\.ts$/.test(entry.name) && folder !== "" && folder !== "testing";
    if (!isMeant) continue;
    const text = readFileSync(join(entry.parentPath, entry.name), "utf8");
    const paths = Array.from(text.matchAll(/from "(\.[^"]+)"/g), ([, path = ""]) => path);
    const targets = paths.map((path) => relative(import.meta.dirname, resolve(entry.parentPath, path)));
    const others = targets.map(dirname).filter((target) => target !== "." && !target.startsWith(".."));
    const known = folders.get(folder) ?? new Set();
    folders.set(folder, known);
    for (const other of others) known.add(other.split("/")[0] ?? "");
    known.delete(folder);
  }
  return folders;
}

test("no two folders need each other, not even by a detour", () => {
  const left = importedFolders();
  expect(left.get("conversations")).toContain("rights");
  // Folders that stand on nothing that is left are taken away, until only rings remain.
  for (let count = -1; count !== left.size; ) {
    count = left.size;
    for (const [folder, needed] of left)
      if (![...needed].some((other) => left.has(other))) left.delete(folder);
  }
  expect(Object.fromEntries(left)).toEqual({});
});

/** The tables with a record in which this text stands. */
function tablesNaming(folder: string, text: string): unknown[] {
  const database = new Libsql(join(folder, "service.db"));
  const tables = database.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").pluck().all();
  const found = tables.filter((name) =>
    database.prepare(`SELECT 1 FROM "${name}" WHERE record LIKE ? LIMIT 1`).get(`%${text}%`),
  );
  database.close();
  return found;
}

test("no area keeps anything of a community that has ended", async () => {
  const data = await mkdtemp(join(tmpdir(), "vantro-service-"));
  const service = await startService({ data, passwordCost: 2 });
  const ada = await newPerson(service, "Ada");
  const community = await newCommunity(service, ada, "Ben");
  const { orgId, channels, members } = community;
  const place = `/v1/orgs/${orgId}`;
  await newRole(service, community, "Artists", [], ...members);
  await say(service, ada, channels.general ?? "", "Hello");
  await ask(service, ada, `POST ${place}/invites/standard`, {});
  for (const key of ["levels", "wordy", "tickets"]) await turnOnBot(service, community, key);
  await say(service, ada, channels.general ?? "", "Who has a level?");
  await ask(service, ada, `POST ${place}/official-bots/wordy/game`, { guess: "about" });
  await ask(service, ada, `POST ${place}/tickets`, { about: "Help", notABugReport: true });
  await ask(service, ada, `POST ${place}/templates`, {});
  const prefs = { baseRev: 0, prefs: EMPTY_WORKSPACE_PREFS };
  await ask(service, ada, `PUT /v1/me/preferences/${orgId}`, prefs);
  const profile = { aboutMe: "Founder", pronouns: null, theme: null };
  await ask(service, ada, `PUT ${place}/members/${ada.userId}/profile`, { baseRev: 0, profile });
  const { userId } = members[0] as Person;
  await ask(service, ada, `POST ${place}/voice-bans`, { userId });
  await ask(service, ada, `PUT ${place}/safety`, { newAccountGate: "1d" });
  await ask(service, ada, "POST /v1/reports", { targetUserId: userId, reason: "spam", orgId });
  await ask(service, ada, `PUT ${place}/rules`, { channelId: null, required: false, rules: [] });
  await ask(service, ada, `POST ${place}/rules/agree`);
  await ask(service, ada, `PUT ${place}/onboarding`, { enabled: true, prompts: [] });
  await ask(service, ada, `PUT ${place}/guide`, { welcome: "Hello", tasks: [], resources: [] });
  await ask(service, ada, `PUT ${place}/discovery`, { tags: ["clay"] });
  const { id: connectionId } = await connectDiscord(service, ada, "Pixel Potters");
  const options = DISCORD_IMPORT_DEFAULTS;
  await ask(service, ada, "POST /v1/discord/imports", { connectionId, destination: { orgId }, options });
  await service.stop();
  expect(tablesNaming(data, orgId)).toEqual(
    expect.arrayContaining(["community_profiles", "experience", "first_steps", "reports"]),
  );

  const later = await startService({ data, passwordCost: 2 });
  await ask(later, ada, `DELETE ${place}`, { confirmName: "Makers", requestId: "end" });
  await later.stop();
  expect(tablesNaming(data, orgId)).toEqual([]);
  await rm(data, { recursive: true });
});
