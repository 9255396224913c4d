import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole, say } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

test("a channel that is moved to a closed category and back is as open as before, unless somebody spoke there", async () => {
  const { orgId, members } = await newCommunity(service, ada, "Ben");
  const [ben] = members as [Person];
  const org = `/v1/orgs/${orgId}`;
  const { category } = await ask(service, ada, `POST ${org}/categories`, { name: "Staff" });
  const rule = { subject: "everyone", allow: [], deny: ["channels.view"] };
  await ask(service, ada, `PUT /v1/categories/${category.id}/overwrites`, rule);
  const { channel } = await ask(service, ada, `POST ${org}/channels`, { name: "plans", kind: "PUBLIC" });
  const move = async (from: string | null, categoryId: string | null) => {
    const channels = [{ id: channel.id, from, categoryId, position: 0 }];
    const { removed, closed } = await ask(service, ada, `PUT ${org}/layout`, { channels });
    const { status } = await request(service.origin, `GET /v1/conversations/${channel.id}`, null, ben.token);
    return { removed, closed, isSeen: status === 200 };
  };
  await say(service, ada, channel.id, "For all");
  await move(null, null);
  await ask(service, ada, `POST ${org}/templates`, {});
  expect(await move(null, category.id)).toMatchObject({ isSeen: false });
  expect(await move(category.id, null)).toMatchObject({ closed: 0, isSeen: true });
  // Nor does the community's template know of it.
  expect((await ask(service, ada, `GET ${org}/templates`)).template.outOfDate).toBe(false);
  await move(null, category.id);
  await say(service, ada, channel.id, "Among us");
  expect(await move(category.id, null)).toMatchObject({ closed: 1, isSeen: false });
});

test.each(["channels", "categories"])(
  "of %s that two people sort at once, both find theirs where they put it",
  async (kind) => {
    const { orgId } = await newCommunity(service, ada);
    const org = `/v1/orgs/${orgId}`;
    const make = async (name: string): Promise<string> => {
      const made = await ask(service, ada, `POST ${org}/${kind}`, { name, kind: "PUBLIC" });
      return (made.channel ?? made.category).id;
    };
    const ids = [await make("one"), await make("two"), await make("three"), await make("four")];
    const [one = "", two = "", three = "", four = ""] = ids;
    const sort = (moved: string | undefined, ...order: string[]) => {
      const channels = order.map((id, position) => ({ id, categoryId: null, from: null, position }));
      const layout = kind === "channels" ? { channels } : { categories: order };
      return ask(service, ada, `PUT ${org}/layout`, { ...layout, moved });
    };
    const names = async () => {
      const known = (await ask(service, ada, `GET ${org}/${kind}`))[kind];
      return known.flatMap(({ id, name }: { id: string; name: string }) => (ids.includes(id) ? [name] : []));
    };
    await sort(one, two, three, four, one);
    // This one's page still shows them from one to four.
    await sort(four, one, four, two, three);
    expect(await names()).toEqual(["two", "three", "one", "four"]);
    await sort(three, three, one, two, four);
    expect(await names()).toEqual(["three", "two", "one", "four"]);
    // Older pages don't say what was moved.
    await sort(undefined, one, two, three, four);
    expect(await names()).toEqual(["one", "two", "three", "four"]);
  },
);

test("whoever sorts channels doesn't take back what somebody else has just moved or deleted", async () => {
  const { orgId } = await newCommunity(service, ada);
  const org = `/v1/orgs/${orgId}`;
  const newCategory = async (name: string): Promise<string> =>
    (await ask(service, ada, `POST ${org}/categories`, { name })).category.id;
  const [seeds, tools] = [await newCategory("Seeds"), await newCategory("Tools")];
  const newChannel = async (name: string): Promise<string> =>
    (await ask(service, ada, `POST ${org}/channels`, { name, kind: "PUBLIC", categoryId: seeds })).channel.id;
  const [beans, rakes, gone] = [
    await newChannel("beans"),
    await newChannel("rakes"),
    await newChannel("gone"),
  ];
  const peas = await newChannel("peas");
  const sort = (categoryId: string, from: string, ...ids: string[]) => {
    const channels = ids.map((id, position) => ({ id, categoryId, position, from }));
    return ask(service, ada, `PUT ${org}/layout`, { channels });
  };

  await sort(tools, seeds, rakes);
  await ask(service, ada, `DELETE /v1/conversations/${gone}`, { confirmName: "gone" });
  // This manager's page still shows all four where they were.
  await sort(seeds, seeds, peas, rakes, gone, beans);
  const { channels } = await ask(service, ada, `GET ${org}/channels`);
  const namesIn = (id: string) =>
    channels.flatMap((channel: { name: string; categoryId: string }) =>
      channel.categoryId === id ? [channel.name] : [],
    );
  expect([namesIn(seeds), namesIn(tools)]).toEqual([["peas", "beans"], ["rakes"]]);
});

test("whoever is shut out of a channel doesn't get it back into a category of their own", async () => {
  const community = await newCommunity(service, ada, "Eve");
  const [eve] = community.members as [Person];
  const org = `/v1/orgs/${community.orgId}`;
  const powers = ["channels.create", "channels.manage", "channels.visibility"];
  await newRole(service, community, "Manager", powers, eve);
  const closedBy = async (person: Person, name: string): Promise<string> => {
    const { category } = await ask(service, person, `POST ${org}/categories`, { name });
    const rule = { subject: "everyone", allow: [], deny: ["channels.view"] };
    await ask(service, person, `PUT /v1/categories/${category.id}/overwrites`, rule);
    return category.id;
  };
  const [staff, own] = [await closedBy(ada, "Staff"), await closedBy(eve, "Eve's")];
  const wanted = { name: "plans", kind: "PUBLIC", categoryId: staff };
  const { channel } = await ask(service, ada, `POST ${org}/channels`, wanted);
  const channels = [{ id: channel.id, categoryId: own, position: 0 }];
  const moved = await request(service.origin, `PUT ${org}/layout`, { channels }, eve.token);
  const seen = await request(service.origin, `GET /v1/conversations/${channel.id}`, null, eve.token);
  expect([moved.status, seen.status]).toEqual([404, 404]);
});
