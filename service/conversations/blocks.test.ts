import { afterAll, beforeAll, expect, it } from "vitest";
import { newPerson, type Person } from "../testing/people";
import { startTestService, type TestService } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, openDirect, say } from "../testing/talk";

let service: TestService;
let ada: Person;
let eve: Person;

beforeAll(async () => {
  service = await startTestService();
  ada = await newPerson(service, "Ada");
  eve = await newPerson(service, "Eve");
});
afterAll(() => service.end());

const conversationsOf = async (person: Person): Promise<string[]> =>
  (await ask(service, person, "GET /v1/conversations")).conversations.map(({ id }: { id: string }) => id);

it("keeps what a blocked person begins out of sight, until the block ends", async () => {
  await ask(service, ada, "POST /v1/blocks", { userId: eve.userId });
  const id = await openDirect(service, eve, ada);
  await say(service, eve, id, "Hello?");
  expect([await conversationsOf(eve), await conversationsOf(ada)]).toEqual([[id], []]);

  await ask(service, ada, `DELETE /v1/blocks/${eve.userId}`);
  await say(service, eve, id, "Hello again");
  expect(await conversationsOf(ada)).toEqual([id]);
  const { messages } = await ask(service, ada, `GET /v2/conversations/${id}/messages`);
  expect(messages).toMatchObject([{ payload: { text: "Hello again" } }]);
});

it("lets the blocker write all the same", async () => {
  const finn = await newPerson(service, "Finn");
  await ask(service, ada, "POST /v1/blocks", { userId: finn.userId });
  const id = await openDirect(service, finn, ada);
  expect(await openDirect(service, ada, finn)).toBe(id);
  await say(service, ada, id, "About your bicycle");
  expect(await conversationsOf(ada)).toContain(id);
});

it("tells the pages of both when a request is answered with a block", async () => {
  const gus = await newPerson(service, "Gus");
  await ask(service, ada, "PUT /v1/users/me/messaging", { dmPolicy: "connections" });
  await ask(service, gus, "POST /v1/connections", { userId: ada.userId });
  const id = await openDirect(service, gus, ada);
  const [page, other] = [await listen(service, ada), await listen(service, gus)];
  await ask(service, ada, `POST /v1/conversations/${id}/request`, { action: "block" });
  await page.next("connections.updated");
  expect((await ask(service, ada, "GET /v1/connections")).incoming).toEqual([]);
  expect(await other.next("user.updated")).toMatchObject({ userId: ada.userId });
  await Promise.all([page.close(), other.close()]);
});

it("makes nobody findable who doesn't want to be found", async () => {
  await ask(service, ada, "PUT /v1/users/me/privacy", { findByUsername: "nobody" });
  await ask(service, ada, "POST /v1/blocks", { userId: eve.userId });
  expect((await ask(service, eve, "GET /v1/users/search?q=ada")).users).toEqual([]);
});
