import { expect, test } from "vitest";
import { drawPng } from "../png";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask } from "../testing/talk";

const service = await serviceForFile({ administrators: ["staff@example.test"] });
const ada = await newPerson(service, "Ada");
const staff = await newPerson(service, "Staff");

const screenshot = drawPng(8, () => [90, 120, 90, 255]);
const channel = {
  platform: "youtube",
  channelName: "A.d a",
  link: "https://video.example/@Ada",
  bioLineConfirmed: "true",
};

async function apply(person: Person, changes: object = {}, proof: Buffer | string = screenshot) {
  const query = new URLSearchParams({ ...channel, ...changes });
  const response = await fetch(`${service.origin}/v2/creators/verification?${query}`, {
    method: "POST",
    headers: { authorization: `Bearer ${person.token}`, "content-type": "application/octet-stream" },
    body: new Uint8Array(Buffer.from(proof)),
  });
  const { application, error } = await response.json();
  return application ?? error.code;
}

const verification = (person: Person) => ask(service, person, "GET /v2/creators/verification");
const programme = (person: Person) => ask(service, person, "GET /v2/creators/program");
const decide = (person: Person, place: string, decision: object) =>
  request(service.origin, `PATCH /v1/admin/creators/${place}`, decision, person.token);

test.each([
  ["without the code line", { bioLineConfirmed: "" }, "invalid_request"],
  ["with a plain link", { link: "http://video.example/@ada" }, "invalid_request"],
  ["under somebody else's name", { channelName: "Grace" }, "name_mismatch"],
])("nobody applies %s", async (_how, changes, code) => {
  expect(await apply(ada, changes)).toBe(code);
});

test("a channel is looked at, turned down with a reason, and verified", async () => {
  expect(await apply(ada, {}, "not a picture")).toBe("invalid_picture");
  const { codeLine } = await verification(ada);
  const sent = await apply(ada);
  expect(sent).toMatchObject({ status: "pending", channelName: "A.d a", notes: null });
  // Its answer may have been lost.
  expect(await apply(ada)).toEqual(sent);
  expect(await apply(ada, { link: "https://video.example/@other" })).toBe("application_pending");

  const waiting = async () => (await ask(service, staff, "GET /v1/admin/creators")).channels;
  expect(await waiting()).toMatchObject([{ id: sent.id, username: ada.username, found: null }]);
  const bio = new URLSearchParams({ bio: `Pots "and" <pans>. ${codeLine}`, followers: "1200" });
  const place = `${service.origin}/channels/youtube/ada`;
  const saved = await fetch(place, { method: "POST", body: bio });
  expect(await saved.text()).toContain("Pots &quot;and&quot; &lt;pans>");
  const found = { hasCodeLine: true, hasFollowers: true, isNamedAlike: true };
  expect(await waiting()).toMatchObject([{ found }]);

  const approved = { status: "approved" };
  expect((await decide(ada, `channels/${sent.id}`, approved)).status).toBe(403);
  expect((await decide(staff, `channels/${sent.id}`, { status: "rejected" })).status).toBe(400);
  const refusal = { status: "rejected", reason: "The screenshot shows no followers." };
  for (const _ of [1, 2]) expect((await decide(staff, `channels/${sent.id}`, refusal)).status).toBe(200);
  expect((await decide(staff, `channels/${sent.id}`, approved)).code).toBe("already_decided");
  expect(await verification(ada)).toMatchObject({ verified: false, applications: [refusal] });

  const again = await apply(ada);
  const proof = await fetch(`${service.origin}/v1/admin/creators/channels/${again.id}/proof`, {
    headers: { authorization: `Bearer ${staff.token}` },
  });
  expect(Buffer.from(await proof.arrayBuffer())).toEqual(screenshot);
  await decide(staff, `channels/${again.id}`, approved);
  expect(await verification(ada)).toMatchObject({ verified: true, applications: [approved, refusal] });
  expect(await apply(ada)).toBe("already_verified");
});

test("verified creators join the programme, and send each link once", async () => {
  const join = (person: Person) =>
    request(service.origin, "POST /v2/creators/program/apply", null, person.token);
  const post = { url: "https://video.example/watch", platform: "youtube", views: 1234 };
  const send = () => request(service.origin, "POST /v2/creators/posts", post, ada.token);
  expect((await join(staff)).code).toBe("not_verified");
  expect((await send()).code).toBe("not_in_programme");
  for (const _ of [1, 2]) expect((await join(ada)).status).toBe(200);
  expect((await programme(ada)).steps).toEqual({ verified: true, applied: true, approved: false });
  const { programme: waiting } = await ask(service, staff, "GET /v1/admin/creators");
  expect(waiting).toHaveLength(1);
  await decide(staff, `programme/${waiting[0].id}`, { status: "approved" });

  const { body } = await send();
  expect((await send()).body).toEqual(body);
  const page = await listen(service, ada);
  await decide(staff, `posts/${body.post.id}`, { counted: true, rewardNote: "A mug is on its way." });
  await page.next("user.updated");
  await page.close();
  expect(await programme(ada)).toMatchObject({
    steps: { approved: true },
    posts: [{ ...post, counted: true, rewardNote: "A mug is on its way." }],
  });
});
