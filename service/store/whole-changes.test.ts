/** A change and its line in the log are kept together or not at all, whenever the service is stopped or the disk is full. */
import { join } from "node:path";
import Libsql from "libsql";
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { changesOf, fullCommunity } from "../testing/full-community";
import { newPerson } from "../testing/people";
import { serviceForFile } from "../testing/running";

const service = await serviceForFile();

function changeDatabase(folder: string, sql: string): void {
  const database = new Libsql(join(folder, "service.db"));
  database.exec(sql);
  database.close();
}

test("no change is kept without its line in the log", async () => {
  const owner = await newPerson(service, "Owner");
  const community = await fullCommunity(service, owner);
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
  looks.push(org, `/v2/orgs/${orgId}/pins`, `/v1/categories/${ids.category}/overwrites`);
  for (const id of [ids.channel, channels.general]) {
    looks.push(`/v1/conversations/${id}/members`, `/v1/conversations/${id}/overwrites`);
  }
  const look = () =>
    Promise.all(
      looks.map(async (path) => [
        path,
        (await request(service.origin, `GET ${path}`, null, owner.token)).body,
      ]),
    );

  const before = await look();
  for (const [route, body] of changesOf(community)) {
    const { status } = await request(service.origin, route, body, owner.token);
    expect([route, status]).toEqual([route, 500]);
    expect(await look(), route).toEqual(before);
  }
});
