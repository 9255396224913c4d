/*
 * Drives a running service over HTTP to check the bot directory from both sides. Five makers
 * create and list five bots each, and Ada then searches the directory as an ordinary signed-in
 * person. The steps build on each other in one test: the bots made first are the stock for every
 * later search, and the last steps change one bot and look again. The service and Ada are shared
 * by the whole file.
 */
import { expect, test } from "vitest";
import { request } from "../../testing/client";
import { newBot } from "../../testing/own-bots";
import { newPerson, type Person } from "../../testing/people";
import { serviceForFile } from "../../testing/running";
import { ask, newCommunity } from "../../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

interface Listed {
  id: string;
  displayName: string;
  installCount: number;
}

/** All pages of it. */
async function find(query: string): Promise<Listed[]> {
  const found: Listed[] = [];
  // The first request goes out without a cursor, since 0 is falsy; the loop ends when a page
  // answers null.
  for (let cursor: number | null = 0; cursor !== null; ) {
    const place = `GET /v1/bot-directory?${query}${cursor ? `&cursor=${cursor}` : ""}`;
    const page: { bots: Listed[]; nextCursor: number | null } = await ask(service, ada, place);
    found.push(...page.bots);
    cursor = page.nextCursor;
  }
  return found;
}

test("people find the public bots that want to be found, and their makers have only so many", async () => {
  const makers = await Promise.all(
    ["Ben", "Cleo", "Dev", "Eve", "Fay"].map((name) => newPerson(service, name)),
  );
  const made: { id: string; maker: Person }[] = [];
  for (const maker of makers) {
    for (let number = 0; number < 5; number++) {
      // The letter counts over all makers, so the names run from Bot A to Bot Y. Each maker's
      // first bot is the music one: A, F, K, P and U.
      const { id } = await newBot(service, maker, `Bot ${String.fromCharCode(65 + made.length)}`);
      made.push({ id, maker });
      const place = `/v2/developer/bots/${id}`;
      const listing = {
        listed: true,
        category: number === 0 ? "music" : "fun",
        description: `By ${maker.name}`,
      };
      // Sent while the bot is still private, so it must be refused; the same listing goes through
      // once the bot is public.
      const early = await request(service.origin, `PUT ${place}/listing`, listing, maker.token);
      expect(early.code).toBe("bot_private");
      await ask(service, maker, `PATCH ${place}`, { public: true });
      await ask(service, maker, `PUT ${place}/listing`, listing);
    }
  }
  const [first, last] = [made[0], made.at(-1)] as [(typeof made)[0], (typeof made)[0]];
  const sixth = await request(service.origin, "POST /v2/developer/bots", { name: "Six" }, first.maker.token);
  expect(sixth).toMatchObject({ code: "limit_reached", body: { error: { details: { limit: 5 } } } });

  const { orgId } = await newCommunity(service, ada);
  await ask(service, ada, `POST /v1/orgs/${orgId}/bots`, { botId: last.id });
  const used = await find("sort=most_used");
  expect(used[0]).toMatchObject({ id: last.id, installCount: 1 });
  // 25 bots don't fit on one page of 24, so 25 different ids show that none is lost between the
  // pages.
  expect(new Set(used.map(({ id }) => id)).size).toBe(25);
  expect((await find("sort=a_z&category=music")).map(({ displayName }) => displayName)).toEqual(
    ["A", "F", "K", "P", "U"].map((letter) => `Bot ${letter}`),
  );
  // Only the descriptions of Eve's five bots say "By Eve", so this covers searching in
  // descriptions and ignoring case.
  expect(await find("sort=newest&q=BY+eve")).toHaveLength(5);
  await ask(service, first.maker, `PATCH /v2/developer/bots/${first.id}`, { public: false });
  expect(await find("q=bot")).toHaveLength(24);
});
