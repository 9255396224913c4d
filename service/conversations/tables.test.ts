import { expect, test } from "vitest";
import { newPerson, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, say } from "../testing/talk";

const DAY = 24 * 60 * 60_000;

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

test("the order holds once the clock was ahead", async () => {
  const { orgId, channels } = await newCommunity(service, ada);
  const channelId = channels.general ?? "";
  const place = `/v1/orgs/${orgId}/channels/${channelId}/webhooks`;
  const { webhook } = await ask(service, ada, `POST ${place}`, {});
  await passTime(service, 300 * DAY, ada);
  await say(service, ada, channelId, "From the future");
  await passTime(service, -300 * DAY, ada);
  await say(service, ada, channelId, "From a person");
  await ask(service, ada, `POST ${place}/${webhook.id}/post`, { content: "From a program" });

  const { messages } = await ask(service, ada, `GET /v2/conversations/${channelId}/messages`);
  const [program, person, future] = messages;
  expect([program, person, future].map(({ payload }) => payload.text)).toEqual([
    "From a program",
    "From a person",
    "From the future",
  ]);
});
