import { expect, test } from "vitest";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const club = await newCommunity(service, ada, "Ben", "Cleo");
const [ben, cleo] = club.members as [Person, Person];
const place = `/v1/orgs/${club.orgId}`;
const { id: roleId } = await newRole(service, club, "Regulars", []);

const giveToAll = (before: number | null) => {
  const autoAssign = { mode: before === null ? "everyone" : "joined_before", before };
  return ask(service, ada, `PUT /v1/roles/${roleId}/extras`, { autoAssign });
};
const holders = async () => {
  const { members } = await ask(service, ada, `GET /v1/roles/${roleId}/members`);
  return members.map(({ displayName }: { displayName: string }) => displayName).sort();
};
const comeBack = async () => {
  await ask(service, ben, "POST /v2/orgs/leave", { orgIds: [club.orgId] });
  await ask(service, ada, `POST ${place}/members`, { userIds: [ben.userId] });
};

test("who had a role taken from them doesn't get it with everybody, by whatever road, until somebody gives it", async () => {
  await giveToAll(null);
  expect(await holders()).toEqual(["Ada", "Ben", "Cleo"]);
  await ask(service, ada, `DELETE /v1/roles/${roleId}/members/${ben.userId}`);
  const beGuest = async () => {
    for (const role of ["GUEST", "MEMBER"])
      await ask(service, ada, `PATCH ${place}/members/${ben.userId}`, { role });
  };
  const roads = {
    "a new rule": () => giveToAll(Date.now() + 1_000_000),
    "a stay as a guest": beGuest,
    "coming back": comeBack,
  };
  for (const [road, go] of Object.entries(roads)) {
    await go();
    expect([road, await holders()]).toEqual([road, ["Ada", "Cleo"]]);
  }
  await ask(service, ada, `PUT /v1/roles/${roleId}/members/${ben.userId}`, {});
  await comeBack();
  expect(await holders()).toEqual(["Ada", "Ben", "Cleo"]);
  // Nobody has taken it from her.
  await ask(service, cleo, "POST /v2/orgs/leave", { orgIds: [club.orgId] });
  await ask(service, ada, `POST ${place}/members`, { userIds: [cleo.userId] });
  expect(await holders()).toContain("Cleo");
});
