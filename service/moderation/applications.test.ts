/*
 * Takes applications to a public community through their ways of ending: approved, withdrawn,
 * closed by a ban and settled by an invitation. All tests share one community, owned by Ada, in
 * which Mod may approve and ban. They depend on their order, because they count what is pending:
 * each of the first three leaves nothing waiting, and the last leaves 201 behind.
 */
import * as v from "valibot";
import { expect, test } from "vitest";
import { ApplicationRecord } from "../../contract/communities/application-records";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { editRecords } from "../testing/records";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, newRole } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada, "Mod");
const [mod] = community.members as [Person];
// Mod needs both rights: one to answer applications, the other for the ban further down.
await newRole(service, community, "Door", ["members.approve", "members.ban"], mod);
const place = `/v1/orgs/${community.orgId}`;
await ask(service, ada, `PATCH ${place}`, { visibility: "public" });
await ask(service, ada, `PUT ${place}/application`, { questions: ["Why here?"] });

const apply = (person: Person, ...answers: string[]) =>
  ask(service, person, `POST /v1/communities/${community.orgId}/apply`, { answers });
/**
 * Asks as Mod and checks the applications against the contract, keeping the rest of the answer,
 * such as the pending count.
 */
const listed = async (status: string) => {
  const answer = await ask(service, mod, `GET ${place}/applications?status=${status}`);
  return { ...answer, applications: v.parse(v.array(ApplicationRecord), answer.applications) };
};
const refused = async (person: Person, route: string, body?: object) =>
  (await request(service.origin, route, body, person.token)).code;

test("an application comes to the moderators, and the first answer counts", async () => {
  const cleo = await newPerson(service, "Cleo");
  // Both pages listen before anything happens, or the events could go by unheard.
  const [door, page] = [await listen(service, mod), await listen(service, cleo)];
  const { application } = await apply(cleo, "The plants");
  await door.next("org.applications");
  // Applying again while the first is pending changes nothing: the same application comes back,
  // and the list below still has the first answer.
  expect(await apply(cleo, "Really, the plants")).toMatchObject({
    repeated: true,
    application: { id: application.id },
  });
  expect(await listed("pending")).toMatchObject({
    pending: 1,
    applications: [{ user: { displayName: "Cleo" }, questions: ["Why here?"], answers: ["The plants"] }],
  });
  const answer = `PATCH /v1/applications/${application.id}`;
  // Cleo can't answer her own application, and is told that there is none rather than that she may
  // not.
  expect(await refused(cleo, answer, { status: "approved" })).toBe("not_found");
  await ask(service, mod, answer, { status: "approved", note: " Seems nice " });
  await page.next("org.application");
  // Even the owner comes too late here. The message says who decided and how.
  const late = await request(service.origin, answer, { status: "denied" }, ada.token);
  expect(late).toMatchObject({
    code: "already_handled",
    body: { error: { message: "Mod has let Cleo in already, and that counts." } },
  });
  expect((await ask(service, cleo, "GET /v1/orgs")).orgs).toMatchObject([{ id: community.orgId }]);
  // Exactly one closed application is expected, so this has to run before the other tests close
  // theirs. The note has lost the spaces around it.
  expect(await listed("closed")).toMatchObject({
    pending: 0,
    applications: [{ status: "approved", handledByName: "Mod", note: "Seems nice" }],
  });
  await Promise.all([door.close(), page.close()]);
});

test("nobody comes in by an application who is banned, or takes it back", async () => {
  const [dan, eve] = [await newPerson(service, "Dan"), await newPerson(service, "Eve")];
  const { application } = await apply(dan, "Me too");
  await ask(service, dan, `DELETE /v1/applications/${application.id}`);
  const approve = { status: "approved" };
  // Withdrawn counts as handled, so Mod can't let Dan in by a page that still shows him.
  expect(await refused(mod, `PATCH /v1/applications/${application.id}`, approve)).toBe("already_handled");
  await apply(eve, "Me three");
  await ask(service, mod, `POST ${place}/bans`, { userId: eve.userId });
  // Nobody answered Eve's application; the ban took it out of the pending ones.
  expect((await listed("pending")).pending).toBe(0);
  const again = `POST /v1/communities/${community.orgId}/apply`;
  expect(await refused(eve, again, { answers: ["Please"] })).toBe("banned");
});

test("whoever is invited while they wait has been let in", async () => {
  const gus = await newPerson(service, "Gus");
  const { application } = await apply(gus, "Me four");
  // These pages open only after Gus has applied, so the events awaited below come from his joining
  // and not from the application.
  const [door, page] = [await listen(service, mod), await listen(service, gus)];
  const { invite } = await ask(service, ada, `POST ${place}/invites/standard`, {});
  await ask(service, gus, "POST /v1/invites/accept", { code: invite.code });
  await Promise.all([door.next("org.applications"), page.next("org.application")]);
  expect(await listed("pending")).toMatchObject({ pending: 0, applications: [] });
  // The application reads approved although no moderator touched it, so a late denial has nothing
  // left to decide.
  const preview = await ask(service, gus, `GET /v1/communities/${community.orgId}/preview`);
  expect(preview).toMatchObject({ joined: true, application: { status: "approved" } });
  // The moderator's page may not have heard of it yet.
  const late = `PATCH /v1/applications/${application.id}`;
  expect(await refused(mod, late, { status: "denied" })).toBe("already_handled");
  await Promise.all([door.close(), page.close()]);
});

test("of very many, those who have waited longest are shown, and first", async () => {
  const fay = await newPerson(service, "Fay");
  const { application } = await apply(fay, "First");
  // Writes the records directly while the service restarts, which spares the test 200 people who
  // apply.
  await service.restart(() =>
    editRecords(service.data, (store) => {
      const known = store.largeTable<{ id: string; createdAt: number }>("applications");
      const first = known.get(application.id);
      if (!first) throw new Error("The application is missing");
      // Copies of Fay's application, each a millisecond younger than the one before, from 1 to 200
      // after hers. Hers therefore remains the oldest.
      for (let place = 1; place <= 200; place++)
        known.put({ ...first, id: `app_${place}`, createdAt: first.createdAt + place });
    }),
  );
  const { applications, pending } = await listed("pending");
  // Fay's own and the 200 copies make 201: the count covers all who wait, however many the list
  // shows.
  expect([applications[0]?.id, pending]).toEqual([application.id, 201]);
});
