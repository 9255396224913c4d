/*
 * Checks over HTTP, and on the disk, what remains once a channel is deleted. Both tests share one
 * running service, but each makes its own person and community, so neither depends on what the
 * other deleted. The first follows an attachment and a webhook of the channel; the second follows
 * the community's settings that name a start channel.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity } from "../testing/talk";

const service = await serviceForFile();

test("a deleted channel takes its files off the disk, saved ones too, and its webhooks with it", async () => {
  const ada = await newPerson(service, "Ada");
  const { orgId, channels } = await newCommunity(service, ada);
  const { general = "" } = channels;
  const headers = { authorization: `Bearer ${ada.token}`, "content-type": "application/octet-stream" };
  const place = `${service.origin}/v1/attachments?conversationId=${general}`;
  const sent = await fetch(place, { method: "POST", body: "sealed bytes", headers });
  const { id } = await sent.json();
  await ask(service, ada, `POST /v1/attachments/${id}/keep`);
  const { webhook, token } = await ask(service, ada, `POST /v1/orgs/${orgId}/channels/${general}/webhooks`);
  // A function, so that each call looks at the disk anew, as the polling below needs.
  const isThere = () => existsSync(join(service.data, "files", id));
  // Without this, a wrong path would make the later wait for false pass at once.
  expect(isThere()).toBe(true);

  await ask(service, ada, `DELETE /v1/conversations/${general}`, { confirmName: "#general" });
  // Polled because the answer to the deletion may come before the file is gone.
  await expect.poll(isThere).toBe(false);
  const address = `POST /v1/webhooks/${webhook.id}/${token}`;
  expect((await request(service.origin, address, { content: "Hello" })).status).toBe(404);
});

test("newcomers aren't sent to a channel that has gone, nor does it hold up other settings", async () => {
  const ben = await newPerson(service, "Ben");
  const { orgId, channels } = await newCommunity(service, ben);
  const { general: startChannelId, introductions } = channels;
  const settings = `/v1/orgs/${orgId}/settings`;
  const closed = { subject: "everyone", allow: [], deny: ["channels.view"] };
  await ask(service, ben, `PUT /v1/conversations/${startChannelId}/overwrites`, closed);
  const start = () => request(service.origin, `PUT ${settings}`, { startChannelId }, ben.token);
  // The channel exists, but everyone is denied "channels.view" there, so it is refused as a start;
  // with the denial emptied the same request gives 200.
  expect((await start()).status).toBe(400);
  await ask(service, ben, `PUT /v1/conversations/${startChannelId}/overwrites`, { ...closed, deny: [] });
  expect((await start()).status).toBe(200);
  await ask(service, ben, `PATCH /v1/conversations/${startChannelId}`, { archived: true });
  // Sends the now archived channel again along with a changed setting, which must still be saved.
  await ask(service, ben, `PUT ${settings}`, { startChannelId, onboardingRequired: true });
  const other = { startChannelId: introductions, onboardingRequired: false };
  await ask(service, ben, `PUT ${settings}`, other);
  await ask(service, ben, `DELETE /v1/conversations/${introductions}`, { confirmName: "introductions" });
  expect(await ask(service, ben, `GET ${settings}`)).toMatchObject({ ...other, startChannelId: null });
});
