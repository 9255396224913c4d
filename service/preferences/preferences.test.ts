/*
 * Drives the preference routes over HTTP against a running service. Ada writes, writes again from
 * an outdated revision, and reads the result after a restart; Eve's document stays untouched by
 * it. The steps build on each other, since later revisions count on the first write.
 */
import { expect, test } from "vitest";
import { EMPTY_WORKSPACE_PREFS } from "../../contract/conversations/workspace-prefs";
import { request } from "../testing/client";
import { newPerson } from "../testing/people";
import { serviceForFile } from "../testing/running";

const service = await serviceForFile();

test("a document changes only on top of its newest revision, and belongs to one user", async () => {
  const [ada, eve] = [await newPerson(service, "Ada"), await newPerson(service, "Eve")];
  const place = "/v1/me/preferences/personal";
  const read = (token: string) => request(service.origin, `GET ${place}`, null, token);
  const write = (baseRev: number, prefs: object) =>
    request(service.origin, `PUT ${place}`, { baseRev, prefs }, ada.token);

  expect((await read(ada.token)).body).toEqual({
    workspaceId: "personal",
    rev: 0,
    prefs: EMPTY_WORKSPACE_PREFS,
  });
  // The unknown key is accepted here and must still be there after the restart.
  expect((await write(0, { starred: ["a"], somethingNewer: 1 })).body).toMatchObject({ rev: 1 });
  // Base 0 is outdated once the revision is 1; the refusal carries the current document.
  const late = await write(0, { starred: ["b"] });
  expect([late.status, late.body.error.details.current.prefs.starred]).toEqual([409, ["a"]]);

  await service.restart();
  expect((await read(ada.token)).body).toMatchObject({
    rev: 1,
    prefs: { starred: ["a"], somethingNewer: 1 },
  });
  expect((await read(eve.token)).body).toMatchObject({ rev: 0, prefs: { starred: [] } });
  // The base is right this time, so only the value is refused.
  expect((await write(1, { notify: { a: "loud" } })).code).toBe("invalid_request");
  // A community that she isn't in.
  expect((await request(service.origin, "GET /v1/me/preferences/org_1", null, ada.token)).status).toBe(404);
});
