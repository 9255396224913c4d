/*
 * Drives the feed over HTTP against one service that is started for the whole file. Before each
 * test a new community of Ada's and a new address for it go into shared variables, which the
 * helpers read when they are called. Posts are sent without signing anybody in, since the token in
 * the path is what the route goes by. What became of them is read back through Ada's view of the
 * lobby and of its settings.
 */
import { beforeEach, expect, test } from "vitest";
import { type Reply, request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");
let orgId: string;
let token: string;
// The limit on posts is counted by address, so a new address also gives each test and each refused
// case its full allowance.
beforeEach(async () => {
  ({ orgId } = await newCommunity(service, ada));
  token = await newAddress(ada);
});

/**
 * Making an address ends the one the community had before, so a test that calls this can no longer
 * use the shared token.
 */
const newAddress = async (person: Person): Promise<string> =>
  (await ask(service, person, `POST /v1/orgs/${orgId}/lobby/feed`)).token;
/**
 * The default is worked out at each call and so follows the token of the current test.
 */
const post = (body: object, to = token): Promise<Reply> =>
  request(service.origin, `POST /v1/lobby-feed/${to}`, body);
const feed = async () => (await ask(service, ada, `GET /v1/orgs/${orgId}/lobby`)).feed;
/**
 * Null when the community has no address.
 */
const address = async () => (await ask(service, ada, `GET /v1/orgs/${orgId}/lobby/settings`)).feed;

test("takes items of its own form and the usual posts of webhooks", async () => {
  expect(await address()).toMatchObject({ lastPostAt: null });
  const image = "https://i.ytimg.com/vi/a/hq720.jpg";
  const item = { title: "New video is up", text: "Part two", url: "https://videos.example/2", image };
  expect((await post(item)).status).toBe(200);
  const box = { title: "Live", description: "Come in", url: "https://live.example", color: 255 };
  // The second box has a plain http link and would be refused if it were checked. It is dropped
  // before the check.
  expect((await post({ username: "Bot", embeds: [box, { url: "http://b.example" }] })).status).toBe(200);
  expect((await post({ text: "x".repeat(3000) })).status).toBe(200);
  // The newest comes first, so the names run against the order of posting.
  const [long, live, video] = await feed();
  expect(video).toMatchObject(item);
  expect(live).toMatchObject({ title: "Live", text: "Come in", url: "https://live.example", image: null });
  // 3000 letters are cut to at most 1000. The pattern leaves open where exactly the cut falls.
  expect(long.text).toMatch(/^x{900,}…$/);
  expect(await address()).toMatchObject({ lastPostAt: long.postedAt });
});

// The first two pass the body's schema and fail only because nothing is left to show. The others
// have a link or picture that the schema refuses; the Imgur lookalike shows that the whole host
// name has to match.
test.each([
  {},
  { title: "   " },
  { url: "http://plain.example" },
  { url: "javascript:alert(1)" },
  { image: "https://pictures.example/a.png" },
  { image: "https://i.imgur.com.example/a.png" },
  { embeds: [{ image: { url: "https://tracker.example/pixel.gif" } }] },
])("refuses %j", async (body) => {
  expect((await post(body)).status).toBe(400);
  expect(await feed()).toEqual([]);
});

test("keeps the newest twenty, and thirty a minute are enough", async () => {
  for (let number = 1; number <= 30; number++) expect((await post({ title: `${number}` })).status).toBe(200);
  expect(await post({ title: "31" })).toMatchObject({ status: 429, retryAfter: expect.any(Number) });
  const titles = (await feed()).map(({ title }: { title: string }) => title);
  // Of the posts 1 to 30 the last twenty stay, which are 30 down to 11.
  expect([titles.length, titles[0], titles.at(-1)]).toEqual([20, "30", "11"]);
});

test("an address ends with the next one, when it is deleted, and with the rights of who has it", async () => {
  await post({ title: "First" });
  const next = await newAddress(ada);
  expect((await post({ title: "Old" })).status).toBe(404);
  expect((await post({ title: "New" }, next)).status).toBe(200);
  await ask(service, ada, `DELETE /v1/orgs/${orgId}/lobby/feed`);
  expect((await post({ title: "Gone" }, next)).status).toBe(404);
  expect(await address()).toBeNull();
  // "First" and "New" are still there: ending an address takes none of its posts away.
  expect(await feed()).toHaveLength(2);

  await ask(service, ada, `POST /v1/orgs/${orgId}/members`, { userIds: [ben.userId] });
  const role = (name: string) =>
    ask(service, ada, `PATCH /v1/orgs/${orgId}/members/${ben.userId}`, { role: name });
  await role("ADMIN");
  const bens = await newAddress(ben);
  expect((await post({ title: "Ben's" }, bens)).status).toBe(200);
  // The address itself stays in place, so the answer is 403 for the lost right and not 404.
  await role("MEMBER");
  expect((await post({ title: "Ben's" }, bens)).status).toBe(403);
});
