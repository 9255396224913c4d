/*
 * Uploads history items to a running service over HTTP and lists them again, to check the
 * numbering, the paging and the refusals. The items come from one helper, so a test names only
 * what matters to it, and each test makes its own people, whose histories start out empty.
 */
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask } from "../testing/talk";

const service = await serviceForFile();

const item = (name: string, size = 40) => {
  // The route takes only tags of 43 signs, so short names are filled up with zeros.
  const tag = name.padEnd(43, "0");
  return { tag, conv: "c".padEnd(43, "0"), ts: 5, body: Buffer.alloc(size, name).toString("base64") };
};
const upload = (person: Person, ...items: object[]) =>
  request(service.origin, "PUT /v1/history/items", { items }, person.token);
const list = (person: Person, query = "") => ask(service, person, `GET /v1/history/items${query}`);

test("each person has a history of their own, in which a newer item takes the older one's place", async () => {
  const ada = await newPerson(service, "Ada");
  const ben = await newPerson(service, "Ben");
  expect((await upload(ada, item("a"), item("b"), item("c"))).body).toMatchObject({ seq: 3, items: 3 });
  expect((await upload(ben, item("a"))).body).toMatchObject({ seq: 1, items: 1 });
  const changed = await upload(ada, item("b", 100));
  // Ada now has 40 + 100 + 40 = 180 bytes, as the older "b" no longer counts. `items` is what this
  // upload held, not the whole history.
  expect(changed.body).toEqual({ seq: 4, items: 1, bytes: 180 });

  const first = await list(ada, "?limit=2");
  // Number 2 is gone, since "b" moved on to 4, so the first two are 1 and 3.
  expect(first).toMatchObject({ items: [{ ...item("a"), seq: 1 }, { seq: 3 }], next: 3, more: true });
  const rest = await list(ada, "?after=3");
  expect(rest).toEqual({ items: [{ ...item("b", 100), seq: 4 }], next: 4, more: false });
  expect(await list(ada, "?after=4")).toEqual({ items: [], next: 4, more: false });
});

test.each([
  ["an item that is too large", [item("a", 64 * 1024 + 1)], 413],
  ["too much at once", Array.from({ length: 50 }, (_, at) => item(`${at}x`, 64 * 1024)), 413],
  ["a tag that says something", [{ ...item("a"), tag: "message 5" }], 400],
])("%s is refused whole", async (name, items, status) => {
  const person = await newPerson(service, name.replaceAll(" ", ""));
  // A good item goes ahead of the bad ones, so that the empty list shows that it wasn't kept
  // either.
  expect((await upload(person, item("ok"), ...items)).status).toBe(status);
  expect((await list(person)).items).toEqual([]);
});
