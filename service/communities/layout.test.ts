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
  const move = async (categoryId: string | null) => {
    const channels = [{ id: channel.id, categoryId, position: 0 }];
    const { removed, closed } = await ask(service, ada, `PUT ${org}/layout`, { channels });
    const { status } = await request(service.origin, `GET /v1/conversations/${channel.id}`, null, ben.token);
    return { removed, closed, isSeen: status === 200 };
  };
  await say(service, ada, channel.id, "For all");
  await move(null);
  await ask(service, ada, `POST ${org}/templates`, {});
  expect(await move(category.id)).toMatchObject({ isSeen: false });
  expect(await move(null)).toMatchObject({ closed: 0, isSeen: true });
  // Nor does the community's template know of it.
  expect((await ask(service, ada, `GET ${org}/templates`)).template.outOfDate).toBe(false);
  await move(category.id);
  await say(service, ada, channel.id, "Among us");
  expect(await move(null)).toMatchObject({ closed: 1, isSeen: false });
});

test("a closed channel that is moved back stays closed, whoever has opened or closed its category meanwhile", async () => {
  const { orgId, members } = await newCommunity(service, ada, "Cara");
  const [cara] = members as [Person];
  const org = `/v1/orgs/${orgId}`;
  const { category } = await ask(service, ada, `POST ${org}/categories`, { name: "Board" });
  const deny = (...denied: string[]) => {
    const rule = { subject: "everyone", allow: [], deny: denied };
    return ask(service, ada, `PUT /v1/categories/${category.id}/overwrites`, rule);
  };
  const make = async (name: string, categoryId?: string): Promise<string> =>
    (await ask(service, ada, `POST ${org}/channels`, { name, kind: "PUBLIC", categoryId })).channel.id;
  const isSeenAfterMove = async (id: string, categoryId: string | null) => {
    await ask(service, ada, `PUT ${org}/layout`, { channels: [{ id, categoryId, position: 0 }] });
    return (await request(service.origin, `GET /v1/conversations/${id}`, null, cara.token)).status === 200;
  };
  await deny("channels.view");
  const [minutes, plans] = [await make("minutes", category.id), await make("plans")];
  expect(await isSeenAfterMove(minutes, null)).toBe(false);
  await deny();
  expect(await isSeenAfterMove(plans, category.id)).toBe(true);
  expect(await isSeenAfterMove(minutes, category.id)).toBe(false);
  await deny("channels.view");
  expect(await isSeenAfterMove(plans, null)).toBe(false);
});

test("whoever moves a channel leaves its neighbours where somebody else has just moved them", async () => {
  const { orgId } = await newCommunity(service, ada);
  const org = `/v1/orgs/${orgId}`;
  const { category } = await ask(service, ada, `POST ${org}/categories`, { name: "Staff" });
  const make = async (name: string): Promise<string> =>
    (await ask(service, ada, `POST ${org}/channels`, { name, kind: "PUBLIC" })).channel.id;
  const [plans, pets] = [await make("plans"), await make("pets")];
  const move = (moved: string, categoryId: string | null, ids: string[]) => {
    const channels = ids.map((id, position) => ({ id, categoryId, position }));
    return ask(service, ada, `PUT ${org}/layout`, { channels, moved });
  };
  await move(plans, category.id, [plans]);
  await move(pets, null, [pets, plans]);
  const { conversation } = await ask(service, ada, `GET /v1/conversations/${plans}`);
  expect(conversation.categoryId).toBe(category.id);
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
