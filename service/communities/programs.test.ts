/** Programs stand in the list of members, and don't make a community larger. */
import { expect, test } from "vitest";
import { textsIn, turnOnBot } from "../testing/bots";
import { request } from "../testing/client";
import { newPerson } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity } from "../testing/talk";

const service = await serviceForFile();

test("one person with six bots isn't listed, has no link of their own and is greeted as one", async () => {
  const ada = await newPerson(service, "Ada");
  const community = await newCommunity(service, ada);
  const org = `/v1/orgs/${community.orgId}`;
  await turnOnBot(service, community, "welcomer", { messages: ["You are number {count}"] });
  for (const key of ["helper", "levels", "logger", "starboard", "giveaways"])
    await turnOnBot(service, community, key);
  await ask(service, ada, `PATCH ${org}`, { visibility: "public" });

  const counts = async () => {
    const detail = await ask(service, ada, `GET ${org}`);
    const listing = await ask(service, ada, `GET ${org}/discovery`);
    const link = await request(
      service.origin,
      `PUT ${org}/settings`,
      { inviteSlug: "our-makers" },
      ada.token,
    );
    return [detail.org.memberCount, detail.stats.members, listing.reason, link.code];
  };
  expect(await counts()).toEqual([1, 1, "too_few_members", "too_few_members"]);
  // Bots read what happens while somebody is there.
  const page = await listen(service, ada);
  await service.pass(0);
  const { userId } = await newPerson(service, "Ben");
  await ask(service, ada, `POST ${org}/members`, { userIds: [userId] });
  await service.pass(0);
  expect(await textsIn(service, ada, community.channels.general)).toContain("You are number 2");
  await page.close();
});
