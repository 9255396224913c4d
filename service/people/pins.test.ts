/*
 * Runs the pin routes over real HTTP against one service that the whole file shares, with Ada as
 * the owner of each community. The first test follows a single pin in order: made, given, seen on
 * a profile, lost when its holder leaves, deleted. The second posts pins that break one rule each
 * and compares the sentence that comes back.
 */
import * as v from "valibot";
import { expect, test } from "vitest";
import { UserProfile } from "../../contract/people/people-records";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, type TestCommunity } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

/** The head of a picture; nobody looks further. */
function png(width: number, height = width): Buffer {
  // A PNG keeps its width at byte 16 and its height at byte 20, both big-endian, so 64 bytes hold
  // all that is read and the rest stays zero.
  const bytes = Buffer.alloc(64);
  // In latin1 \x89 is one byte. UTF-8 would make two of it and spoil the signature.
  bytes.write("\x89PNG\r\n\x1a\n", "latin1");
  bytes.writeUInt32BE(width, 16);
  bytes.writeUInt32BE(height, 20);
  return bytes;
}

/**
 * The body is the raw picture, so the name travels in the query. The status is laid beside the
 * answer's fields, which lets a test look at a refusal as well as at a pin.
 */
async function makePin(person: Person, { orgId }: TestCommunity, picture: Buffer, name = "Top helper") {
  const address = `${service.origin}/v2/orgs/${orgId}/pins?name=${encodeURIComponent(name)}`;
  const headers = { authorization: `Bearer ${person.token}`, "content-type": "application/octet-stream" };
  const answer = await fetch(address, { method: "POST", headers, body: new Uint8Array(picture) });
  return { status: answer.status, ...(await answer.json()) };
}

const pinsOf = async (viewer: Person, { userId }: Person) =>
  v.parse(UserProfile, (await ask(service, viewer, `GET /v1/users/${userId}`)).user).pins;

test("a pin stands on its holders' profiles, for those who may know of the community", async () => {
  const community = await newCommunity(service, ada, "Vera", "Wim");
  const [vera, wim] = community.members as [Person, Person];
  const stranger = await newPerson(service, "Xaver");
  expect((await makePin(wim, community, png(128))).status).toBe(403);
  const { pin } = await makePin(ada, community, png(128));
  const place = `/v2/orgs/${community.orgId}/pins`;
  await ask(service, ada, `PUT ${place}/${pin.id}/holders/${vera.userId}`);
  // Given twice on purpose: the second time changes nothing, which the count of 1 further down
  // confirms.
  await ask(service, ada, `PUT ${place}/${pin.id}/holders/${vera.userId}`);
  expect(await pinsOf(wim, vera)).toMatchObject([{ name: "Top helper", community: { name: "Makers" } }]);
  expect(await pinsOf(stranger, vera)).toEqual([]);
  await ask(service, ada, `PATCH /v1/orgs/${community.orgId}`, { visibility: "public" });
  expect(await pinsOf(stranger, vera)).toHaveLength(1);
  const picture = await fetch(`${service.origin}/v2/pins/${pin.id}/image`);
  expect([picture.status, picture.headers.get("content-type")]).toEqual([200, "image/png"]);

  const count = async () => (await ask(service, wim, `GET ${place}`)).pins[0].holders;
  expect(await count()).toBe(1);
  // Leaving the community is enough: nobody takes the pin from Vera, yet the count and her profile
  // both lose it.
  await ask(service, vera, `DELETE /v1/orgs/${community.orgId}/members/${vera.userId}`);
  expect([await count(), await pinsOf(ada, vera)]).toEqual([0, []]);
  await ask(service, ada, `DELETE ${place}/${pin.id}`);
  expect((await fetch(`${service.origin}/v2/pins/${pin.id}/image`)).status).toBe(404);
});

// 600 × 600 is square and fails on size alone, while 128 × 127 fails on shape. The name " x " has
// three characters as sent but one without its blanks.
test.each([
  [png(600), "Top helper", "Pins are 64 to 512 pixels square (128 × 128 works well)."],
  [png(128, 127), "Top helper", "Pins are square; that image is 128 × 127."],
  [Buffer.from("<svg onload='alert(1)'>".padEnd(64)), "Top helper", "Pins are PNG, WebP or GIF images."],
  [png(128), " x ", "A pin's name has 2 to 32 characters."],
])("a pin of a wrong form is refused in words: %#", async (picture, name, message) => {
  const community = await newCommunity(service, ada);
  expect(await makePin(ada, community, picture, name)).toMatchObject({ status: 400, error: { message } });
});
