import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity } from "../testing/talk";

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

  const { description: _, ...plain } = first.resources[0];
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
  expect((await guideOf()).tasks).toEqual([{ ...first.tasks[0], channelId: null }]);
  const { status } = await request(service.origin, `PUT ${place}/guide`, next, ada.token);
  expect(status).toBe(404);
  const response = await fetch(`${service.origin}${place}/guide`, {
    method: "PUT",
    headers: { "content-type": "application/json", authorization: `Bearer ${ada.token}` },
    body: "null",
  });
  expect(response.status).toBe(200);
  expect(await guideOf()).toBeNull();
});
