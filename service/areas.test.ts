/** What holds for all areas together, also for those that are still to come. */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join, relative, resolve } from "node:path";
import Libsql from "libsql";
import { expect, test } from "vitest";
import { EMPTY_WORKSPACE_PREFS } from "../contract/conversations/workspace-prefs";
import { startService } from "./server";
import type { Area } from "./service";
import { turnOnBot } from "./testing/bots";
import { connectDiscord } from "./testing/discord";
import { connectAccount, startConnecting } from "./testing/linked-accounts";
import { mailedCode, newPerson, type Person } from "./testing/people";
import { listen } from "./testing/socket";
import { ask, newCommunity, newRole, openDirect, say, secondDevice } from "./testing/talk";

/** The folders whose files a folder's own files import. */
function importedFolders(): Map<string, Set<string>> {
  // Maps each top folder to the top folders it imports from, itself left out. Nested folders count
  // towards the top one.
  const folders = new Map<string, Set<string>>();
  for (const entry of readdirSync(import.meta.dirname, { recursive: true, withFileTypes: true })) {
    // Files that lie right beside this test get an empty folder name and are passed over below, so
    // what joins the areas together may import them all.
    const folder = relative(import.meta.dirname, entry.parentPath).split("/")[0] ?? "";
    // The lookbehind turns away names like "areas.test.ts" but lets "tables.ts" through. Tests and
    // the helpers in "testing" may reach across folders without counting as a need.
    const isMeant = /(?<!\.test)\.ts$/.test(entry.name) && folder !== "" && folder !== "testing";
    if (!isMeant) continue;
    const text = readFileSync(join(entry.parentPath, entry.name), "utf8");
    // Only relative paths after `from` in double quotes are seen. Packages have no leading dot and
    // drop out, while `import type` counts like any other import.
    const paths = Array.from(text.matchAll(/from "(\.[^"]+)"/g), ([, path = ""]) => path);
    const targets = paths.map((path) => relative(import.meta.dirname, resolve(entry.parentPath, path)));
    // In accounts/workspaces.ts, "../rights/tables" becomes "rights/tables" and so "rights".
    // "../service" becomes "service", whose dirname is ".", and is dropped, as is whatever lies
    // outside this folder.
    const others = targets.map(dirname).filter((target) => target !== "." && !target.startsWith(".."));
    const known = folders.get(folder) ?? new Set();
    folders.set(folder, known);
    for (const other of others) known.add(other.split("/")[0] ?? "");
    // Files of one folder may import each other. If the folder stayed in its own set, it would
    // seem to need itself and could never be taken away in the test below.
    known.delete(folder);
  }
  return folders;
}

test("no two folders need each other, not even by a detour", () => {
  const left = importedFolders();
  // Proves that imports are found at all. With an empty map the loop would end at once and the
  // test would pass without having looked at anything.
  expect(left.get("conversations")).toContain("rights");
  // Folders that stand on nothing that is left are taken away, until only rings remain.
  for (let count = -1; count !== left.size; ) {
    // Goes on until a whole round takes nothing away. If a needs b and b needs c, the first round
    // removes c, the second b, the third a, and a fourth sees no change. Starting at -1 lets the
    // first round run whatever the size.
    count = left.size;
    // A Map allows the entry at hand to be deleted during the walk, so a folder can already profit
    // from one removed earlier in the same round.
    for (const [folder, needed] of left)
      if (![...needed].some((other) => left.has(other))) left.delete(folder);
  }
  // On failure this shows the rings with what they import, together with any folder that leads
  // into one, as that can't be taken away either.
  expect(Object.fromEntries(left)).toEqual({});
});

/** The folder's own files, without its tests. */
function sourcesOf(folder: string): string[] {
  const entries = readdirSync(join(import.meta.dirname, folder), { recursive: true, withFileTypes: true });
  const files = entries.filter(({ name }) => /(?<!\.test)\.ts$/.test(name));
  return files.map(({ parentPath, name }) => readFileSync(join(parentPath, name), "utf8"));
}

/** They keep something, and none of it has to go with an account. */
const KEEP_IT_WITHOUT_ITS_MAKER = ["expressions", "guides", "reaction-roles", "usage", "webhooks"];

test("an area that keeps something says what of it goes with an account", async () => {
  // A folder is an area if it has an area.ts directly in it. A new one is therefore covered
  // without being named here.
  const areas = readdirSync(import.meta.dirname).filter((name) =>
    existsSync(join(import.meta.dirname, name, "area.ts")),
  );
  // Keeping something is told from the source text: a property called `table` or `largeTable`
  // anywhere in the folder. The `\b` keeps longer names such as `.tables` from matching.
  const keeping = areas.filter((name) => sourcesOf(name).some((text) => /\.(?:t|largeT)able\b/.test(text)));
  expect(keeping).toContain("reminders");
  const forgetNobody: string[] = [];
  for (const name of keeping) {
    // Takes the first exported value, and a module lists its exports by name in alphabetical
    // order. Another value exported from area.ts could thus stand in the area's place. Exported
    // types don't matter, since they are gone at run time.
    const area = Object.values<Area>(await import(`./${name}/area.ts`))[0];
    if (!area?.forgetUser) forgetNobody.push(name);
  }
  // The accounts' own area is the one that ends them.
  const advice = "Give a new area its forgetUser, or list it where nothing of anybody's is in it";
  // Compared exactly and in order. An area on the list that gains a forgetUser fails here too
  // until it is taken off, and new entries belong where the folder listing puts them.
  expect(forgetNobody, advice).toEqual(["accounts", ...KEEP_IT_WITHOUT_ITS_MAKER]);
});

/** The tables with a record in which this text stands. */
function tablesNaming(folder: string, text: string): unknown[] {
  const database = new Libsql(join(folder, "service.db"));
  // The names come from the database itself, so a table added later is searched without a change
  // here. `pluck` gives the bare first column instead of row objects.
  const tables = database.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").pluck().all();
  // In small_tables the name is read from the matching rows. For any other table it is a quoted
  // constant, so with DISTINCT three matching records in "messages" still give "messages" once.
  const found = tables.flatMap((table) => {
    // The small ones share a table of the database.
    const name = table === "small_tables" ? "name" : `'${table}'`;
    return database
      .prepare(`SELECT DISTINCT ${name} FROM "${table}" WHERE record LIKE ?`)
      .pluck()
      .all(`%${text}%`);
  });
  database.close();
  return found;
}

// First leaves traces of the community in as many areas as it can, then ends it and looks for its
// id. An area that starts to keep something by community is only tested if a request here makes it
// do so.
test("no area keeps anything of a community that has ended", async () => {
  const data = await mkdtemp(join(tmpdir(), "vantro-service-"));
  const service = await startService({ data, passwordCost: 2 });
  const ada = await newPerson(service, "Ada");
  const community = await newCommunity(service, ada, "Ben");
  const { orgId, channels, members } = community;
  const place = `/v1/orgs/${orgId}`;
  const { id: roleId } = await newRole(service, community, "Artists", [], ...members);
  const hello = await say(service, ada, channels.general ?? "", "Hello");
  const reactionRoles = [{ emoji: "🎨", roleId }];
  const message = `${place}/channels/${channels.general}/messages/${hello}`;
  await ask(service, ada, `PUT ${message}/reaction-roles`, { reactionRoles });
  const { invite } = await ask(service, ada, `POST ${place}/invites/standard`, {});
  await ask(service, await newPerson(service, "Guest"), "POST /v1/invites/accept", { code: invite.code });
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
  // The role was given to the members when it was made, so there is one to take away here.
  await ask(service, ada, `DELETE /v1/roles/${roleId}/members/${userId}`);
  await ask(service, ada, `PUT ${place}/safety`, { newAccountGate: "1d" });
  await ask(service, ada, "POST /v1/reports", { targetUserId: userId, reason: "spam", orgId });
  await ask(service, ada, `PUT ${place}/rules`, { channelId: null, required: false, rules: [] });
  await ask(service, ada, `POST ${place}/rules/agree`);
  await ask(service, ada, `PUT ${place}/onboarding`, { enabled: true, prompts: [] });
  await ask(service, ada, `PUT ${place}/guide`, { welcome: "Hello", tasks: [], resources: [] });
  await ask(service, ada, `PUT ${place}/discovery`, { tags: ["clay"] });
  const { id: connectionId } = await connectDiscord(service, ada, "Pixel Potters");
  const options = { icon: true, roles: true, rolePermissions: false, channels: true, emojis: true };
  await ask(service, ada, "POST /v1/discord/imports", { connectionId, destination: { orgId }, options });
  await (await listen(service, ada)).close();
  await service.stop();
  // The counterproof: these tables did name the community before it ended. Without it, the empty
  // result at the end could just mean that nothing had been written. Further tables may be there
  // too.
  expect(tablesNaming(data, orgId)).toEqual(
    expect.arrayContaining([
      "community_profiles",
      "experience",
      "first_steps",
      "invitees",
      "reports",
      "taken_roles",
    ]),
  );

  // A second service on the same folder has only what was stored to go by, so the clearing can't
  // lean on anything the first one held in memory.
  const later = await startService({ data, passwordCost: 2 });
  await ask(later, ada, `DELETE ${place}`, { confirmName: "Makers", requestId: "end" });
  await later.stop();
  expect(tablesNaming(data, orgId)).toEqual([]);
  await rm(data, { recursive: true });
});

test("no area keeps anything of a channel that is deleted", async () => {
  const data = await mkdtemp(join(tmpdir(), "vantro-service-"));
  const service = await startService({ data, passwordCost: 2 });
  const ada = await newPerson(service, "Ada");
  const community = await newCommunity(service, ada, "Ben");
  const place = `/v1/orgs/${community.orgId}`;
  const { id: roleId } = await newRole(service, community, "Artists", []);
  for (const key of ["giveaways", "starboard", "tickets"]) await turnOnBot(service, community, key);
  const { channel } = await ask(service, ada, `POST ${place}/channels`, { name: "board", kind: "PUBLIC" });
  const starboard = `PUT ${place}/official-bots/starboard`;
  // With a threshold of 1 and selfStar on, Ada's single star on her own message is enough. The
  // board is a channel of its own, so deleting "general" takes away the starred message's home and
  // not the board.
  await ask(service, ada, starboard, { settings: { channelId: channel.id, threshold: 1, selfStar: true } });
  const general = community.channels.general ?? "";
  const hello = await say(service, ada, general, "Hello");
  await say(service, ada, general, { type: "reaction", target: hello, emoji: "⭐" });
  await say(service, ada, general, "!giveaway 2d 1 Seeds");
  const reactionRoles = [{ emoji: "🎨", roleId }];
  const message = `${place}/channels/${general}/messages/${hello}`;
  await ask(service, ada, `PUT ${message}/reaction-roles`, { reactionRoles });
  await ask(service, ada, `POST ${place}/channels/${general}/webhooks`, {});
  const { ticket } = await ask(service, ada, `POST ${place}/tickets`, {
    about: "Quinces",
    notABugReport: true,
  });
  await (await listen(service, ada)).close();
  await service.stop();
  expect(tablesNaming(data, general)).toEqual(
    expect.arrayContaining(["giveaways", "reaction_roles", "starred_messages", "webhooks"]),
  );

  const later = await startService({ data, passwordCost: 2 });
  // Each id goes with the name that has to be confirmed for it. The ticket's channel is deleted in
  // the same way as an ordinary one.
  const channels = [
    [general, "general"],
    [ticket.channelId, ticket.name],
  ];
  for (const [id, confirmName] of channels)
    await ask(later, ada, `DELETE /v1/conversations/${id}`, { confirmName });
  // Nobody gets the number of another.
  const next = await ask(later, ada, `POST ${place}/tickets`, { about: "Pears", notABugReport: true });
  expect(next.ticket.number).toBe(1);
  await later.stop();
  // An exact match: "activity" still names the deleted channel and no other table may. Of the
  // ticket's channel not even that remains.
  expect(tablesNaming(data, general)).toEqual(["activity"]);
  expect(tablesNaming(data, ticket.channelId)).toEqual([]);
  await rm(data, { recursive: true });
});

// Ada leaves her traces in two kinds: telling words that must vanish from the files altogether,
// and her bare id, which may stay in the tables listed at the end.
test("of an account that has ended only that is kept which others have received", async () => {
  const data = await mkdtemp(join(tmpdir(), "vantro-service-"));
  const service = await startService({ data, passwordCost: 2 });
  const ben = await newPerson(service, "Ben");
  const ada = await newPerson(service, "Adalbertine");
  const laptop = await secondDevice(service, ada);
  // Ben makes the community, not Ada, so it goes on when her account ends.
  const community = await newCommunity(service, ben, "Carl");
  const { orgId, channels, members } = community;
  const place = `/v1/orgs/${orgId}`;
  for (const key of ["levels", "wordy"]) await turnOnBot(service, community, key);
  await ask(service, ben, `POST ${place}/members`, { userIds: [ada.userId] });
  const { id: roleId } = await newRole(service, community, "Artists", [], ada);
  await ask(service, ben, `DELETE /v1/roles/${roleId}/members/${ada.userId}`);
  const { channel: backstage } = await ask(service, ben, `POST ${place}/channels`, {
    name: "backstage",
    kind: "PRIVATE",
  });
  await ask(service, ben, `PUT /v1/conversations/${backstage.id}/members/${ada.userId}`, {});
  // What others receive from Ada holds none of the words searched for later. Those messages stay,
  // so a "quinces" in one of them would fail the search.
  await say(service, ada, channels.general ?? "", "Good morning");
  await ask(service, ada, `POST ${place}/official-bots/wordy/game`, { guess: "about" });
  const profile = { aboutMe: "I grow quinces", pronouns: null, theme: null };
  await ask(service, ada, `PUT ${place}/members/${ada.userId}/profile`, { baseRev: 0, profile });

  const talk = await openDirect(service, ada, ben);
  await say(service, ada, talk, "Hello Ben");
  const { userId: strangerId } = members[0] as Person;
  // The block comes before Ada writes, so her message about quinces reaches nobody and has to go
  // with her.
  await ask(service, members[0] as Person, "POST /v1/blocks", { userId: ada.userId });
  const unheard = await openDirect(service, ada, members[0] as Person);
  await say(service, ada, unheard, "Nobody hears of my quinces");
  const group = { name: "Two", memberIds: [ben.userId] };
  const { conversation } = await ask(service, ada, "POST /v1/conversations/group", group);
  await say(service, ada, conversation.id, "Just us");

  const { password, userId } = ada;
  await ask(service, ada, "PATCH /v1/users/me", { phone: "+4915112345678", aboutMe: "Quinces, quinces" });
  await ask(service, ada, "PUT /v1/me/preferences/personal", { baseRev: 0, prefs: EMPTY_WORKSPACE_PREFS });
  // This person has blocked Ada, so the request may be refused. The test goes on either way.
  await ask(service, ada, "POST /v1/connections", { userId: strangerId }).catch(() => {});
  await ask(service, ben, "POST /v1/reports", { targetUserId: userId, reason: "spam", orgId });
  const bug = {
    summary: "Quinces",
    details: "They don't fit into the window",
    page: "/home",
    client: "Vantro",
  };
  await ask(service, ada, "POST /v1/bug-reports", bug);
  await ask(service, ada, "POST /v2/account/totp/setup", { password });
  await ask(service, ada, "POST /v2/account/recovery-codes", { password });
  const newEmail = "adalbertine@elsewhere.test";
  await ask(service, ada, "POST /v2/account/email", { password, newEmail });
  // The new address has to be confirmed before the account is ended, because the deletion below is
  // confirmed with it.
  await ask(service, ada, "POST /v2/account/email/confirm", { code: mailedCode(service, newEmail) });
  await ask(service, ada, "PUT /v1/devices/current/fcm", { token: "to adalbertine" });
  await connectAccount(service, ada, "steam", { name: "adalbertine" });
  await startConnecting(service, ada, "trakt");

  await ask(service, ada, "DELETE /v2/account", { password, confirmEmail: newEmail });
  // The first letters are missing because the search minds upper and lower case: "uinces" finds
  // both "Quinces" and "quinces". The phone number goes without its plus sign.
  const words = ["dalbertine", "uinces", "4915112345678", ada.grant.account.id, laptop.deviceId];
  // While the service goes on, and also in what its database doesn't use any more.
  const stored = ["service.db", "service.db-wal"].map((name) => readFileSync(join(data, name)));
  expect(words.filter((word) => stored.some((file) => file.includes(word)))).toEqual([]);
  await service.stop();
  // What the others still have goes by the id alone.
  const received = ["activity", "blocks", "clocks", "conversations", "members", "messages", "queue"];
  // Both sides are sorted, as the order of the tables means nothing. The match is exact, so a
  // table that newly keeps her id fails, and so does one that loses what the others should still
  // have.
  expect(tablesNaming(data, userId).sort()).toEqual([...received, "gone-people"].sort());
  await rm(data, { recursive: true });
});
