/*
 * Runs guides through the service's own routes: owners and editors replace them with PUT, and
 * members read them from the list of their communities. One test follows ids, descriptions and a
 * deleted channel; the other compares what a member and an editor are told of a private channel.
 */
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole } from "../testing/talk";

const service = await serviceForFile();

test("a guide keeps its ids and descriptions, and leads nowhere once a channel has gone", async () => {
  const ada = await newPerson(service, "Ada");
  const { orgId, channels, members } = await newCommunity(service, ada, "Ben");
  const [ben = ada] = members;
  const place = `/v1/orgs/${orgId}`;
  const guideOf = async () => (await ask(service, ben, "GET /v1/orgs")).orgs[0].guide;
  expect(await guideOf()).toBeNull();

  const { general, welcome } = channels;
  const resource = { title: "FAQ", channelId: welcome, description: "Short answers" };
  const tasks = [{ title: "Say hello", channelId: general }];
  await ask(service, ada, `PUT ${place}/guide`, { welcome: " Hi ", tasks, resources: [resource] });
  const first = await guideOf();
  expect(first).toMatchObject({ welcome: "Hi", tasks, resources: [resource] });

  // Sends the resource as a page would that knows no descriptions: the id stays, the description
  // is missing altogether.
  const { description: _, ...plain } = first.resources[0];
  // The new resource comes first, so the old one moves from place 0 to 1 and can be matched by its
  // id but not by its place.
  const next = {
    ...first,
    resources: [
      { title: "New", channelId: general },
      { ...plain, title: "Answers" },
    ],
  };
  await ask(service, ada, `PUT ${place}/guide`, next);
  const { tasks: kept, resources } = await guideOf();
  expect(kept).toEqual(first.tasks);
  expect(resources[1]).toEqual({ ...first.resources[0], title: "Answers" });

  await ask(service, ada, `DELETE /v1/conversations/${general}`, { confirmName: "general" });
  // The task outlives its channel and merely leads nowhere.
  expect((await guideOf()).tasks).toEqual([{ ...first.tasks[0], channelId: null }]);
  // `next` still names the deleted channel, so the whole guide is refused.
  const { status } = await request(service.origin, `PUT ${place}/guide`, next, ada.token);
  expect(status).toBe(404);
  // A body of JSON `null` removes the guide, which is different from sending no body.
  const response = await fetch(`${service.origin}${place}/guide`, {
    method: "PUT",
    headers: { "content-type": "application/json", authorization: `Bearer ${ada.token}` },
    body: "null",
  });
  expect(response.status).toBe(200);
  expect(await guideOf()).toBeNull();
});

test("members aren't led to a hidden channel, and an editor who doesn't see it keeps it in the guide", async () => {
  const owner = await newPerson(service, "Olga");
  const community = await newCommunity(service, owner, "Edda", "Mia");
  const [editor = owner, member = owner] = community.members;
  // The role lets Edda edit the guide but doesn't put her into the private channel made below.
  await newRole(service, community, "Hosts", ["workspace.edit"], editor);
  const place = `/v1/orgs/${community.orgId}`;
  const { channel } = await ask(service, owner, `POST ${place}/channels`, { name: "den", kind: "PRIVATE" });
  const tasks = [{ title: "Ask for the den", channelId: channel.id }];
  await ask(service, owner, `PUT ${place}/guide`, { welcome: null, tasks, resources: [] });

  const guideOf = async (person: Person) => (await ask(service, person, "GET /v1/orgs")).orgs[0].guide;
  expect((await guideOf(member)).tasks).toMatchObject([{ channelId: null }]);
  // Edda sends back what she was told. Had the channel's id been null for her, the body would have
  // been refused, as it needs a string there.
  await ask(service, editor, `PUT ${place}/guide`, { ...(await guideOf(editor)), welcome: "Hi" });
  expect(await guideOf(owner)).toMatchObject({ welcome: "Hi", tasks });
});
