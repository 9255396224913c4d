/** A change and its line in the log are kept together or not at all, whenever the service is stopped or the disk is full. */
import { join } from "node:path";
import Libsql from "libsql";
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { changesOf, fullCommunity, sendPicture } from "../testing/full-community";
import { newPerson } from "../testing/people";
import { serviceForFile, startTestService } from "../testing/running";
import { ask } from "../testing/talk";

const service = await serviceForFile();

/**
 * Works through a connection of its own, past the service's `Database`, so tables that a running
 * service has in memory learn nothing of it. That is why it is called in the course of a restart.
 */
function changeDatabase(folder: string, sql: string): void {
  const database = new Libsql(join(folder, "service.db"));
  database.exec(sql);
  database.close();
}

test("no change is kept without its line in the log", async () => {
  const owner = await newPerson(service, "Owner");
  const community = await fullCommunity(service, owner);
  // ABORT takes back only the statement that failed. What a change wrote before its line in the
  // log stays in the open transaction, and goes only if the whole of it is rolled back. The
  // trigger is part of the database file, so it also holds for the service that starts on it.
  const refuse = "SELECT RAISE(ABORT, 'The disk is full')";
  const trigger = `CREATE TRIGGER full BEFORE INSERT ON activity BEGIN ${refuse}; END`;
  await service.restart(() => changeDatabase(service.data, trigger));

  const { orgId, ids, channels } = community;
  const org = `/v1/orgs/${orgId}`;
  const looks = [
    ...["settings", "safety", "members", "roles", "channels", "categories", "bans", "voice-bans", "reports"],
    ...["meetings", "rules", "onboarding", "lobby/settings", "discovery", "invites", "templates"],
    ...["official-bots", `channels/${ids.channel}/messages/${ids.message}/reaction-roles`],
    `channels/${ids.channel}/webhooks`,
  ].map((name) => `${org}/${name}`);
  // These lie outside the organization's own path, so they are added whole instead of by the
  // prefix above.
  looks.push(org, `/v2/orgs/${orgId}/pins`, `/v1/categories/${ids.category}/overwrites`);
  for (const id of [ids.channel, channels.general]) {
    looks.push(`/v1/conversations/${id}/members`, `/v1/conversations/${id}/overwrites`);
  }
  // Each body stands beside its path, so that a difference tells which view has changed.
  const look = () =>
    Promise.all(
      looks.map(async (path) => [
        path,
        (await request(service.origin, `GET ${path}`, null, owner.token)).body,
      ]),
    );

  // One look serves for the whole loop, since each refused change has to leave everything as it
  // was. A trace of one would also fail the changes after it.
  const before = await look();
  for (const [route, body] of changesOf(community)) {
    const { status } = await request(service.origin, route, body, owner.token);
    expect([route, status]).toEqual([route, 500]);
    // Small tables answer from memory, so this also finds a record that stayed changed there
    // although the database took it back.
    expect(await look(), route).toEqual(before);
  }
});

test("what no other test changes is kept in one piece", async () => {
  // A service of its own, in place of the file's: that one still has the trigger in its database,
  // under which no line gets into `activity`.
  const service = await startTestService();
  const owner = await newPerson(service, "Maker");
  const { orgId, ids } = await fullCommunity(service, owner);
  const org = `/v1/orgs/${orgId}`;
  const webhook = `${org}/channels/${ids.channel}/webhooks/${ids.webhook}`;
  const reactionRoles = `${org}/channels/${ids.channel}/messages/${ids.message}/reaction-roles`;
  const stage = `/v1/conversations/${ids.room}/stage/speakers/${owner.userId}`;
  const app = { name: "Calendar", redirectUris: ["https://seeds.test/"] };
  await ask(service, owner, `PATCH /v1/conversations/${ids.room}`, { stage: true });
  await ask(service, owner, `PUT ${org}/official-bots/welcomer`, { enabled: true });
  const { app: made } = await ask(service, owner, "POST /v2/developer/apps", app);

  const pictures = [`${org}/photo`, `${org}/banner`, `${webhook}/avatar`, "/v1/users/me/photo"];
  pictures.push(`${org}/official-bots/welcomer/avatar`);
  // Five places, each filled and then emptied, make ten changes. Emptying comes second so that
  // there is a picture to remove.
  for (const place of pictures) {
    await sendPicture(service, owner, `PUT ${place}`);
    await ask(service, owner, `DELETE ${place}`);
  }
  // The order counts: what one entry sets, a later one takes away, and the app is renamed before
  // it is deleted.
  const changes: [route: string, body?: object][] = [
    [`POST ${org}/official-bots/welcomer/test`, {}],
    [`PATCH ${webhook}`, { name: "Renamed" }],
    [`PUT ${reactionRoles}`, { reactionRoles: [{ emoji: "🎨", roleId: ids.role }] }],
    [`DELETE ${reactionRoles}`],
    [`PUT /v2/orgs/${orgId}/pins/${ids.pin}/holders/${ids.user}`],
    [`DELETE /v2/orgs/${orgId}/pins/${ids.pin}/holders/${ids.user}`],
    [`PUT ${org}/voice/members/${ids.user}/mute`, { muted: true }],
    [`DELETE ${org}/templates`],
    [`PUT ${stage}`],
    [`DELETE ${stage}`],
    [`PATCH /v2/developer/apps/${made.id}`, { ...app, name: "Almanac" }],
    [`DELETE /v2/developer/apps/${made.id}`],
    ["PATCH /v2/account", { name: "Somebody" }],
    ["DELETE /v2/account/key-backup"],
  ];
  // One after the other, as changes sent at the same time could overtake those they build on.
  for (const [route, body] of changes) await ask(service, owner, route, body);
  // Each service looks at the changes that it was asked for.
  await service.end();
});
