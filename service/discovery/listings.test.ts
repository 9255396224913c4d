/*
 * Asks a running service which obstacle keeps a community from being listed, and checks what the
 * discovery settings accept. One community is led from private to listed and then into further
 * obstacles. Each step builds on what the earlier ones left behind, so their order matters. The
 * last part covers how changes are tidied and which ones are refused.
 */
import * as v from "valibot";
import { expect, test } from "vitest";
import { DiscoverySettings } from "../../contract/communities/discovery-records";
import { request } from "../testing/client";
import { newPerson } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

test("a community is told what still keeps it from being listed", async () => {
  const { orgId, members } = await newCommunity(service, ada, "Ben", "Cem", "Dora");
  const place = `/v1/orgs/${orgId}`;
  const settings = async () => v.parse(DiscoverySettings, await ask(service, ada, `GET ${place}/discovery`));
  const change = (changes: object) => ask(service, ada, `PUT ${place}/discovery`, changes);

  expect(await settings()).toMatchObject({ discoverable: true, listed: false, reason: "private" });
  await ask(service, ada, `PATCH ${place}`, { visibility: "public", description: "We make things." });
  // Ada, Ben, Cem and Dora make 4. Emil is the fifth, which is just enough.
  expect(await settings()).toMatchObject({ reason: "too_few_members", memberCount: 4, minMembers: 5 });
  const { userId } = await newPerson(service, "Emil");
  await ask(service, ada, `POST ${place}/members`, { userIds: [userId] });
  expect(await settings()).toMatchObject({ listed: true, reason: null });
  await ask(service, ada, `PUT ${place}/lock`, { duration: "1h" });
  expect((await settings()).reason).toBe("locked");
  // The lock still holds, but the name is looked at before it, so the reason changes. In the same
  // way, turning the listing off then hides the name's obstacle.
  await ask(service, ada, `PATCH ${place}`, { name: "Official Makers" });
  expect((await settings()).reason).toBe("name_blocked");
  expect(await change({ discoverable: false })).toMatchObject({ reason: "turned_off" });

  // Tags are put in lower case before repeats are dropped, so these two become one. The listing
  // stays turned off because this change doesn't mention it.
  const saved = await change({ description: " Pots ", tags: ["Pixel art", "pixel art"] });
  expect(saved).toMatchObject({
    description: "Pots",
    tags: ["pixel art"],
    discoverable: false,
    communityDescription: "We make things.",
  });
  // One tag too many, a tag with characters other than letters and digits, and a member without
  // the right to edit.
  for (const [person, body, status] of [
    [ada, { tags: ["a", "b", "c", "d", "e", "f"] }, 400],
    [ada, { tags: ["<b>"] }, 400],
    [members[0], { discoverable: true }, 403],
  ] as const) {
    expect((await request(service.origin, `PUT ${place}/discovery`, body, person?.token)).status).toBe(
      status,
    );
  }
});
