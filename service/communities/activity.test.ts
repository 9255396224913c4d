/*
 * Checks what a community's log and its activity list say about changes. The log is read as Ada
 * and parsed against the contract, so an entry of the wrong shape fails a test before anything is
 * compared. Entries come newest first, and the expected lists are written in that order. Each test
 * makes its own community, so its log holds nothing from the others.
 */
import * as v from "valibot";
import { expect, test } from "vitest";
import { OrgActivityEntry } from "../../contract/communities/community-records";
import { sendPicture } from "../testing/full-community";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole, type TestCommunity } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

const AuditPage = v.object({ entries: v.array(OrgActivityEntry), nextBefore: v.nullable(v.number()) });

async function read({ orgId }: TestCommunity, query = "") {
  return v.parse(AuditPage, await ask(service, ada, `GET /v1/orgs/${orgId}/audit?${query}`));
}

test("the log says whom a change was about, and what it changed", async () => {
  const community = await newCommunity(service, ada, "Tilda");
  const [tilda] = community.members as [Person];
  const role = await newRole(service, community, "Crew", ["messages.manage"], tilda);
  // A new name, a right given, a right withdrawn and a restriction go in one request, and the log
  // has to put them all into one entry.
  const changes = {
    baseRev: 1,
    name: "Sailors",
    permissions: ["members.remove"],
    denies: ["messages.polls"],
  };
  await ask(service, ada, `PATCH /v1/roles/${role.id}`, changes);
  const rules = `PUT /v1/conversations/${community.channels.general}/overwrites`;
  await ask(service, ada, rules, { subject: role.id, allow: [], deny: ["messages.post"] });
  const { id: otherId } = await newRole(service, community, "Cooks", []);
  await ask(service, ada, `PUT /v1/orgs/${community.orgId}/roles/order`, { roleIds: [otherId, role.id] });
  const { entries } = await read(community);
  // Read from the bottom up, these are the steps of the test; the slice cuts off what came before
  // them. An entry keeps the name that held at its time: Tilda was given "Crew", while the later
  // rule for #general speaks of "Sailors".
  expect(entries.slice(0, 6).map(({ action, detail }) => [action, detail])).toEqual([
    ["role.order.changed", "Cooks"],
    ["role.created", "Cooks"],
    ["channel.access.changed", "#general · Sailors"],
    [
      "role.updated",
      "Sailors · was Crew · gives: Remove members · no longer gives: Manage messages · restricts: Make polls",
    ],
    ["role.assigned", "Tilda · Crew"],
    ["role.created", "Crew · gives: Manage messages"],
  ]);
});

test("the log tells a new banner from a new picture, and a new name from a change", async () => {
  const community = await newCommunity(service, ada);
  const place = `/v1/orgs/${community.orgId}`;
  await sendPicture(service, ada, `PUT ${place}/photo`);
  await sendPicture(service, ada, `PUT ${place}/banner`);
  const { expression } = await sendPicture(service, ada, `POST ${place}/expressions?kind=emoji&name=wave`);
  await ask(service, ada, `PATCH /v1/expressions/${expression.id}`, { name: "hello" });
  // Exactly the four changes made above, so entries from the making of the community stay out of
  // the comparison.
  const { entries } = await read(community, "limit=4");
  expect(entries.map(({ action }) => action)).toEqual([
    "expression.renamed",
    "expression.created",
    "community.banner.changed",
    "community.photo.changed",
  ]);
});

test("what all members hear of an event leads to it, while its room stands", async () => {
  const community = await newCommunity(service, ada, "Vera");
  const [vera] = community.members as [Person];
  const place = `/v1/orgs/${community.orgId}`;
  // The event starts in an hour and lasts one hour.
  const times = { startsAt: Date.now() + 3_600_000, endsAt: Date.now() + 7_200_000, timeZone: "UTC" };
  const roomId = community.channels.Lounge;
  const body = { roomId, title: "Swap", description: null, participantIds: [], ...times };
  const { meeting } = await ask(service, ada, `POST ${place}/meetings`, body);
  // Vera is an ordinary member and isn't among the participants, so this is what anybody in the
  // community would hear.
  const heard = async () => {
    const { activity } = await ask(service, vera, `GET ${place}/activity`);
    return activity.find(({ action }: { action: string }) => action === "meeting.create");
  };
  expect(await heard()).toMatchObject({ target: meeting.id, detail: "Swap" });
  await ask(service, ada, `DELETE /v1/conversations/${roomId}`, { confirmName: "Lounge" });
  // The entry outlives the room, but no longer gives away the title of the event.
  expect(await heard()).toMatchObject({ detail: null });
});

test("the rules of a category stand in the log as its own, and nobody fills it by changing nothing", async () => {
  const community = await newCommunity(service, ada, "Wanda");
  const [wanda] = community.members as [Person];
  const place = `/v1/orgs/${community.orgId}`;
  const { category } = await ask(service, ada, `POST ${place}/categories`, { name: "Attic" });
  const rule = { subject: "everyone", allow: [], deny: ["messages.post"] };
  await ask(service, ada, `PUT /v1/categories/${category.id}/overwrites`, rule);
  // An empty layout changes nothing, so it must leave no entry. If it did, that entry would be the
  // newest and would stand in place of the category's.
  await ask(service, wanda, `PUT ${place}/layout`, {});
  const [last] = (await read(community)).entries;
  expect(last).toMatchObject({ action: "category.access.changed", detail: "Attic · @everyone" });
});

test("each page of the log goes on where the last one ended, also by kind and by author together", async () => {
  const community = await newCommunity(service, ada, "Ulla");
  const [ulla] = community.members as [Person];
  await newRole(service, community, "Helper", ["roles.manage"], ulla);
  // Ada and Ulla take turns, so every second new role is by the wrong author and pages can't be
  // right by chance.
  for (let count = 0; count < 5; count++) {
    for (const person of [ada, ulla]) {
      await ask(service, person, `POST /v1/orgs/${community.orgId}/roles`, {
        name: `${person.name} ${count}`,
      });
    }
  }
  // With two entries a page, Ulla's five come as 4 and 3, then 2 and 1, then 0. A filter applied
  // only after cutting the pages would return them short or with gaps.
  const by = `limit=2&action=role&actorId=${ulla.userId}`;
  const found: (string | null)[] = [];
  let before: number | null = null;
  do {
    const page = await read(community, before === null ? by : `${by}&before=${before}`);
    found.push(...page.entries.map(({ detail }) => detail));
    // nextBefore is where the next page goes on, and null says that there is none, which ends the
    // loop.
    before = page.nextBefore;
  } while (before !== null);
  expect(found).toEqual(["Ulla 4", "Ulla 3", "Ulla 2", "Ulla 1", "Ulla 0"]);
});
