/*
 * Follows one member's community profile through saving and reading, seen by the member, the
 * community's owner and a stranger. The steps build on each other: the first save brings the
 * revision from 0 to 1, and the later requests count on that.
 */
import { expect, it } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity } from "../testing/talk";

const service = await serviceForFile();

it("lets people say something else of themselves in one community, to its members alone", async () => {
  const { orgId, owner, members } = await newCommunity(service, await newPerson(service, "Ada"), "Ben");
  const [ben = owner] = members;
  const stranger = await newPerson(service, "Cleo");
  const place = `/v1/orgs/${orgId}/members/${ben.userId}/profile`;
  const profile = { aboutMe: "Here for the tools", pronouns: null, theme: ["#FF7E5F"] };
  const save = (person: Person, baseRev: number) =>
    request(service.origin, `PUT ${place}`, { baseRev, profile }, person.token).then(({ status }) => status);

  expect(await ask(service, owner, `GET ${place}`)).toMatchObject({ rev: 0, own: false });
  // Ben's first save fits revision 0. His second still names 0 while the record is at 1, hence
  // 409. The owner names the right revision but writes for somebody else, and the stranger doesn't
  // get as far as that check.
  expect([await save(ben, 0), await save(ben, 0), await save(owner, 1), await save(stranger, 1)]).toEqual([
    200, 409, 403, 404,
  ]);
  expect(await ask(service, owner, `GET ${place}`)).toMatchObject({ rev: 1, profile });
  expect((await request(service.origin, `GET ${place}`, undefined, stranger.token)).status).toBe(404);

  // The general privacy setting holds in the community, too, but doesn't hide Ben's words from
  // himself.
  await ask(service, ben, "PUT /v1/users/me/privacy", { bio: "nobody" });
  expect((await ask(service, owner, `GET ${place}`)).profile).toMatchObject({ aboutMe: null });
  expect((await ask(service, ben, `GET ${place}`)).profile).toMatchObject({ aboutMe: profile.aboutMe });
});
